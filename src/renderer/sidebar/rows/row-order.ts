/*
 * Builds the comparison function that puts chat rows in order by title, creation or activity, in
 * either direction.
 */
import type { SortDirection, ThreadListSort } from '../../../contract/thread-order.ts';
import type { SidebarRow } from './sidebar-row.ts';

export interface RowOrder {
  readonly sort: ThreadListSort;
  readonly dir: SortDirection;
}

export const DEFAULT_ORDER: RowOrder = { sort: 'last_turn', dir: 'desc' };

const collator = new Intl.Collator('ru');

function sortValue(row: SidebarRow, sort: RowOrder['sort']): string | number {
  if (sort === 'title') return row.title.toLocaleLowerCase('ru');
  // A chat without a creation time, such as one only on this device, takes its activity time.
  return sort === 'created' ? (row.createdAt ?? row.activityAt) : row.activityAt;
}

export function compareRows({ sort, dir }: RowOrder): (one: SidebarRow, other: SidebarRow) => number {
  const direction = dir === 'desc' ? -1 : 1;
  // With `desc`, times 30 and 20 give -1 * (30 - 20) = -10, so the later one comes first.
  return (one, other) => direction * compareValues(sortValue(one, sort), sortValue(other, sort));
}

function compareValues(one: string | number, other: string | number): number {
  if (typeof one === 'string' || typeof other === 'string') return collator.compare(String(one), String(other));
  return one - other;
}
