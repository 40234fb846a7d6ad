import type { SkillRow } from '../../shared/skill-row.ts';

/** "blocked": another skill of the same name counts in its place. */
export function rowState({ mark, enabled }: Pick<SkillRow, 'mark' | 'enabled'>): 'blocked' | 'on' | 'off' {
  if (mark === 'shadowed-by-mine' || mark === 'shadowed-by-nearer') return 'blocked';
  return enabled ? 'on' : 'off';
}
