import type { SkillRow } from '../../../shared/skill-row.ts';
import { type AdminResult, callAdmin, notSent } from '../../organisation/call-admin.ts';
import { bridge, refusalOf } from '../../page-bridge.ts';
import { renameSkillFrontMatter, splitSkillFrontMatter } from '../bundles/front-matter.ts';
import { isOwn } from '../row-state.ts';

/** Each refused name is one that the list doesn't show yet. */
const MAX_TRIES = 5;

const NAME_STAYS =
  'Имя в шапке SKILL.md записано необычно, и заменить его не удалось. Исправить строку может автор навыка.';

interface Shelf {
  rows(): readonly SkillRow[];
  reread(): Promise<void>;
}

interface Copy {
  readonly result: AdminResult;
  readonly name: string;
}

/** Puts a skill onto the person's own shelf, never in the place of one that lies there. */
export async function copyToSelf({ id, name }: SkillRow, { rows, reread }: Shelf): Promise<Copy> {
  const bundle = await bridge().chat.skillBundleById(id).catch(refusalOf);
  if (!bundle.ok) return { result: notSent(bundle.reason), name };
  const { skillMd, references } = bundle.value;
  const taken: string[] = [];
  for (;;) {
    const known = rows();
    const own = known.filter(isOwn).map((row) => row.name);
    const copyName = freeCopyName(
      name,
      [...own, ...taken],
      known.map((row) => row.name),
    );
    const renamed = renameSkillFrontMatter(skillMd, copyName);
    if (splitSkillFrontMatter(renamed).fields.get('name') !== copyName) return { result: notSent(NAME_STAYS), name };
    const result = await callAdmin('skillUpload', {
      body: { skillMd: renamed, references, scope: { kind: 'personal' }, replace: false },
    });
    taken.push(copyName);
    if (result.ok || result.code !== 'names_taken' || taken.length === MAX_TRIES) return { result, name: copyName };
    await reread();
  }
}

/** The same name where the person has none of it: their copy then counts in place of the original. */
export function freeCopyName(name: string, own: readonly string[], all: readonly string[]): string {
  if (!own.includes(name)) return name;
  const taken = new Set([...own, ...all]);
  let number = 2;
  while (taken.has(`${name}-${number}`)) number += 1;
  return `${name}-${number}`;
}
