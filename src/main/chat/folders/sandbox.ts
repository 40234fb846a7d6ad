import { randomUUID } from 'node:crypto';
import { constants } from 'node:fs';
import { cp, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { makePrivateDirectory } from '../../data-folder/private-files.ts';
import { isSandbox, liesWithin, placeOf, resolveDeepestAsync } from '../../data-folder/real-place.ts';
import { carriesEngineRules, ownRuleFiles } from '../../engine/supervisor/engine-rule-files.ts';

// A chat's own folder, in which the assistant keeps what it creates. Links are followed wherever folders are compared.

export function newSandbox(chatsRoot: string): string {
  const sandbox = join(chatsRoot, randomUUID());
  makePrivateDirectory(sandbox);
  return sandbox;
}

/** Fills a copied chat's folder with what its source has made; a person's own folder is never copied. */
export async function copySandbox(chatsRoot: string, source: string, sandbox: string): Promise<void> {
  if (!(await isSandbox(chatsRoot, source))) return;
  await cp(source, sandbox, { recursive: true, verbatimSymlinks: true, mode: constants.COPYFILE_FICLONE });
}

/** Whether a chat that worked there would reach the engine's own files. */
export async function holdsEngineWorkings(engineRoot: string, directory: string): Promise<boolean> {
  const [root, folder] = [await placeOf(engineRoot), await placeOf(directory)];
  return root === folder || liesWithin(root, folder) || liesWithin(folder, root);
}

/** Removes the folder with all that is in it, and none that isn't a whole chat's. */
export async function removeSandbox(chatsRoot: string, directory: string): Promise<void> {
  const folder = await resolveDeepestAsync(directory);
  if ((await placeOf(dirname(folder))) === (await placeOf(chatsRoot)))
    await rm(folder, { recursive: true, force: true });
}

/** Whether the folder would change how the agent works, so that the engine must not even be told of it. */
export async function carriesAssistantRules(chatsRoot: string, directory: string): Promise<boolean> {
  return carriesEngineRules(directory, await isSandbox(chatsRoot, directory));
}

/** Takes that away from a chat's own folder, so that the engine can be told of it. */
export async function removeAssistantRules(chatsRoot: string, directory: string): Promise<void> {
  if (!(await isSandbox(chatsRoot, directory))) return;
  const rules = await ownRuleFiles(directory);
  await Promise.all(rules.map((path) => rm(path, { recursive: true, force: true })));
}
