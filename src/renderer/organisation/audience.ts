/*
 * Works out who can use a catalogue record and puts it into words. `audienceOf` reduces the
 * record, its grants and the known departments to one kind of audience, and `audienceLabel` turns
 * that into the text shown.
 */
import type { AdminGrant, CatalogRecord, GroupRecord } from './catalogue-records.ts';

/** Besides a department's own members. */
interface Extra {
  readonly people: number;
  readonly teams: number;
}

/** Who can use a catalogue's record. */
type Audience =
  | { readonly kind: 'off' | 'everyone' | 'personal' | 'nobody' }
  | ({ readonly kind: 'group'; readonly members: number } & Extra)
  | ({ readonly kind: 'unknown-group' } & Extra);

interface AudienceEntry extends Pick<CatalogRecord, 'enabled' | 'scope'> {
  readonly grants: readonly AdminGrant[];
}

export function audienceOf({ enabled, scope, grants }: AudienceEntry, groups: readonly GroupRecord[]): Audience {
  // Comes before the scope, since a disabled record is seen by nobody, whatever its scope or
  // grants.
  if (!enabled) return { kind: 'off' };
  if (scope.kind === 'box') return { kind: 'everyone' };
  if (scope.kind === 'personal') return { kind: 'personal' };
  const extra = {
    people: grants.filter(({ subjectUserId }) => subjectUserId !== null).length,
    teams: grants.filter(({ subjectGroupId }) => subjectGroupId !== null).length,
  };
  const group = groups.find(({ id }) => id === scope.groupId);
  if (!group) return { kind: 'unknown-group', ...extra };
  // Grants count too: a department of 0 members with one grant to another department is still a
  // `group`, shown as «В отделе: 0 и ещё 1 отделам».
  if (group.members + extra.people + extra.teams === 0) return { kind: 'nobody' };
  return { kind: 'group', members: group.members, ...extra };
}

export function audienceLabel(audience: Audience): string {
  switch (audience.kind) {
    case 'off':
      return 'Выключена — не видит никто';
    case 'everyone':
      return 'Видят все сотрудники';
    case 'personal':
      return 'Только владелец';
    case 'nobody':
      return 'Включена, но в отделе никого';
    case 'group':
      return `В отделе: ${audience.members}${extraLabel(audience)}`;
    case 'unknown-group':
      return `Отдел не из списка${extraLabel(audience)}`;
  }
}

/**
 * Leaves out zero counts and starts with a space, so it can be joined straight to the text before
 * it: 1 person and 2 teams give « и 1 поимённо, ещё 2 отделам», and none give an empty text.
 */
function extraLabel({ people, teams }: Extra): string {
  const parts = [...(people > 0 ? [`${people} поимённо`] : []), ...(teams > 0 ? [`ещё ${teams} отделам`] : [])];
  return parts.length === 0 ? '' : ` и ${parts.join(', ')}`;
}
