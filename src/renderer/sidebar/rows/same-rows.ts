/*
 * Keeps the identity of rows from one render to the next, since lists are built anew even when
 * nothing in them has changed. Rows are matched by id and compared by content, and an old record
 * is put back where the two agree. If the whole list agrees, the old array itself is returned.
 */
import { useState } from 'react';
import type { ThreadView } from '../../../contract/threads.ts';
import { sameItems } from '../../state/unchanged.ts';
import type { SidebarRow } from './sidebar-row.ts';

/** Rows that say the same as before stay the same records, so that nobody draws them anew. */
export function useSameRows(rows: readonly SidebarRow[]): readonly SidebarRow[] {
  const [before, setBefore] = useState(rows);
  const kept = keepSameRows(before, rows);
  // Setting state while rendering makes React render again at once. It ends there, because the
  // same rows compared with `kept` give back `kept` itself.
  if (kept !== before) setBefore(kept);
  return kept;
}

function keepSameRows(before: readonly SidebarRow[], rows: readonly SidebarRow[]): readonly SidebarRow[] {
  let known: Map<string, SidebarRow> | null = null;
  const knownRow = (id: string) => {
    // The index is built only when some row has changed its place, and then serves the rest of the
    // pass.
    known ??= new Map(before.map((row) => [row.id, row]));
    return known.get(id);
  };
  const kept = rows.map((row, index) => {
    const same = before[index]?.id === row.id ? before[index] : knownRow(row.id);
    return same && saysTheSame(same, row) ? same : row;
  });
  return sameItems(before, kept) ? before : kept;
}

function saysTheSame({ server: was, ...one }: SidebarRow, { server: is, ...other }: SidebarRow): boolean {
  // `local` is among the fields compared by identity, while two server records may be different
  // objects with the same content.
  return sameFields(one, other) && (was === is || (was !== null && is !== null && sameThread(was, is)));
}

/** Of what the engine has written down, rows tell the title only. */
function sameThread({ info: _, preset_sites: __, origin_device: was, ...one }: ThreadView, other: ThreadView): boolean {
  const { origin_device: is } = other;
  return sameFields(one, other) && (was === is || (was !== null && is !== null && sameFields(was, is)));
}

function sameFields<Fields extends object>(one: Fields, other: Fields): boolean {
  return (Object.keys(one) as (keyof Fields)[]).every((field) => one[field] === other[field]);
}
