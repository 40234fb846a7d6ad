import type { OwnGroup } from '../../settings/account/person.ts';
import type { Role } from '../../settings/administration/records.ts';

interface SkillsTabProps {
  readonly role: Role | null;
  readonly ownGroups: readonly OwnGroup[];
}

export function SkillsTab(_props: SkillsTabProps) {
  return null;
}
