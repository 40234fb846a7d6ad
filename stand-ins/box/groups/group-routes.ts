import { z } from 'zod';
import { GROUP_LEVELS, groupMembershipSchema, groupNameBodySchema } from '../../../src/contract/groups.ts';
import { WIRE_VERSION } from '../../../src/contract/versions.ts';
import type { Routes } from '../../local-server.ts';
import type { BoxParts } from '../box-parts.ts';
import { refuse } from '../checked-routes.ts';
import { newIdentifier } from '../storage/new-identifier.ts';
import { setMember } from './membership.ts';

const GROUPS = `/${WIRE_VERSION}/admin/groups`;

const groupSchema = z.object({ id: z.string(), name: z.string(), members: z.int() });
const membersSchema = z.object({
  members: z.array(
    z.object({
      userId: z.string(),
      email: z.string(),
      name: z.string(),
      level: z.enum(GROUP_LEVELS),
      grantedBy: z.string().nullable(),
      grantedByLabel: z.string().nullable(),
      grantedAt: z.iso.datetime().nullable(),
    }),
  ),
});

type MemberRow = Omit<z.infer<typeof membersSchema>['members'][number], 'grantedAt'> & {
  readonly grantedMs: number | null;
};

export function groupRoutes({ database, routes }: BoxParts): Routes {
  const groups = (where = '', ...values: string[]) =>
    database.all<z.infer<typeof groupSchema>>(
      `SELECT id, name, (SELECT count(*) FROM group_members WHERE group_id = id) AS members FROM groups ${where}
       ORDER BY rowid`,
      ...values,
    );
  const find = (id = '') => groups('WHERE id = ?', id)[0];
  const isNameTaken = (name: string, id = '') => groups('WHERE name = ? AND id <> ?', name, id).length > 0;

  const members = (groupId: string) => ({
    members: database
      .all<MemberRow>(
        `SELECT people.id AS userId, people.email, people.name, level, granted_by AS grantedBy,
           granter.name AS grantedByLabel, granted_ms AS grantedMs
         FROM group_members JOIN people ON people.id = person_id LEFT JOIN people AS granter ON granter.id = granted_by
         WHERE group_id = ? ORDER BY group_members.rowid`,
        groupId,
      )
      .map(({ grantedMs, ...member }) => ({
        ...member,
        grantedAt: grantedMs === null ? null : new Date(grantedMs).toISOString(),
      })),
  });

  return {
    [`GET ${GROUPS}`]: routes.forAdministrators({ answer: z.object({ groups: z.array(groupSchema) }) }, () => ({
      groups: groups(),
    })),

    [`POST ${GROUPS}`]: routes.forAdministrators(
      { body: groupNameBodySchema, answer: groupSchema, status: 201 },
      ({ body: { name } }) => {
        if (isNameTaken(name)) return refuse(409, 'conflict');
        const id = newIdentifier();
        database.run('INSERT INTO groups VALUES (?, ?, ?)', id, name, Date.now());
        return { id, name, members: 0 };
      },
    ),

    [`PATCH ${GROUPS}/{id}`]: routes.forAdministrators(
      { body: groupNameBodySchema, answer: groupSchema },
      ({ params, body: { name } }) => {
        const group = find(params.id);
        if (!group) return refuse(404, 'not_found');
        if (isNameTaken(name, group.id)) return refuse(409, 'conflict');
        database.run('UPDATE groups SET name = ? WHERE id = ?', name, group.id);
        return { ...group, name };
      },
    ),

    [`DELETE ${GROUPS}/{id}`]: routes.forAdministrators({ status: 204 }, ({ params }) => {
      const group = find(params.id);
      if (!group) return refuse(404, 'not_found');
      const { records } = database.first<{ records: number }>(
        'SELECT count(*) AS records FROM catalogue WHERE group_id = ?',
        group.id,
      )!;
      if (records > 0) return refuse(409, 'group_not_empty', { details: { records } });
      database.run('DELETE FROM groups WHERE id = ?', group.id);
      return undefined;
    }),

    [`GET ${GROUPS}/{id}/members`]: routes.forAdministrators({ answer: membersSchema }, ({ params }) => {
      const group = find(params.id);
      return group ? members(group.id) : refuse(404, 'not_found');
    }),

    [`PUT ${GROUPS}/{id}/members`]: routes.forAdministrators(
      { body: groupMembershipSchema, answer: membersSchema },
      ({ person, params, body: { userId, level } }) => {
        const group = find(params.id);
        if (!group) return refuse(404, 'not_found');
        if (!database.first('SELECT 1 FROM people WHERE id = ?', userId)) return refuse(400, 'unknown_subject');
        setMember(database, { groupId: group.id, personId: userId, level }, person.id);
        return members(group.id);
      },
    ),

    [`DELETE ${GROUPS}/{id}/members/{userId}`]: routes.forAdministrators({ answer: membersSchema }, ({ params }) => {
      const group = find(params.id);
      if (!group) return refuse(404, 'not_found');
      database.run('DELETE FROM group_members WHERE group_id = ? AND person_id = ?', group.id, params.userId ?? '');
      return members(group.id);
    }),
  };
}
