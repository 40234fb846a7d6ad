import type { ThreadMutationRefusalCode } from '../../contract/threads.ts';
import type { BrowserReadsSnapshot } from '../../shared/browser-thread.ts';
import type { RelayedEvent } from '../../shared/engine-event.ts';
import type { PublicEngineState } from '../../shared/engine-state.ts';
import type { StateNotice } from '../../shared/state-notice.ts';
import type { TaskNotice } from '../../shared/task-board.ts';
import type { ThreadSynced } from '../../shared/thread-list.ts';

/** How the services of an account tell the window and the rest of the program what has happened. */
export interface AccountNotices {
  engineState(state: PublicEngineState & { readonly generation: number }): void;
  engineEvent(event: RelayedEvent): void;
  /** The engine's events flow again after a gap. */
  engineResumed(): void;
  contextBreakdownChanged(sessionID: string): void;
  /** Of the person's or of a task; its message is about to go to the engine. */
  turnStarted(sessionID: string): void;
  turnEnded(sessionID: string): void;

  tasksChanged(): void;
  taskNotice(notice: TaskNotice): void;
  /** For a notice that a person who looks elsewhere should see too. */
  systemTaskNotice(notice: TaskNotice): void;
  windowFocused(): boolean;

  threadSynced(threadId: string, cause: ThreadSynced['cause']): void;
  threadRefused(threadId: string, code: ThreadMutationRefusalCode, fields: readonly string[]): void;
  /** Deleted here or elsewhere, or a temporary one that is over: whatever belongs to it goes, too. */
  chatGone(sessionID: string): void;
  /** It is known now which chats the server holds. */
  presenceLearned(): void;

  artifactSaved(): void;
  filesLinked(threadId: string): void;
  browserReads(snapshot: BrowserReadsSnapshot): void;
  /** Those on which the person lets the agent act. */
  agentSites(sites: readonly string[]): void;

  stateNotice(notice: StateNotice): void;
  /** The server is about to be asked something: a good moment to look at it. */
  boxSeen(): void;
  /** The server refused the session. */
  unauthorized(): void;
}
