import type { GROUP_LEVELS } from '../../../src/contract/groups.ts';
import type { BoxDatabase } from '../storage/box-database.ts';

type GroupLevel = (typeof GROUP_LEVELS)[number];

/** The groups that somebody belongs to. */
export const groupsOf = (database: BoxDatabase, personId: string) =>
  database.all<{ id: string; name: string; level: GroupLevel }>(
    `SELECT id, name, level FROM groups JOIN group_members ON group_id = id WHERE person_id = ? ORDER BY groups.rowid`,
    personId,
  );

/** Adds somebody to a group, or changes their level there; who added them stays. */
export function setMember(
  database: BoxDatabase,
  member: { readonly groupId: string; readonly personId: string; readonly level: GroupLevel },
  grantedBy: string,
): void {
  database.run(
    `INSERT INTO group_members (group_id, person_id, level, granted_by, granted_ms) VALUES (?, ?, ?, ?, ?)
     ON CONFLICT DO UPDATE SET level = excluded.level`,
    member.groupId,
    member.personId,
    member.level,
    grantedBy,
    Date.now(),
  );
}
