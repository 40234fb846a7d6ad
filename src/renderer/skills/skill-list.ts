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
      // The server may take long to tell where they live, and the next message may name one.
      list.set({ skills: keepPlaces(running.value, list.state.skills) });
      const placements = await chat.skillPlacements();
      if (placements.ok && mine === latest) list.set({ skills: placeSkills(running.value, placements.value) });
    },
  });
}
