import { randomUUID } from 'node:crypto';
import { constants } from 'node:fs';
import { cp, lstat, readlink, rm, symlink } from 'node:fs/promises';
import { basename, dirname, join, relative, resolve } from 'node:path';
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
  await cp(source, sandbox, {
    recursive: true,
    mode: constants.COPYFILE_FICLONE,
    async filter(from, to) {
      const entry = await lstat(from);
      if (entry.isSymbolicLink()) await symlink(await targetInCopy(from, to, source, sandbox), to);
      // Pipes, sockets and devices hold nothing that could be copied.
      return entry.isFile() || entry.isDirectory();
    },
  });
}

/** What the copied link has to say: what led into the source leads to the same place in the copy. */
async function targetInCopy(from: string, to: string, source: string, sandbox: string): Promise<string> {
  const target = await readlink(from);
  const leadsOnByItself = isAtOrWithin(sandbox, resolve(dirname(to), target));
  if (leadsOnByItself) return target;
  // The way there is followed, and not what stands at its end: that may be a link that leads out again.
  const place = resolve(dirname(from), target);
  const realPlace = join(await resolveDeepestAsync(dirname(place)), basename(place));
  const realSource = await resolveDeepestAsync(source);
  return isAtOrWithin(realSource, realPlace) ? join(sandbox, relative(realSource, realPlace)) : target;
}

const isAtOrWithin = (folder: string, path: string) => path === folder || liesWithin(folder, path);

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
