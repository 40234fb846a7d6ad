import type { SortDirection, ThreadListSort } from '../../../contract/thread-order.ts';
import type { ThreadView } from '../../../contract/threads.ts';
import type { LocalSession } from '../../../shared/engine-session.ts';
import type { KnownWords } from './first-words.ts';
import { fromLocal, fromServer, type SidebarRow } from './sidebar-row.ts';

export interface MergedLists {
  /** The threads of all pages that were fetched of one list, in the server's order. */
  readonly server: readonly ThreadView[];
  /** There are no further pages. */
  readonly serverComplete: boolean;
  /** The chats of this device that may stand in the list. */
  readonly local: readonly LocalSession[];
  readonly firstWords: KnownWords;
  readonly order?: RowOrder;
  /** The server has these, on one of the pages or elsewhere. */
  readonly onServer?: ReadonlySet<string>;
  readonly deleting?: ReadonlySet<string>;
}

export interface RowOrder {
  readonly sort: ThreadListSort;
  readonly dir: SortDirection;
}

export const DEFAULT_ORDER: RowOrder = { sort: 'last_turn', dir: 'desc' };
const NONE: ReadonlySet<string> = new Set();

/** Joins the server's list with the chats that only this device knows, each chat in one row. */
export function mergeThreadRows(lists: MergedLists): SidebarRow[] {
  const { server, serverComplete, local, firstWords, order = DEFAULT_ORDER } = lists;
  const { onServer = NONE, deleting = NONE } = lists;
  const compare = compareRows(order);

  const sessions = new Map(local.map((session) => [session.id, session]));
  const served = new Map<string, SidebarRow>();
  for (const thread of server) {
    const { id, parent_thread_id: parent } = thread;
    // One that moved between two pages while they were fetched stays in its first place.
    if (parent !== null || deleting.has(id) || served.has(id)) continue;
    served.set(id, fromServer(thread, sessions.get(id) ?? null, firstWords));
  }

  const waiting = local
    .filter(({ id }) => !served.has(id) && !onServer.has(id) && !deleting.has(id))
    .map((session) => fromLocal(session, firstWords))
    .sort(compare);
  const rows: SidebarRow[] = [];
  let next = 0;
  for (const row of served.values()) {
    for (let own = waiting[next]; own && compare(own, row) < 0; own = waiting[next]) {
      rows.push(own);
      next += 1;
    }
    rows.push(row);
  }
  // Below the last row there may be others that the server hasn't told of yet.
  return serverComplete ? [...rows, ...waiting.slice(next)] : rows;
}

const collator = new Intl.Collator('ru');

export function compareRows({ sort, dir }: RowOrder): (one: SidebarRow, other: SidebarRow) => number {
  const direction = dir === 'desc' ? -1 : 1;
  return (one, other) => direction * compareValues(sortValue(one, sort), sortValue(other, sort));
}

function sortValue(row: SidebarRow, sort: RowOrder['sort']): string | number {
  if (sort === 'title') return row.title.toLocaleLowerCase('ru');
  return sort === 'created' ? (row.createdAt ?? row.activityAt) : row.activityAt;
}

function compareValues(one: string | number, other: string | number): number {
  if (typeof one === 'string' || typeof other === 'string') return collator.compare(String(one), String(other));
  return one - other;
}
