import type { ThreadListPage } from '../../../shared/thread-list.ts';

/** Of two fetches, the one that began later has the greater mark. */
let lastMark = 0;
const marks = new WeakMap<ThreadListPage, number>();

export function beginFetch(): number {
  lastMark += 1;
  return lastMark;
}

export function lastFetchMark(): number {
  return lastMark;
}

export function markPage(page: ThreadListPage, mark: number): ThreadListPage {
  marks.set(page, mark);
  return page;
}

/** 0 for a page that was never fetched. */
export function pageMark(page: ThreadListPage | undefined): number {
  return page === undefined ? 0 : (marks.get(page) ?? 0);
}

/** A changed page is as old as the one that it was made from. */
export function copied(from: ThreadListPage, to: ThreadListPage): ThreadListPage {
  return markPage(to, pageMark(from));
}
