import type { ScopeRef } from '../../../contract/scopes.ts';

/** A shelf beside their own that the person may put skills on. */
export type WritableScope =
  | { readonly kind: 'group'; readonly groupId: string; readonly label: string }
  | { readonly kind: 'box'; readonly label: string };

/** Where whoever adds skills has come from. */
export interface Preselected {
  readonly scopeKey: string;
  readonly folderId: string;
}

export type ScopeChoice = WritableScope | { readonly kind: 'personal'; readonly label: string };

const RANK = { personal: 0, group: 1, box: 2 };
const { compare } = new Intl.Collator('ru');

/** Everywhere that the person may put a skill, their own shelf first. */
export const scopeChoices = (writable: readonly WritableScope[]): readonly [ScopeChoice, ...ScopeChoice[]] => [
  { kind: 'personal', label: 'Только вам' },
  ...writable.toSorted((one, other) => RANK[one.kind] - RANK[other.kind] || compare(one.label, other.label)),
];

export const scopeKeyOf = (scope: ScopeChoice) => (scope.kind === 'group' ? `group:${scope.groupId}` : scope.kind);

export const scopeBody = (scope: ScopeChoice): ScopeRef =>
  scope.kind === 'group' ? { kind: 'group', groupId: scope.groupId } : { kind: scope.kind };

export const SCOPE_CONSEQUENCE: Readonly<Record<ScopeChoice['kind'], string>> = {
  personal: 'Навык появится только у вас.',
  group: 'Навык появится у всех в отделе.',
  box: 'Навык появится у всех сотрудников.',
};

/** Ends what stands over the place that files are dragged to. */
export function dropTarget({ kind, label }: ScopeChoice): string {
  if (kind === 'personal') return 'положим только вам';
  return kind === 'box' ? 'положим всей компании' : `положим ${label.replace(/^Отделу /, 'отделу ')}`;
}
