import type { AdminGrant, GroupRecord, RecordScope, UserRecord } from './records.ts';

export type GrantsLoad =
  | { readonly state: 'loading' }
  | { readonly state: 'ready'; readonly list: readonly AdminGrant[] }
  | { readonly state: 'failed'; readonly reason: string };

/** Of each record that belongs to a department: no other can be granted. */
export async function loadGrants<Grants = readonly AdminGrant[]>(
  fetchGrants: (id: string) => Promise<Grants>,
  records: readonly { readonly id: string; readonly scope: RecordScope }[],
): Promise<ReadonlyMap<string, Grants>> {
  const owned = records.filter(({ scope }) => scope.kind === 'group');
  return new Map(await Promise.all(owned.map(async ({ id }) => [id, await fetchGrants(id)] as const)));
}

/** Ends the question before a move. */
export const grantsWarning = (count: number) => (count === 0 ? '' : ` Выданные доступы будут сняты: ${count}.`);

/** The same where they may not be known. */
export function grantsNote(scope: RecordScope, load: GrantsLoad): string {
  if (scope.kind !== 'group') return '';
  if (load.state === 'ready') return grantsWarning(load.list.length);
  return ' Выданные доступы будут сняты (сколько — прочитать не удалось).';
}

export function subjectLabel(
  { subjectGroupId, subjectUserId }: AdminGrant,
  users: readonly UserRecord[],
  groups: readonly GroupRecord[],
): string {
  if (subjectGroupId !== null) {
    const group = groups.find(({ id }) => id === subjectGroupId);
    return group ? `отделу «${group.name}»` : `отдел ${subjectGroupId}`;
  }
  const user = users.find(({ id }) => id === subjectUserId);
  return user ? user.email || user.name : (subjectUserId ?? '—');
}

/** The day on which an access was given; null where that can't be told. */
export function grantedOn(at: string | null): string | null {
  const day = new Date(at ?? '');
  return Number.isNaN(day.getTime()) ? null : day.toLocaleDateString('ru-RU');
}
