import type { Role } from '../administration/records.ts';

interface UsersTabProps {
  readonly role: Role | null;
  /** Whoever is signed in. */
  readonly selfId: string | null;
}

export function UsersTab(_props: UsersTabProps) {
  return null;
}
