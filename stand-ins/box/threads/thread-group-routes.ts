/*
 * Lets people list, add, reorder, change and delete their own chat groups. Each handler limits
 * itself to the groups of the person asking, so somebody else's group looks the same as one that
 * doesn't exist. The order is kept as a position number in each row: adding takes the next number
 * and reordering writes them all anew.
 */
import {
  type ThreadGroupCreate,
  type ThreadGroupView,
  threadGroupCreateResultSchema,
  threadGroupCreateSchema,
  threadGroupListViewSchema,
  threadGroupReorderResultSchema,
  threadGroupReorderSchema,
  threadGroupUpdateResultSchema,
  threadGroupUpdateSchema,
} from '../../../src/contract/thread-groups.ts';
import { THREAD_GROUPS_MAX } from '../../../src/contract/thread-limits.ts';
import { WIRE_VERSION } from '../../../src/contract/versions.ts';
import type { Routes } from '../../local-server.ts';
import type { BoxParts } from '../box-parts.ts';
import type { BoxDatabase } from '../storage/box-database.ts';
import { newIdentifier } from '../storage/new-identifier.ts';
import { refuseThread } from './thread-view.ts';

export function threadGroupRoutes({ database, routes }: BoxParts): Routes {
  return {
    [`GET /${WIRE_VERSION}/thread-groups`]: routes.forPeople({ answer: threadGroupListViewSchema }, ({ person }) =>
      threadGroups(database, person.id),
    ),

    [`POST /${WIRE_VERSION}/thread-groups`]: routes.forPeople(
      { body: threadGroupCreateSchema, answer: threadGroupCreateResultSchema, status: 201 },
      ({ person, body }) => {
        // The limit is kept here and not in addThreadGroup, so other callers of that function can
        // go past it.
        const { length } = threadGroups(database, person.id);
        return length < THREAD_GROUPS_MAX
          ? addThreadGroup(database, person.id, body)
          : refuseThread('group_limit_reached');
      },
    ),

    [`PUT /${WIRE_VERSION}/thread-groups/order`]: routes.forPeople(
      { body: threadGroupReorderSchema, answer: threadGroupReorderResultSchema },
      ({ person, body }) => {
        const known = threadGroups(database, person.id).map(({ id }) => id);
        // One unknown id refuses the whole order before anything is written. The updates below
        // name a group by id alone and rely on this check to stay within the person's groups.
        if (!body.ids.every((id) => known.includes(id))) return refuseThread('not_found');
        // A group that another device has just made isn't named.
        const order = [...body.ids, ...known.filter((id) => !body.ids.includes(id))];
        // Positions are counted anew from 0: with groups a, b, c and the ids c, a, the result is c
        // 0, a 1, b 2.
        database.atomically(() => {
          for (const [position, id] of order.entries()) {
            database.run('UPDATE thread_groups SET position = ? WHERE id = ?', position, id);
          }
        });
        // Read again, because the rows fetched earlier hold the old positions.
        return threadGroups(database, person.id);
      },
    ),

    [`PATCH /${WIRE_VERSION}/thread-groups/{id}`]: routes.forPeople(
      { body: threadGroupUpdateSchema, answer: threadGroupUpdateResultSchema },
      ({ person, params, body }) => {
        const group = threadGroups(database, person.id).find(({ id }) => id === params.id);
        if (!group) return refuseThread('not_found');
        // A field left out of the body keeps its present value.
        const { name = group.name, color = group.color } = body;
        database.run('UPDATE thread_groups SET name = ?, color = ? WHERE id = ?', name, color, group.id);
        return { ...group, name, color };
      },
    ),

    [`DELETE /${WIRE_VERSION}/thread-groups/{id}`]: routes.forPeople({ status: 204 }, ({ person, params }) => {
      // The person is part of the condition, so no separate look-up is needed: no row deleted
      // means not found.
      const deleted = database.run('DELETE FROM thread_groups WHERE id = ? AND person_id = ?', params.id!, person.id);
      return deleted > 0 ? undefined : refuseThread('not_found');
    }),
  };
}

/** In the person's order. */
const threadGroups = (database: BoxDatabase, personId: string) =>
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
  // Counted from the last position, not from the number of groups, since deleting leaves gaps:
  // after 0 and 2 comes 3, where a count would give 2 again. The first group gets 0.
  const position = (threadGroups(database, personId).at(-1)?.position ?? -1) + 1;
  // The fields must stand in the order of the columns after person_id, because their values are
  // bound by place.
  const group = { id: newIdentifier(), name, color, position, created_ms: Date.now() };
  database.run(
    'INSERT INTO thread_groups (person_id, id, name, color, position, created_ms) VALUES (?, ?, ?, ?, ?, ?)',
    personId,
    ...Object.values(group),
  );
  return group;
}
