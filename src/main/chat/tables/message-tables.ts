import { MESSAGE_FILES_WAIT_MAX_MS } from '../../../contract/file-preparation.ts';
import { messageOf } from '../../../shared/message-of.ts';
import type { PromptPart, PromptRequest } from '../../../shared/prompt-request.ts';
import type { TablesWait } from '../../../shared/tables-wait.ts';
import type { Logger } from '../../log/logger.ts';
import { linkedFileIds } from '../../office/attached-documents/linked-file-ids.ts';
import type { Clock } from '../../time/clock.ts';
import type { ChatState, OutgoingTurn } from '../chat-state.ts';
import { untilChosen } from './choose-parts.ts';
import { foldTables } from './fold-tables.ts';
import { documentsOf, type MessageDocument } from './message-documents.ts';
import { createMessageLinks, type MessageLinksDeps } from './message-links.ts';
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
  /** The message never went out: what only it has linked leaves the chat. */
  unlinkOwnFiles(sessionID: string, turn: OutgoingTurn): Promise<void>;
  /** What the message has linked stays, also when the program ends now. */
  keepOwnFiles(sessionID: string, turn: OutgoingTurn): void;
  tablesWaitStatus(sessionID: string): TablesWait | null;
  /** The person goes on with the parts of the tables that were refused. */
  workWithParts(sessionID: string): void;
  /** Takes back what messages linked that the end of the program has cut off. */
  releaseAbandonedLinks(): Promise<void>;
  /** The chat is deleted. */
  forgetThread(sessionID: string): void;
}

export interface MessageTablesDeps extends MessageLinksDeps {
  readonly state: Pick<ChatState, 'outgoing' | 'closing' | 'temporary'>;
  readonly readFromBox: ReadFromBox;
  readonly clock: Clock;
  readonly logger: Logger;
}

export function createMessageTables(deps: MessageTablesDeps): MessageTables {
  const { state, choices, logger } = deps;
  const links = createMessageLinks(deps);

  const fold = async (message: OutgoingMessage, turn: OutgoingTurn, documents: readonly MessageDocument[]) => {
    const { sessionID, parts, filesWaitedMs = 0 } = message;
    const { signal } = turn.stop;
    const question = { threadId: sessionID, fileIds: [...new Set(documents.flatMap(({ fileIds }) => fileIds))] };
    await links.bring(sessionID, turn, linkedFileIds(parts, message.fileIds));
    const asked = await waitForTables(deps, {
      ...question,
      maxWaitMs: Math.max(0, MESSAGE_FILES_WAIT_MAX_MS - Math.max(0, filesWaitedMs)),
      retry: true,
      signal,
      onStatus(status) {
        turn.status = status;
      },
    });
    if (!asked) return null;
    const lookAgain = (over: AbortSignal) =>
      waitForTables(deps, { ...question, maxWaitMs: 0, retry: false, signal: over });
    const { known, chosen } = await untilChosen(deps, { sessionID, turn, lookAgain }, asked);
    if (signal.aborted) return parts;
    turn.status = { stage: 'prepare' };
    return foldTables(parts, documents, known, chosen);
  };

  return {
    async withTables(message, turn) {
      const { sessionID, parts } = message;
      const documents = state.temporary.has(sessionID) ? [] : documentsOf(parts);
      if (documents.length === 0) return { parts, linked: false };
      turn.status = { stage: 'prepare' };
      try {
        const folded = await fold(message, turn, documents);
        return folded && { parts: folded, linked: true };
      } catch (error) {
        if (!turn.stop.signal.aborted) {
          logger.warn('chat: could not ask for the tables of the message', { error: messageOf(error) });
        }
        return { parts, linked: true };
      }
    },
    linkFiles(sessionID, parts, fileIds) {
      if (!state.temporary.has(sessionID)) void links.add(sessionID, linkedFileIds(parts, fileIds));
    },
    unlinkOwnFiles: links.takeBack,
    keepOwnFiles: links.keep,
    releaseAbandonedLinks: links.releaseAbandoned,
    tablesWaitStatus: (sessionID) => state.outgoing.get(sessionID)?.status ?? null,
    workWithParts: (sessionID) => state.outgoing.get(sessionID)?.partsChosen?.(),
    forgetThread: (sessionID) => choices.forgetThread(sessionID),
  };
}
