import type { ThreadView } from '../../../contract/threads.ts';
import type { LocalSession } from '../../../shared/engine-session.ts';
import type { KnownWords } from './first-words.ts';
import { REMOTE_UNTITLED, serverTitle, threadTitle } from './thread-titles.ts';

/** One chat in a list, whether this device has it, the server, or both. */
export interface SidebarRow {
  readonly id: string;
  readonly title: string;
  /** Milliseconds since the epoch, as is `createdAt`. */
  readonly activityAt: number;
  readonly createdAt: number | null;
  /** Null when the chat is not on this device. */
  readonly local: LocalSession | null;
  /** Null while the server has not listed the chat. */
  readonly server: ThreadView | null;
  readonly serverUnread: boolean;
}

export function fromServer(thread: ThreadView, local: LocalSession | null, known: KnownWords): SidebarRow {
  return {
    id: thread.id,
    title: local ? threadTitle(local, known) : (serverTitle(thread) ?? REMOTE_UNTITLED),
    activityAt: thread.last_turn_at ?? thread.updated_ms,
    createdAt: thread.created_ms,
    local,
    server: thread,
    serverUnread: thread.unread,
  };
}

export function fromLocal(session: LocalSession, known: KnownWords): SidebarRow {
  return {
    id: session.id,
    title: threadTitle(session, known),
    activityAt: session.updatedAt ?? 0,
    createdAt: null,
    local: session,
    server: null,
    serverUnread: false,
  };
}

const NO_WORDS: KnownWords = new Map();

/** Only for finding a chat's place among others: the server sorts those without a title as empty. */
export function asRow(thread: ThreadView): SidebarRow {
  return { ...fromServer(thread, null, NO_WORDS), title: serverTitle(thread) ?? '' };
}

/** A chat that the person picks from a list. */
export type OpenTarget =
  | { readonly kind: 'local'; readonly session: LocalSession }
  /** It is not on this device. */
  | { readonly kind: 'remote'; readonly id: string; readonly title: string | null };

/** A chat that is on this device and on the server opens from here. */
export function openTargetOf({ id, title, local }: SidebarRow): OpenTarget {
  return local ? { kind: 'local', session: local } : { kind: 'remote', id, title };
}
