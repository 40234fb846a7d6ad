import { once } from 'node:events';
import {
  BROWSER_SCREENSHOT,
  HUB_PREFIX,
  PRESENTATION_ADD_PICTURE,
  PRESENTATION_SLIDE_IMAGE,
  REPORT_SIGNAL_TOOL,
  SHOW_ARTIFACT,
} from '../../../contract/tool-names.ts';
import type { ChatRefusal, ChatResult } from '../../../shared/chat-result.ts';
import type { SessionRef } from '../../../shared/engine-session.ts';
import type { PromptRequest } from '../../../shared/prompt-request.ts';
import { refusal, success } from '../../../shared/result.ts';
import { ENGINE_PROVIDER_ID } from '../../engine/configuration/engine-models.ts';
import type { EngineRequest } from '../../engine/connection/engine-client.ts';
import type { OpencodeSupervisor } from '../../engine/supervisor/opencode-supervisor.ts';
import type { Logger } from '../../log/logger.ts';
import { ENGINE_NOT_RUNNING, type EngineRequests, refusalOf, sessionPath } from '../engine-requests.ts';
import type { KnownChats } from '../sessions/known-chats.ts';
import type { MessageTables } from '../tables/message-tables.ts';
import { askQuestion } from './ask-question.ts';
import type { QuestionReplacement } from './question-replacement.ts';
import { systemPrompt } from './system-prompt.ts';
import { checkTurn, type TurnCheck } from './turn-checks.ts';
import type { OutgoingTurn, TurnsUnderWay } from './turns-under-way.ts';

export const STOPPED_BEFORE_SENDING = refusal('Ход остановлен до отправки.');
const TABLES_UNANSWERED = refusal('Нет связи с сервером, таблица не дождалась сборки. Отправьте сообщение ещё раз.');

export interface PromptingDeps {
  readonly engine: Pick<
    OpencodeSupervisor,
    'knowsModel' | 'seesImages' | 'syncModelsIfChanged' | 'syncSkillsIfChanged'
  >;
  isEngineReady(): boolean;
  readonly requests: EngineRequests;
  readonly replaceQuestion: QuestionReplacement['replaceQuestion'];
  readonly turns: Pick<TurnsUnderWay, 'isAnotherBusy' | 'isClosing'>;
  readonly knownChats: Pick<KnownChats, 'isTemporary'>;
  readonly tables: MessageTables;
  /** Null when a turn may run in the folder. */
  folderBarrier(directory: string): Promise<ChatRefusal | null>;
  /** The engine may ask for permissions there from now on. */
  onTurnFolder(directory: string): void;
  /** What the engine may still have to fetch for a turn that may run. */
  beforeTurn(): Promise<void>;
  /** The turn's message is about to go to the engine. */
  onTurnStart(turn: SessionRef): void;
  /** A message is about to be sent: a good moment to look at the server. */
  onBoxSeen(): void;
  failureReporterAllowed(): Promise<boolean>;
  /** One is open that takes changes. */
  canEditPresentations(): boolean;
  readonly logger: Logger;
}

/** Brings the message of a turn to the engine, or tells why it didn't go. */
export type SendPrompt = (request: PromptRequest, turn: OutgoingTurn) => Promise<TurnCheck>;

export function createPrompting(deps: PromptingDeps): SendPrompt {
  const { engine, requests, replaceQuestion, turns, knownChats, tables, logger } = deps;

  const check = async (request: PromptRequest): Promise<TurnCheck> => {
    if (!deps.isEngineReady()) return refusal(ENGINE_NOT_RUNNING);
    deps.onBoxSeen();
    const busyElsewhere = turns.isAnotherBusy(request.sessionID, request.busyElsewhere);
    const checked = await checkTurn(engine, { ...request, busyElsewhere }, logger);
    if (!checked.ok) return checked;
    // What was checked may have restarted the engine.
    if (!deps.isEngineReady()) return refusal(ENGINE_NOT_RUNNING);
    const barrier = await deps.folderBarrier(request.directory);
    if (barrier) return barrier;
    await deps.beforeTurn();
    return success(null);
  };

  const post = async (
    request: PromptRequest,
    parts: PromptRequest['parts'],
    { reportsFailures, turn }: { readonly reportsFailures: boolean; readonly turn: OutgoingTurn },
  ) => {
    const { sessionID, directory, modelID, workingDirectory, preset, replaces } = request;
    const temporary = knownChats.isTemporary(sessionID);
    const seesImages = engine.seesImages(modelID);
    deps.onTurnStart({ sessionID, directory });
    turn.handOver();
    const question: EngineRequest = {
      method: 'POST',
      path: `${sessionPath(sessionID)}/prompt_async`,
      query: { directory },
      body: {
        model: { providerID: ENGINE_PROVIDER_ID, modelID },
        system: systemPrompt(workingDirectory, temporary, preset),
        parts,
        // The whole record goes with every message: the engine puts it in place of the last one.
        tools: {
          [BROWSER_SCREENSHOT]: seesImages,
          [`${HUB_PREFIX}${PRESENTATION_SLIDE_IMAGE}`]: seesImages,
          [PRESENTATION_ADD_PICTURE]: deps.canEditPresentations(),
          ...(temporary && { [SHOW_ARTIFACT]: false }),
          ...(!reportsFailures && { [REPORT_SIGNAL_TOOL]: false }),
        },
      },
    };
    return replaces === undefined
      ? askQuestion(requests, request, question, turn.stopped)
      : replaceQuestion({ sessionID, directory, ...replaces, question, stop: turn.stopped });
  };

  const promptInTurn = async (request: PromptRequest, turn: OutgoingTurn): Promise<TurnCheck> => {
    const { sessionID, parts, fileIds } = request;
    const withdraw = async (reason: ChatRefusal) => {
      await tables.unlinkOwnFiles(turn);
      return reason;
    };
    const prepared = await tables.withTables(request, turn);
    if (turn.stopped.aborted) return withdraw(STOPPED_BEFORE_SENDING);
    if (!prepared) return withdraw(TABLES_UNANSWERED);
    // The server may take its time over the checks; a stop doesn't wait for it.
    const checked = await Promise.race([check(request), stopped(turn)]);
    if (turn.stopped.aborted) return withdraw(STOPPED_BEFORE_SENDING);
    if (!checked.ok) return checked;
    const reportsFailures = !knownChats.isTemporary(sessionID) && (await deps.failureReporterAllowed());
    if (turn.stopped.aborted) return withdraw(STOPPED_BEFORE_SENDING);

    const sent = await post(request, prepared.parts, { reportsFailures, turn });
    if (!sent.ok) return sent;
    tables.keepOwnFiles(turn);
    if (!prepared.linked) tables.linkFiles(sessionID, parts, fileIds);
    return success(null);
  };

  return async (request, turn) => {
    deps.onTurnFolder(request.directory);
    try {
      return await promptInTurn(request, turn);
    } catch (error) {
      return refusalOf(error);
    } finally {
      // A message that a check has refused leaves its files in the chat: the person sends it again.
      if (!turns.isClosing()) tables.keepOwnFiles(turn);
    }
  };
}

async function stopped(turn: OutgoingTurn): Promise<ChatRefusal> {
  await once(turn.stopped, 'abort');
  return STOPPED_BEFORE_SENDING;
}

/** For the window, which is told nothing that only concerns other callers. */
export async function promptFromWindow(
  turns: Pick<TurnsUnderWay, 'begin'>,
  send: SendPrompt,
  request: PromptRequest,
): Promise<ChatResult<null>> {
  const turn = turns.begin(request.sessionID);
  try {
    const outcome = await send(request, turn);
    if (outcome.ok) return outcome;
    const { engineBusy: _, ...refused } = outcome;
    return refused;
  } finally {
    turn.end();
  }
}
