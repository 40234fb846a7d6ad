import type { OwnGroup } from '../../settings/account/person.ts';
import type { Role } from '../../settings/administration/records.ts';

interface SkillsAdminTabProps {
  readonly role: Role | null;
  readonly ownGroups: readonly OwnGroup[];
  /** Whoever is signed in. */
  readonly selfId: string | null;
}

export function SkillsAdminTab(_props: SkillsAdminTabProps) {
  return null;
}
