import { MESSAGE_FILES_WAIT_MAX_MS } from '../../../contract/file-limits.ts';
import type { ThreadTable } from '../../../contract/file-preparation.ts';
import { messageOf } from '../../../shared/message-of.ts';
import type { PromptPart, PromptRequest } from '../../../shared/prompt-request.ts';
import type { TablesWait } from '../../../shared/tables-wait.ts';
import type { Logger } from '../../log/logger.ts';
import { type Clock, pause } from '../../time/clock.ts';
import type { KnownChats } from '../sessions/known-chats.ts';
import type { OutgoingTurn, TurnsUnderWay } from '../turns/turns-under-way.ts';
import { documentsOf, foldTables, type KnownTables, type MessageDocument, refusalWords } from './fold-tables.ts';
import { createMessageLinks, linkedFileIds, type MessageLinksDeps } from './message-links.ts';
import { type ReadFromBox, waitForTables } from './wait-for-tables.ts';

type OutgoingMessage = Pick<PromptRequest, 'sessionID' | 'parts' | 'fileIds' | 'filesWaitedMs'>;

/** The tables that a message's documents make up together, and the files that it brings into its chat on the server. */
export interface MessageTables {
  /**
   * Links the files, waits for their tables and puts these into the documents. `linked` is false when the files are still
   * to be linked once the message has gone out. Null when the server never told of the tables.
   */
  withTables(
    message: OutgoingMessage,
    turn: OutgoingTurn,
  ): Promise<{ readonly parts: readonly PromptPart[]; readonly linked: boolean } | null>;
  /** Links a sent message's files to its chat, without waiting. */
  linkFiles(sessionID: string, parts: readonly PromptPart[], fileIds?: readonly string[]): void;
  /** Links the files of one chat to another as well, without waiting. */
  shareFiles(from: string, to: string): void;
  /** The message never went out: what only it has linked leaves the chat. */
  unlinkOwnFiles(turn: OutgoingTurn): Promise<void>;
  /** What the message has linked stays, also when the program ends now. */
  keepOwnFiles(turn: OutgoingTurn): void;
  tablesWaitStatus(sessionID: string): TablesWait | null;
  /** The person goes on with the parts of the tables that were refused. */
  workWithParts(sessionID: string): void;
  /** Takes back what messages linked that the end of the program has cut off. */
  releaseAbandonedLinks(): Promise<void>;
  /** The chat is deleted. */
  forgetThread(sessionID: string): void;
}

export interface MessageTablesDeps extends MessageLinksDeps {
  readonly turns: Pick<TurnsUnderWay, 'latest' | 'isClosing'>;
  readonly knownChats: Pick<KnownChats, 'isTemporary'>;
  readonly readFromBox: ReadFromBox;
  readonly clock: Clock;
  readonly logger: Logger;
}

export function createMessageTables(deps: MessageTablesDeps): MessageTables {
  const { turns, knownChats, choices, logger } = deps;
  const links = createMessageLinks(deps);
  const waits = new WeakMap<OutgoingTurn, Wait>();
  const waitIn = (sessionID: string) => {
    const turn = turns.latest(sessionID);
    return turn ? waits.get(turn) : undefined;
  };

  const fold = async (message: OutgoingMessage, turn: OutgoingTurn, documents: readonly MessageDocument[]) => {
    const { sessionID, parts, filesWaitedMs = 0 } = message;
    const signal = turn.stopped;
    const wait: Wait = { status: { stage: 'prepare' }, chooseParts: () => {} };
    waits.set(turn, wait);
    const question = { threadId: sessionID, fileIds: [...new Set(documents.flatMap(({ fileIds }) => fileIds))] };
    await links.bring(turn, linkedFileIds(parts, message.fileIds));
    const asked = await waitForTables(deps, {
      ...question,
      maxWaitMs: Math.max(0, MESSAGE_FILES_WAIT_MAX_MS - Math.max(0, filesWaitedMs)),
      retry: true,
      signal,
      onStatus(status) {
        wait.status = status;
      },
    });
    if (!asked) return null;
    const lookAgain = (over: AbortSignal) =>
      waitForTables(deps, { ...question, maxWaitMs: 0, retry: false, signal: over });
    const { known, chosen } = await untilChosen(deps, { sessionID, stopped: signal, wait, lookAgain }, asked);
    if (signal.aborted) return parts;
    wait.status = { stage: 'prepare' };
    return foldTables(parts, documents, known, chosen);
  };

  return {
    async withTables(message, turn) {
      const { sessionID, parts } = message;
      const documents = knownChats.isTemporary(sessionID) ? [] : documentsOf(parts);
      if (documents.length === 0) return { parts, linked: false };
      try {
        const folded = await turn.giveWayDuring(() => fold(message, turn, documents));
        return folded && { parts: folded, linked: true };
      } catch (error) {
        if (!turn.stopped.aborted) {
          logger.warn('chat: could not ask for the tables of the message', { error: messageOf(error) });
        }
        return { parts, linked: true };
      }
    },
    linkFiles(sessionID, parts, fileIds) {
      if (!knownChats.isTemporary(sessionID)) void links.add(sessionID, linkedFileIds(parts, fileIds));
    },
    shareFiles(from, to) {
      void deps.listThreadFiles(from).then((fileIds) => links.add(to, fileIds ?? []));
    },
    unlinkOwnFiles: links.takeBack,
    keepOwnFiles: links.keep,
    releaseAbandonedLinks: links.releaseAbandoned,
    tablesWaitStatus: (sessionID) => waitIn(sessionID)?.status ?? null,
    workWithParts: (sessionID) => waitIn(sessionID)?.chooseParts(),
    forgetThread: (sessionID) => choices.forgetThread(sessionID),
  };
}

const LOOK_AGAIN_MS = 5000;

/** What the model reads beside the parts of a table, when the person has just chosen them. */
export const PARTS_CHOSEN =
  'Человек выбрал работать с частями: ты видишь части, а не целую таблицу. Части — отдельные файлы, у каждой свой паспорт. Итог по части или по нескольким частям не называй итогом таблицы. Скажи об этом в начале ответа, а в дашборде допиши в заголовок «по части данных» и назови, по каким частям он построен.';
export const PARTS_CHOSEN_BEFORE =
  'Как и раньше, ты видишь части, а не целую таблицу: итог по части не называй итогом таблицы, скажи об этом в ответе и в заголовке дашборда.';

/** What a message waits for, until it has gone out. */
interface Wait {
  status: TablesWait;
  /** Does something while the person may choose to go on with the parts of a table. */
  chooseParts: () => void;
}

interface WaitingMessage {
  readonly sessionID: string;
  readonly stopped: AbortSignal;
  readonly wait: Wait;
  /** Null when the server doesn't answer now. */
  lookAgain(signal: AbortSignal): Promise<KnownTables | null>;
}

/**
 * Holds a message back while a table of it is refused: until the person chooses its parts, the server has put it together
 * after all, or the turn is stopped. Gives the tables to go on with, and what the model is told of the choice.
 */
async function untilChosen(
  { choices, clock }: MessageTablesDeps,
  { sessionID, stopped, wait, lookAgain }: WaitingMessage,
  asked: KnownTables,
): Promise<{ readonly known: KnownTables; readonly chosen: string }> {
  const choice = new AbortController();
  wait.chooseParts = () => choice.abort();
  const over = AbortSignal.any([stopped, choice.signal]);
  for (let known = asked; ; ) {
    const refused = known.tables.filter(({ state }) => state === 'failed');
    const keys = refused.map(choiceKey);
    if (stopped.aborted || choices.chose(sessionID, keys)) return { known, chosen: PARTS_CHOSEN_BEFORE };
    wait.status = {
      stage: 'refused',
      tables: refused.map((table) => ({ title: table.title, why: refusalWords(table) })),
    };
    await pause(LOOK_AGAIN_MS, over, clock);
    const seen = over.aborted ? null : await lookAgain(over);
    // The choice holds for the tables that the person was shown.
    if (choice.signal.aborted) {
      choices.remember(sessionID, keys);
      return { known, chosen: PARTS_CHOSEN };
    }
    known = seen ?? known;
  }
}

const choiceKey = ({ partsKey, fileIds }: ThreadTable) => partsKey ?? fileIds.join(',');
