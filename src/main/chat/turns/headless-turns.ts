import type { ChatResult, FolderConsentRequest } from '../../../shared/chat-result.ts';
import type { LocalSession, SessionRef } from '../../../shared/engine-session.ts';
import type { PromptPart } from '../../../shared/prompt-request.ts';
import { type Refusal, success } from '../../../shared/result.ts';
import { ENGINE_NOT_RUNNING } from '../engine-requests.ts';
import { carriesAssistantRules } from '../folders/sandbox.ts';
import { type ChatNote, notePromptPart } from './chat-note.ts';
import { type SendPrompt, STOPPED_BEFORE_SENDING } from './prompting.ts';
import type { TurnCheck } from './turn-checks.ts';
import type { OutgoingTurn, TurnsUnderWay } from './turns-under-way.ts';

/** A turn that nobody started in the window. */
export interface HeadlessTurn extends SessionRef {
  readonly modelID: string;
  readonly text: string;
  /** Looked up when it isn't given. */
  readonly workingDirectory?: string | null;
  /** What the chat shows in place of the text. */
  readonly note?: ChatNote;
  /** The chat shows nothing of the text. */
  readonly hidden?: boolean;
}

/** Why no turn was started; what can be tried again is told apart from what can't. */
export type HeadlessRefusal =
  | 'no-session-token'
  | 'engine-not-ready'
  | 'chat-busy'
  | 'unavailable'
  | 'no-chat'
  | 'refused'
  | 'engine-busy'
  | 'needs-consent';

/** The chat can take the same turn a little later. */
export const PASSING_REFUSALS: ReadonlySet<HeadlessRefusal> = new Set([
  'chat-busy',
  'engine-busy',
  'engine-not-ready',
  'unavailable',
]);

export type HeadlessResult =
  | { readonly ok: true }
  | (Refusal & {
      readonly kind: HeadlessRefusal;
      /** What the person would have to agree to first. */
      readonly consent?: FolderConsentRequest;
    });

export type StartTurn = (turn: HeadlessTurn) => Promise<HeadlessResult>;

interface HeadlessTurnsDeps {
  readonly turns: Pick<TurnsUnderWay, 'beginIfFree' | 'isStillFree' | 'isClosing'>;
  readonly chatsRoot: string;
  hasSessionToken(): boolean;
  isEngineReady(): boolean;
  listSessions(): Promise<ChatResult<readonly LocalSession[]>>;
  readonly sendPrompt: SendPrompt;
}

/** Starts turns without the window, and never in the way of the person's own. */
export function createHeadlessTurns(deps: HeadlessTurnsDeps): StartTurn {
  const { turns, sendPrompt } = deps;

  const workingDirectoryOf = async ({ sessionID, workingDirectory }: HeadlessTurn) => {
    if (workingDirectory !== undefined) return success(workingDirectory);
    const listed = await deps.listSessions();
    if (!listed.ok) return refused('unavailable', listed.reason);
    const session = listed.value.find(({ id }) => id === sessionID);
    return session ? success(session.workingDirectory) : refused('no-chat', 'The chat does not exist');
  };

  const start = async (request: HeadlessTurn, turn: OutgoingTurn): Promise<HeadlessResult> => {
    const { sessionID, directory, modelID } = request;
    const folder = await workingDirectoryOf(request);
    if (!folder.ok) return folder;
    const free = await turns.isStillFree(turn, directory);
    if (!free.ok) {
      // Such a folder keeps the engine from every request about the chat, and will tomorrow.
      const isBarred = await carriesAssistantRules(deps.chatsRoot, directory);
      return refused(isBarred ? 'refused' : 'unavailable', free.reason);
    }
    if (!free.value) return refused('chat-busy', 'The chat is answering or sending a message');
    const prompt = {
      sessionID,
      directory,
      modelID,
      workingDirectory: folder.value,
      busyElsewhere: true,
      parts: [promptPart(request)],
    };
    const outcome: TurnCheck = turn.stopped.aborted ? STOPPED_BEFORE_SENDING : await sendPrompt(prompt, turn);
    if (outcome.ok) return { ok: true };
    // What the end of the application or of the engine has cut off can go out after the next start, unless the engine may
    // have it.
    const isCutOff = turns.isClosing() || outcome.reason === ENGINE_NOT_RUNNING;
    if (isCutOff && !turn.isHandedOver) return refused('unavailable', outcome.reason);
    const { reason, consent } = outcome;
    if (consent) return { ...refused('needs-consent', reason), consent };
    return refused(outcome.engineBusy ? 'engine-busy' : 'refused', reason);
  };

  return async (request) => {
    if (!deps.hasSessionToken()) return refused('no-session-token', 'No session token; sign in again');
    if (!deps.isEngineReady()) return refused('engine-not-ready', ENGINE_NOT_RUNNING);
    const turn = turns.beginIfFree(request.sessionID);
    if (!turn) return refused('chat-busy', 'The chat is sending a message, stopping a turn or being summed up');
    try {
      return await start(request, turn);
    } finally {
      turn.end();
    }
  };
}

function promptPart({ text, note, hidden }: HeadlessTurn): PromptPart {
  if (note) return notePromptPart(text, note);
  return { type: 'text', text, ...(hidden && { synthetic: true }) };
}

const refused = (kind: HeadlessRefusal, reason: string) => ({ ok: false, kind, reason }) as const;
