import { ownEntry } from '../../../contract/json-object.ts';
import type { Role } from '../../organisation/catalogue-records.ts';

export const ROLE_LABEL: Readonly<Record<Role, string>> = {
  owner: 'владелец',
  admin: 'администратор',
  member: 'сотрудник',
};

/** A role that isn't known is told as the server names it. */
export const roleLabel = (role: string): string => ownEntry(ROLE_LABEL, role) ?? role;
