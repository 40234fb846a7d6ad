/*
 * Brings a folder of skills in line with the server's offer: it asks for the list, reads the old
 * manifest, then takes the bundles one after the other while others are still being fetched. A new
 * manifest grows along the way. A name that gets into it keeps its folder, and the pruning at the
 * end removes the other folders. The manifest is written last, so a run that breaks off leaves the
 * old one in place.
 */
import { rm } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import {
  type SkillBundleView,
  skillBundleViewHashMatches,
  skillReferenceBytes,
} from '../../../contract/skill-bundle.ts';
import { normalizeSkillFrontMatter } from '../../../contract/skill-front-matter.ts';
import { limitRunning } from '../../../shared/limit-running.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { makePrivateDirectoryAsync, writePrivateFileAsync } from '../../data-folder/private-files.ts';
import { isInside } from '../../data-folder/real-place.ts';
import type { Logger } from '../../log/logger.ts';
import type { FetchedBundle, SkillSource } from '../../server/skills/skill-source.ts';
import {
  hasBundleFiles,
  type IsSkillEnabled,
  LAYOUT,
  type ProvisionedFiles,
  type ProvisionedSkill,
  pruneStale,
  readManifest,
  SKILL_FILE,
  writeManifest,
} from './skill-folders.ts';
import { isSystemSkill } from './system-skills.ts';

const FETCH_CONCURRENCY = 6;

export interface SkillProvisioning {
  readonly provisioned: readonly ProvisionedSkill[];
  /** Every name that the server offers, also of skills that are switched off. */
  readonly offered: ReadonlySet<string>;
  /** Names of skills whose present content the server didn't give now. */
  readonly owed: readonly string[];
}

/**
 * Makes the folder hold exactly the skills that the server offers and the person has switched on. Without the server's
 * list it fails before anything changes; a skill of which something is wrong is left out, and its older copy goes. That
 * stays only while the server doesn't say what the skill holds now.
 */
export async function provisionSkills(
  source: SkillSource,
  skillsRoot: string,
  logger: Logger,
  isEnabled: IsSkillEnabled,
): Promise<SkillProvisioning> {
  const offered = new Map((await source.listOffered()).map(({ name, contentHash }) => [name, contentHash]));
  await makePrivateDirectoryAsync(skillsRoot);
  const onDisk = await readManifest(skillsRoot);

  // A name that is switched off or refused here is never fetched and never gets into the new
  // manifest, so a folder it has from before goes with the pruning.
  const wanted = [...offered.keys()].filter((name) => {
    if (!isEnabled(name)) return false;
    const refusal = nameRefusal(name, skillsRoot);
    if (refusal !== null) logger.warn(refusal);
    return refusal === null;
  });
  const manifest = new Map<string, ProvisionedFiles>();
  const owed: string[] = [];
  for (const [name, pending] of prefetchBundles(source, wanted)) {
    // A fetch that rejects throws here and ends the whole run, before anything is pruned.
    const bundle = await pending;
    const folder = join(skillsRoot, name);
    const files = onDisk.get(name);
    // With hash 1 on disk and 1 offered, the copy is current and stays, whichever of the two
    // answers came. With 2 offered, 'later' makes the skill owed and its old copy stays if the
    // files are complete, while null lets the copy go. An offered hash of null equals no stored
    // hash, so 'later' then means owed.
    if (bundle === null || bundle === 'later') {
      const isCurrent = await isUnchanged(files, offered.get(name), folder);
      const isOwed = bundle === 'later' && !isCurrent;
      if (isOwed) owed.push(name);
      // The old entry goes in with its old hash, so a later run still sees that the content
      // differs.
      if (files && (isCurrent || (isOwed && (await hasBundleFiles(folder, files))))) manifest.set(name, files);
      continue;
    }
    if (!(await isSound(bundle, name, logger))) continue;
    // Compares with the hash of the bundle in hand, not the listed one, since the bundle is what
    // would be written.
    const unchanged = await isUnchanged(files, bundle.content_hash, folder);
    if (!unchanged && !(await writeBundleSafely(bundle, folder, logger))) continue;
    const { content_hash: hash, description, references } = bundle;
    manifest.set(name, { hash, description, references: references.map(({ path }) => path), layout: LAYOUT });
  }
  // Has to wait until the loop is through: before that, skills not yet handled would be missing
  // from the manifest and lose their folders.
  await pruneStale(skillsRoot, manifest, logger);
  await writeManifest(skillsRoot, manifest);
  const provisioned = Array.from(manifest, ([name, { description }]) => ({ name, description }));
  return { provisioned, offered: new Set(offered.keys()), owed };
}

/**
 * Gives the text of the warning, or null for a usable name. The name becomes part of a path:
 * "../x" would lead to a folder beside the skills.
 */
function nameRefusal(name: string, skillsRoot: string): string | null {
  if (isSystemSkill(name)) {
    return `Skill "${name}" from the server has the name of a skill the app ships; skipping it`;
  }
  if (isInside(skillsRoot, join(skillsRoot, name))) return null;
  return `Skill name "${name}" escapes the skills directory; skipping it`;
}

/** Asks for several at a time, ahead of the writing. A failure shows where its bundle is waited for. */
export function prefetchBundles(
  source: Pick<SkillSource, 'fetchBundle'>,
  names: readonly string[],
): ReadonlyMap<string, Promise<FetchedBundle>> {
  const limited = limitRunning(FETCH_CONCURRENCY);
  return new Map(
    names.map((name) => {
      const bundle = limited(() => source.fetchBundle(name));
      // A later bundle may fail while the caller still waits for an earlier one, and Node would
      // treat that as an unhandled rejection. The map holds the original promise, so awaiting it
      // still throws.
      bundle.catch(() => {});
      return [name, bundle];
    }),
  );
}

async function isSound(bundle: SkillBundleView, name: string, logger: Logger): Promise<boolean> {
  if (bundle.name !== name) {
    logger.warn(`Skill bundle name mismatch: asked for "${name}" but the box returned "${bundle.name}"`);
    return false;
  }
  if (await skillBundleViewHashMatches(bundle)) return true;
  logger.warn(`Skill bundle "${name}" failed its content hash; not provisioning it`);
  return false;
}

async function isUnchanged(
  files: ProvisionedFiles | undefined,
  hash: string | null | undefined,
  folder: string,
): Promise<boolean> {
  // Without an entry, both sides of the first comparison can be undefined, but the layout then
  // fails to match. The disk is looked at only when hash and layout fit.
  return files?.hash === hash && files?.layout === LAYOUT && hasBundleFiles(folder, files);
}

/**
 * Turns a failed write into false, so that one skill's trouble doesn't stop the rest.
 */
async function writeBundleSafely(bundle: SkillBundleView, folder: string, logger: Logger): Promise<boolean> {
  try {
    return await writeBundle(bundle, folder, logger);
  } catch (error) {
    logger.warn(`Skill "${bundle.name}" could not be written; skipping it: ${messageOf(error)}`);
    return false;
  }
}

async function writeBundle(bundle: SkillBundleView, folder: string, logger: Logger): Promise<boolean> {
  const { name, skillMd, references } = bundle;
  const readable = normalizeSkillFrontMatter(skillMd, (dropped) => {
    const keys = dropped.join(', ');
    logger.warn(`Skill "${name}" front-matter was cut down to name and description; dropped: ${keys}`);
  });
  if (readable === null) {
    logger.warn(`Skill "${name}" has a front-matter the engine cannot read; skipping it`);
    return false;
  }
  if (readable !== skillMd) logger.info(`Skill "${name}" front-matter was rewritten into YAML the engine accepts`);
  // Checked for all references before the old folder is touched. "../b/SKILL.md" would land in
  // another skill, and resolve lets an absolute path replace the folder altogether.
  const escaping = references.find(({ path }) => !isInside(folder, resolve(folder, path)));
  if (escaping) {
    logger.warn(`Skill "${name}" reference "${escaping.path}" escapes its directory; skipping the whole skill`);
    return false;
  }

  // Clears the folder first, or files that the new bundle no longer has would stay.
  await rm(folder, { recursive: true, force: true });
  await makePrivateDirectoryAsync(folder);
  await writePrivateFileAsync(join(folder, SKILL_FILE), readable);
  for (const reference of references) {
    const file = resolve(folder, reference.path);
    await makePrivateDirectoryAsync(dirname(file));
    await writePrivateFileAsync(file, skillReferenceBytes(reference));
  }
  return true;
}
