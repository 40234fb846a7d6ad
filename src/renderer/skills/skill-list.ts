import { bridge } from '../bridge.ts';
import type { ComposerSkill } from '../composer/skills/composer-skill.ts';
import { createObservable, type Observable } from '../state/observable.ts';
import { keepPlaces, placeSkills } from './place-skills.ts';

/** The skills that the engine has. */
export interface SkillList extends Observable<{ readonly skills: readonly ComposerSkill[] }> {
  refresh(): Promise<void>;
}

export function createSkillList(): SkillList {
  const list = createObservable<{ readonly skills: readonly ComposerSkill[] }>({ skills: [] });
  let latest = 0;
  return Object.assign(list, {
    async refresh() {
      latest += 1;
      const mine = latest;
      const { chat } = bridge();
      const running = await chat.skills();
      if (!running.ok || mine !== latest) return;
      const placements = await chat.skillPlacements();
      if (mine !== latest) return;
      const skills = placements.ok
        ? placeSkills(running.value, placements.value)
        : keepPlaces(running.value, list.state.skills);
      list.set({ skills });
    },
  });
}
