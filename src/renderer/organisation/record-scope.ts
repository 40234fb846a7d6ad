import type { ScopeRef } from '../../contract/scopes.ts';
import type { GroupRecord, RecordScope, UserRecord } from './catalogue-records.ts';

/** What stands for a scope in lists to choose from; a department's id stands for the department. */
export const BOX_SCOPE_OPTION = 'box';
export const PERSONAL_SCOPE_OPTION = 'personal';

export const COMPANY_WIDE = 'Общее для компании';

export function scopeLabel(
  scope: RecordScope | undefined,
  groups: readonly GroupRecord[],
  people: readonly UserRecord[] = [],
): string {
  switch (scope?.kind) {
    case 'group': {
      const group = groups.find(({ id }) => id === scope.groupId);
      return group ? `Отдел «${group.name}»` : 'Отдел не из списка';
    }
    case 'personal': {
      const owner = people.find(({ id }) => id === scope.ownerUserId);
      return owner ? `Личная полка: ${owner.email || owner.name}` : 'Личная полка сотрудника';
    }
    case 'box':
    case undefined:
      return COMPANY_WIDE;
  }
}

/** The whole company and each department. */
export const scopeOptions = (groups: readonly GroupRecord[]) => [
  { value: BOX_SCOPE_OPTION, label: COMPANY_WIDE },
  ...groups.map(({ id, name }) => ({ value: id, label: `Отдел «${name}»` })),
];

export function scopeOptionOf(scope: RecordScope | undefined): string {
  if (scope?.kind === 'group') return scope.groupId;
  return scope?.kind === 'personal' ? PERSONAL_SCOPE_OPTION : BOX_SCOPE_OPTION;
}

/** A personal shelf is never moved to: that option only says where a record is. */
export const scopeRefOf = (option: string): Exclude<ScopeRef, { kind: 'personal' }> =>
  option === BOX_SCOPE_OPTION ? { kind: 'box' } : { kind: 'group', groupId: option };
