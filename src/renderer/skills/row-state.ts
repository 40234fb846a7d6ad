import type { SkillRow } from '../../shared/skill-row.ts';

/** "blocked": another skill of the same name counts in its place. */
type RowState = 'blocked' | 'on' | 'off';

/** Another record of the same name counts in its place. */
export const beaten = ({ mark }: Pick<SkillRow, 'mark'>): boolean =>
  mark === 'shadowed-by-mine' || mark === 'shadowed-by-nearer';

export function rowState(row: Pick<SkillRow, 'mark' | 'enabled'>): RowState {
  if (beaten(row)) return 'blocked';
  return row.enabled ? 'on' : 'off';
}

export const working = (row: Pick<SkillRow, 'mark' | 'enabled'>): boolean => rowState(row) === 'on';

export const STATE_HINT: Readonly<Record<RowState, string>> = {
  blocked: 'Не работает: перекрыт ближней записью с тем же именем. Включать здесь нечего — работает она.',
  on: 'Навык работает. Нажмите, чтобы выключить его у себя.',
  off: 'Выключен вами: в ход не уходит. Нажмите, чтобы включить.',
};

export const MARK_LABEL: Readonly<Record<NonNullable<SkillRow['mark']>, string>> = {
  shadows: 'перекрывает общий',
  'shadowed-by-mine': 'перекрыт вашим',
  'shadowed-by-nearer': 'перекрыт ближним',
};

/** On the person's own shelf, whether or not it counts there. */
export const isOwn = ({ ownId, scope }: Pick<SkillRow, 'ownId' | 'scope'>): boolean =>
  ownId !== null || scope?.key === 'personal';

/** What a person can do with a skill. */
export function rowActions(row: SkillRow) {
  const counts = !beaten(row);
  const canDelete = row.ownId !== null;
  return { canToggle: counts, canCopy: counts, canDelete, hasMenu: counts || canDelete };
}
