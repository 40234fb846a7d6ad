import type { ProvisionedSkill, SkillRow } from '../../shared/skill-row.ts';
import { toast } from '../kit/toast-store.ts';
import { bridge, refusalOf } from '../page-bridge.ts';
import { createObservable, type Observable } from '../state/observable.ts';
import { rowState } from './row-state.ts';
import { onSkillsApplied, requestSkillApply, skillsUpdating } from './skill-apply.ts';
import type { ComposerSkill } from './skill-mentions.ts';

interface KnownSkills {
  /** Those that the engine has. */
  readonly skills: readonly ComposerSkill[];
  /** Every record that the person can see, also those that are off. */
  readonly shelf: readonly SkillRow[];
  /** The records that the person has switched on and that the engine doesn't have yet. */
  readonly enabling: ReadonlySet<string>;
}

export interface SkillList extends Observable<KnownSkills> {
  refresh(): Promise<void>;
  enable(recordId: string): Promise<void>;
  /** Rereads the skills each time the engine has taken up a choice; gives back what ends it. */
  followChoices(): () => void;
}

export function createSkillList(): SkillList {
  const list = createObservable<KnownSkills>({ skills: [], shelf: [], enabling: new Set() });
  let latest = 0;
  /** How far each skill that is being switched on has got. */
  const steps = new Map<string, 'choosing' | 'stored' | 'applied'>();
  const showSteps = () => list.set({ enabling: new Set(steps.keys()) });
  const tellFailure = (description: string) =>
    toast({ variant: 'destructive', title: 'Навык не включился', description });

  const refresh = async () => {
    latest += 1;
    const mine = latest;
    const { chat } = bridge();
    const running = await chat.skills();
    if (!running.ok || mine !== latest) return;
    // The server may take long to tell where they live, and the next message may name one.
    list.set({ skills: keepPlaces(running.value, list.state.skills) });
    const placements = await chat.skillPlacements();
    if (!placements.ok || mine !== latest) return;
    const shelf = placements.value;
    list.set({ skills: placeSkills(running.value, shelf), shelf });

    const names = new Set(running.value.map(({ name }) => name));
    for (const { id, name } of shelf) if (names.has(name)) steps.delete(id);
    const missing = [...steps].flatMap(([id, step]) => (step === 'applied' ? id : []));
    for (const id of missing) steps.delete(id);
    showSteps();
    if (missing.length > 0) tellFailure('Ассистент не смог его загрузить.');
  };

  return Object.assign(list, {
    refresh,
    async enable(id: string) {
      if (steps.has(id)) return;
      steps.set(id, 'choosing');
      showSteps();
      const choice = await bridge().chat.setSkillEnabled({ id, enabled: true }).catch(refusalOf);
      if (choice.ok) {
        steps.set(id, 'stored');
        requestSkillApply();
      } else {
        steps.delete(id);
        showSteps();
        tellFailure(choice.reason);
      }
    },
    followChoices() {
      return onSkillsApplied(() => {
        // What was chosen meanwhile is applied next.
        const served = skillsUpdating() ? [] : [...steps].filter(([, step]) => step === 'stored');
        for (const [id] of served) steps.set(id, 'applied');
        refresh().catch(() => {});
      });
    },
  });
}

/** Where each skill lives, as the server's records of the same name tell. */
export function placeSkills(skills: readonly ProvisionedSkill[], rows: readonly SkillRow[]): readonly ComposerSkill[] {
  const usable = rows.filter((row) => rowState(row) !== 'blocked');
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
