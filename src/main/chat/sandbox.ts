import { randomUUID } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { resolveDeepest } from '../engine/paths/resolve-deepest.ts';
import { makePrivateDirectory } from '../shell/data-folder/private-files.ts';

/** Makes a chat's own folder, in which the assistant keeps what it creates. */
export function newSandbox(chatsRoot: string): string {
  const sandbox = join(chatsRoot, randomUUID());
  makePrivateDirectory(sandbox);
  return sandbox;
}

/** Removes a chat's own folder with all that is in it, and no other, whatever links the path leads over. */
export async function removeSandbox(chatsRoot: string, directory: string): Promise<void> {
  const folder = resolveDeepest(directory);
  if (dirname(folder) === resolveDeepest(chatsRoot)) await rm(folder, { recursive: true, force: true });
}
