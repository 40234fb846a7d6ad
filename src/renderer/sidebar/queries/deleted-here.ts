/*
 * Remembers which chats are being deleted here, separately for each query client, and takes them
 * out of pages of threads and lists of sessions. A mark holds until it is forgotten explicitly.
 * The filters read the marks when called, so a list filtered earlier doesn't change by itself.
 */
import type { QueryClient } from '@tanstack/react-query';
import type { LocalSession } from '../../../shared/engine-session.ts';
import type { ThreadListPage } from '../../../shared/thread-list.ts';
import { copied } from './fetch-marks.ts';

/** The chats that are being deleted on this device: the server and the engine may still list them. */
const deletedHere = new WeakMap<QueryClient, Set<string>>();
/**
 * Shared by all clients without marks, hence read-only.
 */
const NONE: ReadonlySet<string> = new Set();

const deletedIn = (cache: QueryClient): ReadonlySet<string> => deletedHere.get(cache) ?? NONE;

export function markDeletedHere(cache: QueryClient, id: string): void {
  const deleted = deletedHere.get(cache) ?? new Set();
  deletedHere.set(cache, deleted.add(id));
}

export function forgetDeletedHere(cache: QueryClient, id: string): void {
  deletedHere.get(cache)?.delete(id);
}

export function wasDeletedHere(cache: QueryClient, id: string): boolean {
  return deletedIn(cache).has(id);
}

export function withoutDeletedThreads(cache: QueryClient, page: ThreadListPage): ThreadListPage {
  const deleted = deletedIn(cache);
  // The same page is given back, so comparing by reference shows no change.
  if (deleted.size === 0) return page;
  // The set keeps ids from repeating: a page that lists a as deleting, with a and b marked here,
  // gives a, b.
  return copied(page, {
    ...page,
    items: page.items.filter(({ id }) => !deleted.has(id)),
    deleting: [...new Set([...page.deleting, ...deleted])],
  });
}

export function withoutDeletedSessions(cache: QueryClient, sessions: readonly LocalSession[]): readonly LocalSession[] {
  const deleted = deletedIn(cache);
  return deleted.size === 0 ? sessions : sessions.filter(({ id }) => !deleted.has(id));
}
