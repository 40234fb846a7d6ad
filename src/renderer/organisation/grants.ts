import type { JsonObject } from '../../contract/json-object.ts';
import {
  type AdminGrant,
  type GroupRecord,
  type RecordScope,
  textOrNull,
  type UserRecord,
} from './catalogue-records.ts';

export type GrantsLoad =
  | { readonly state: 'loading' }
  | { readonly state: 'ready'; readonly list: readonly AdminGrant[] }
  | { readonly state: 'failed'; readonly reason: string };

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

/** Who has given an access, and when, as far as that is known. */
export interface Granted {
  readonly grantedBy: string | null;
  readonly grantedByLabel: string | null;
  readonly grantedAt: string | null;
}

export const readGranted = ({ grantedBy, grantedByLabel, grantedAt }: JsonObject): Granted => ({
  grantedBy: textOrNull(grantedBy),
  grantedByLabel: textOrNull(grantedByLabel),
  grantedAt: textOrNull(grantedAt),
});

/** The day on which an access was given; null where that can't be told. */
export function grantedOn(at: string | null): string | null {
  const day = new Date(at ?? '');
  return Number.isNaN(day.getTime()) ? null : day.toLocaleDateString('ru-RU');
}
