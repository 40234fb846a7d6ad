import { z } from 'zod';
import { groupsOf } from '../groups/membership.ts';
import type { BoxDatabase } from '../storage/box-database.ts';
import type { Entry } from './catalogue.ts';

/** Why somebody sees an entry of the catalogue. */
export const accessSourceSchema = z.discriminatedUnion('kind', [
  z.object({ kind: z.enum(['box', 'personal']) }),
  z.object({ kind: z.literal('group'), groupId: z.string() }),
  z.object({
    kind: z.literal('grant'),
    grantId: z.string(),
    via: z.enum(['user', 'group']),
    groupId: z.string().nullable(),
    grantedBy: z.string().nullable(),
    grantedByLabel: z.string().nullable(),
    grantedAt: z.string(),
  }),
]);
export type AccessSource = z.infer<typeof accessSourceSchema>;

interface GrantRow {
  readonly id: string;
  readonly entry_id: string;
  readonly group_id: string | null;
  readonly granted_by: string | null;
  readonly granter: string | null;
  readonly granted_ms: number;
}

/**
 * Decides for everything in the catalogue what the person sees: the entries of the organisation, of their groups and
 * their own, and what was given to them or to one of their groups. Without a source they don't see the entry.
 */
export function accessOf(database: BoxDatabase, personId: string): (entry: Entry) => readonly AccessSource[] {
  const groups = new Set(groupsOf(database, personId).map(({ id }) => id));
  const grants = database.all<GrantRow>(
    `SELECT grants.id, entry_id, group_id, granted_by, people.name AS granter, granted_ms
     FROM grants LEFT JOIN people ON people.id = granted_by
     WHERE person_id = ? OR group_id IN (SELECT group_id FROM group_members WHERE person_id = ?)`,
    personId,
    personId,
  );
  return ({ id, enabled, scope }) => {
    if (!enabled) return [];
    if (scope.kind === 'box') return [{ kind: 'box' }];
    if (scope.kind === 'personal') return scope.ownerUserId === personId ? [{ kind: 'personal' }] : [];
    const given = grants.filter(({ entry_id }) => entry_id === id).map(grantSource);
    return groups.has(scope.groupId) ? [{ kind: 'group', groupId: scope.groupId }, ...given] : given;
  };
}

function grantSource(grant: GrantRow): AccessSource {
  return {
    kind: 'grant',
    grantId: grant.id,
    via: grant.group_id ? 'group' : 'user',
    groupId: grant.group_id,
    grantedBy: grant.granted_by,
    grantedByLabel: grant.granter,
    grantedAt: new Date(grant.granted_ms).toISOString(),
  };
}
