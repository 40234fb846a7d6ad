/*
 * Builds chat entries in the server's shape and in the local engine's, filled with quiet defaults
 * so that a test names only what it is about.
 */
import type { ThreadView } from '../../contract/threads.ts';
import type { LocalSession } from '../../shared/engine-session.ts';

/** A chat as the server lists it. */
export function thread(id: string, more: Partial<ThreadView> = {}): ThreadView {
  // `more` replaces whole fields: a test that passes `info` has to give the title again.
  return {
    id,
    info: { title: id },
    parent_thread_id: null,
    forked_from_thread_id: null,
    forked_from_message_id: null,
    origin_device_id: null,
    execution_target: 'local',
    created_ms: null,
    updated_ms: 0,
    pinned_at: null,
    archived_at: null,
    group_id: null,
    last_turn_at: null,
    read_at: null,
    unread: false,
    origin_device: null,
    ...more,
  };
}

/** A chat as the engine of this device lists it. */
export function session(id: string, more: Partial<LocalSession> = {}): LocalSession {
  // `session('a')` is titled "a" and lives in `/chats/a`.
  return {
    id,
    title: id,
    updatedAt: 0,
    directory: `/chats/${id}`,
    workingDirectory: null,
    resolvedWorkingDirectory: null,
    projectID: null,
    parentID: null,
    legacy: false,
    ...more,
  };
}
