/*
 * Finds the skills below a list of folders. findSkills has skillFiles walk each folder for the
 * paths of skill files, readSkill turns each path into a record, and a map keeps the records by
 * name in the order of the walk. A folder or file that can't be read drops out without stopping
 * the rest.
 */
import { type Dirent, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { parseFrontMatter, skillFrontMatterYamlIssue } from '../../../src/contract/skill-front-matter.ts';
import { messageOf } from '../../../src/shared/message-of.ts';
import { warnOnce } from './settings-files.ts';

export interface Skill {
  readonly name: string;
  readonly description: string;
  /** The path of its SKILL.md. */
  readonly location: string;
}

const SKILL_FILE = 'SKILL.md';

/** Every folder that holds a SKILL.md is a skill; of two with one name the first counts. */
export function findSkills(folders: readonly string[]): readonly Skill[] {
  const found = new Map<string, Skill>();
  for (const location of folders.flatMap(skillFiles)) {
    const skill = readSkill(location);
    if (skill && !found.has(skill.name)) found.set(skill.name, skill);
  }
  return [...found.values()];
}

function skillFiles(folder: string): readonly string[] {
  let entries: Dirent[];
  try {
    entries = readdirSync(folder, { withFileTypes: true });
  } catch {
    return [];
  }
  // The walk ends at a skill's folder: with a/SKILL.md and a/b/SKILL.md, the inner one is not
  // found.
  if (entries.some((entry) => entry.name === SKILL_FILE && entry.isFile())) return [join(folder, SKILL_FILE)];
  const inner = entries.filter((entry) => entry.isDirectory()).map(({ name }) => name);
  // Sorted, so that which of two skills with one name comes first doesn't hang on the order of the
  // directory listing.
  return inner.sort().flatMap((name) => skillFiles(join(folder, name)));
}

function readSkill(location: string): Skill | null {
  let text: string;
  try {
    text = readFileSync(location, 'utf8');
  } catch (error) {
    warnOnce(`${location} was left out: ${messageOf(error)}`);
    return null;
  }
  const fields = parseFrontMatter(text);
  const name = fields?.get('name');
  if (!name || skillFrontMatterYamlIssue(text)) {
    warnOnce(`${location} was left out: its front matter can't be read`);
    return null;
  }
  return { name, description: fields?.get('description') ?? '', location };
}
