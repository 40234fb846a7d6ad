import { useSyncExternalStore } from 'react';
import { onSkillsUpdatingChange, skillsUpdating } from './skill-apply.ts';

export const SKILLS_UPDATING = 'Навыки обновляются…';

/** Whether the engine doesn't work with the latest choice of skills yet. */
export const useSkillsUpdating = () => useSyncExternalStore(onSkillsUpdatingChange, skillsUpdating);

export function SkillsUpdatingNote() {
  return (
    <p role="status" className="text-caption text-muted-foreground">
      {useSkillsUpdating() && SKILLS_UPDATING}
    </p>
  );
}
