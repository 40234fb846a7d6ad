import type { ProvisionedSkill, SkillRow } from '../../shared/skill-row.ts';
import type { ComposerSkill } from '../composer/skill-mentions.ts';
import { bridge } from '../page-bridge.ts';
import { createObservable, type Observable } from '../state/observable.ts';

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

/** Where each skill lives, as the server's records of the same name tell. */
export function placeSkills(skills: readonly ProvisionedSkill[], rows: readonly SkillRow[]): readonly ComposerSkill[] {
  const usable = rows.filter(({ mark }) => mark === null || mark === 'shadows');
  return skills.map((skill) => {
    const twins = usable.filter(({ name }) => name === skill.name);
    const row = twins.find(({ enabled }) => enabled) ?? twins[0];
    return row ? { ...skill, folder: folderOf(row), area: areaOf(row) } : skill;
  });
}

/** Where each skill lived before, while nobody can tell anew. */
export function keepPlaces(
  skills: readonly ProvisionedSkill[],
  before: readonly ComposerSkill[],
): readonly ComposerSkill[] {
  const known = new Map(before.map((skill) => [skill.name, skill]));
  return skills.map((skill) => ({ ...known.get(skill.name), ...skill }));
}

function folderOf({ folder }: SkillRow): { readonly id: string; readonly name: string } | null {
  return folder && { id: folder.id, name: folder.name };
}

function areaOf({ scope }: SkillRow): string | null {
  switch (scope?.key) {
    case undefined:
      return null;
    case 'personal':
      return 'личный';
    case 'box':
      return 'общий';
    default:
      return scope?.name ?? 'отдел';
  }
}
