import type { RelayedEvent } from './engine-event.ts';
import type { Refusal, Success } from './result.ts';

/** The folder's own rules change how the agent works there, and the person has not agreed to them yet. */
export interface FolderConsentRequest {
  readonly directory: string;
  readonly weakenings: readonly string[];
  /** Names the state of the rules that the consent is given for. */
  readonly state: string;
}

export interface ChatRefusal extends Refusal {
  readonly consent?: FolderConsentRequest;
}

/** Every chat operation answers with one: a failure is a reason to show, never an exception. */
export type ChatResult<Value> = Success<Value> | ChatRefusal;

/** What waits for the person, as the events that told of it. */
export type PendingRequests = ChatResult<readonly RelayedEvent[]> & {
  /** Folders that the engine told nothing of: more may wait there. */
  readonly unread?: readonly string[];
};
