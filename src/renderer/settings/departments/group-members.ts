/*
 * Reads the members of a department from an unchecked body and words how each was added. Reading
 * fills in what is missing, so grantedLabel has only nulls to deal with.
 */
import type { GROUP_LEVELS } from '../../../contract/groups.ts';
import { readList, textOrNull } from '../../organisation/catalogue-records.ts';
import { type Granted, grantedOn, readGranted } from '../../organisation/grants.ts';

export type GroupLevel = (typeof GROUP_LEVELS)[number];

export const LEVEL_LABEL: Readonly<Record<GroupLevel, string>> = { member: 'участник', manager: 'управляющий' };

/**
 * Anything but 'manager' counts as 'member', so an unknown level never shows as the higher one.
 */
export const readLevel = (value: unknown): GroupLevel => (value === 'manager' ? value : 'member');

/** Somebody who belongs to a department. */
export interface GroupMember extends Granted {
  readonly userId: string;
  readonly email: string;
  readonly name: string;
  readonly level: GroupLevel;
}

/**
 * An entry without a text userId gives null; a missing email or name becomes an empty text.
 */
export const readGroupMembers = (body: unknown) =>
  readList(body, 'members', ({ userId, email, name, level, ...granted }): GroupMember | null =>
    typeof userId === 'string'
      ? {
          ...{ userId, email: textOrNull(email) ?? '', name: textOrNull(name) ?? '', level: readLevel(level) },
          ...readGranted(granted),
        }
      : null,
  );

/** Who has added somebody, and when, as far as both are known. */
export function grantedLabel(
  { grantedBy, grantedByLabel, grantedAt }: GroupMember,
  nameOf: (userId: string) => string | null,
): string {
  // Without grantedBy only the stored label is left, and it may be null. Otherwise the name known
  // now wins over the label stored with the grant.
  const who = grantedBy === null ? grantedByLabel : (nameOf(grantedBy) ?? grantedByLabel ?? 'кто-то не из списка');
  const day = grantedOn(grantedAt);
  if (who === null) return day === null ? 'добавлен' : `добавлен ${day}`;
  return day === null ? `добавил ${who}` : `добавил ${who}, ${day}`;
}
