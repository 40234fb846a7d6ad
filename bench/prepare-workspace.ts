/*
 * Writes an engine's workspace twice into the same folder and compares the second time with the
 * first. Configuration, plugins, system skills and 50 offered skills are the same both times, so
 * the quotient shows how much work is saved when nothing has changed: 0.1 would mean a tenth of
 * the first start. The plugin bundle and the skills are made once, outside the measured time.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type SkillBundleView, skillBundleContentHash } from '../src/contract/skill-bundle.ts';
import { provisionSkills } from '../src/main/engine/skills/provision-skills.ts';
import { writeSystemSkills } from '../src/main/engine/skills/system-skills.ts';
import { engineDirectories } from '../src/main/engine/workspace/engine-directories.ts';
import {
  pluginPackageRoot,
  provisionEnginePlugin,
  stagePluginBundle,
} from '../src/main/engine/workspace/plugin-bundle.ts';
import { prepareEngineWorkspace } from '../src/main/engine/workspace/prepare-engine-workspace.ts';
import type { SkillSource } from '../src/main/server/skills/skill-source.ts';
import { type Figure, medianAndSpread } from './figure.ts';

const ROUNDS = 7;
const SKILLS = 50;

/** What is written for an engine's second start, when nothing has changed, as a ratio to its first. */
export async function benchEngineWorkspace(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'orvanta-bench-'));
  const bundle = join(folder, 'bundle');
  stagePluginBundle(bundle, pluginPackageRoot(import.meta.url));
  const source = skillSource(await Promise.all(Array.from({ length: SKILLS }, (_, index) => makeSkill(index))));

  const ratios: number[] = [];
  // The first round only warms the code up.
  for (let round = -1; round < ROUNDS; round += 1) {
    // A folder of its own for each round, or the first writing would find the files of the round
    // before.
    const root = join(folder, `engine-${round}`);
    const first = await writeWorkspace(root, bundle, source);
    // Must follow the first with the same arguments: what that one left on disk is what this one
    // is measured on.
    const second = await writeWorkspace(root, bundle, source);
    if (round >= 0) ratios.push(second / first);
  }
  rmSync(folder, { recursive: true, force: true });
  return [{ name: 'engine workspace: second start / first', ...medianAndSpread(ratios) }];
}

async function writeWorkspace(root: string, bundle: string, source: SkillSource): Promise<number> {
  // Progress is dropped, but warnings and errors still reach the console.
  const logger = { info() {}, warn: console.warn, error: console.error };
  const directories = engineDirectories(root);
  const switches = { documents: true, spreadsheets: true, presentations: true };
  const text = 'x'.repeat(100_000);
  // The clock starts after the inputs are made. The steps below are awaited one by one, so the
  // result is the sum of their times.
  const started = performance.now();
  await prepareEngineWorkspace(directories, { configJson: text, pluginSource: text, browserPluginSource: text });
  await provisionEnginePlugin(directories.config, bundle, logger);
  await writeSystemSkills(directories.systemSkills, '0.0.0-dev', switches);
  await provisionSkills(source, directories.skills, logger, () => true);
  return performance.now() - started;
}

/**
 * Serves the skills from memory, so no network time gets into the figure. The list holds only
 * names and hashes; the texts come from fetchBundle, which gives null for an unknown name.
 */
function skillSource(skills: readonly SkillBundleView[]): SkillSource {
  return {
    listOffered: async () => skills.map(({ name, content_hash }) => ({ name, contentHash: content_hash })),
    fetchBundle: async (wanted) => skills.find(({ name }) => name === wanted) ?? null,
  };
}

async function makeSkill(index: number): Promise<SkillBundleView> {
  const [name, description] = [`skill-${index}`, 'Пишет предложения'];
  // 24 characters 200 times make 4,800, and the four references repeat the whole text, so a skill
  // comes to about 24,000 characters.
  const skillMd = `---\nname: ${name}\ndescription: ${description}\n---\n${'Пиши коротко и по делу.\n'.repeat(200)}`;
  const references = Array.from({ length: 4 }, (_, part) => ({ path: `examples/${part}.md`, content: skillMd }));
  // The hash is made from the text and the references. Name and description count through the
  // header of skillMd.
  return {
    name,
    description,
    skillMd,
    references,
    content_hash: await skillBundleContentHash({ skillMd, references }),
  };
}
