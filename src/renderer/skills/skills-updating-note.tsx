import { useSyncExternalStore } from 'react';
import { onSkillsUpdatingChange, skillsUpdating } from './skill-apply.ts';

/** There while the engine doesn't work with the latest choice of skills yet. */
export function SkillsUpdatingNote() {
  const updating = useSyncExternalStore(onSkillsUpdatingChange, skillsUpdating);
  return (
    <p role="status" className="text-caption text-muted-foreground">
      {updating && 'Навыки обновляются…'}
    </p>
  );
}
