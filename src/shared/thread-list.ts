import type { ThreadListView, ThreadMutationRefusalCode, ThreadPatch } from '../contract/threads.ts';

/** A page of the person's chats, with what only this device knows of them. */
export interface ThreadListPage extends ThreadListView {
  /** The server holds these, on this page or not. */
  readonly onServer: readonly string[];
  readonly deleting: readonly string[];
  /** Their edits wait until the server knows the chat. */
  readonly parked: readonly string[];
  /** All that the server hasn't taken yet: one edit for each chat. */
  readonly waiting: readonly ThreadEdit[];
}

export type ThreadEditOutcome =
  | { readonly state: 'queued' }
  | { readonly state: 'applied' }
  | { readonly state: 'refused'; readonly code: ThreadMutationRefusalCode };

export interface ThreadEdits {
  readonly results: readonly (ThreadEditOutcome & { readonly id: string })[];
}

export interface ThreadEdit {
  readonly id: string;
  readonly patch: ThreadPatch;
}

export interface ThreadSynced {
  readonly threadId: string;
  readonly cause: 'patch' | 'checkpoint';
}

export interface ThreadRefused {
  readonly threadId: string;
  readonly code: ThreadMutationRefusalCode;
  readonly fields: readonly string[];
}
