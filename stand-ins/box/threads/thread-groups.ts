/*
 * Reads a person's chat groups and adds new ones at the end, using the stored order to find the
 * next position.
 */
import type { ThreadGroupCreate, ThreadGroupView } from '../../../src/contract/thread-groups.ts';
import type { BoxDatabase } from '../storage/box-database.ts';
import { newIdentifier } from '../storage/new-identifier.ts';

/** In the person's order. */
export const threadGroups = (database: BoxDatabase, personId: string) =>
  database.all<ThreadGroupView>(
    'SELECT id, name, color, position, created_ms FROM thread_groups WHERE person_id = ? ORDER BY position',
    personId,
  );

/** After the others. */
export function addThreadGroup(
  database: BoxDatabase,
  personId: string,
  { name, color }: ThreadGroupCreate,
): ThreadGroupView {
  // One past the highest position, so gaps do no harm: 0 and 4 give 5, and no groups give 0.
  const position = (threadGroups(database, personId).at(-1)?.position ?? -1) + 1;
  // Keep the field order equal to the column order below; the values are bound by place.
  const group = { id: newIdentifier(), name, color, position, created_ms: Date.now() };
  database.run(
    'INSERT INTO thread_groups (person_id, id, name, color, position, created_ms) VALUES (?, ?, ?, ?, ?, ?)',
    personId,
    ...Object.values(group),
  );
  return group;
}
