import { randomUUID } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { makePrivateDirectory } from '../shell/data-folder/private-files.ts';

/** Makes a chat's own folder, in which the assistant keeps what it creates. */
export function newSandbox(chatsRoot: string): string {
  const sandbox = join(chatsRoot, randomUUID());
  makePrivateDirectory(sandbox);
  return sandbox;
}

export function removeSandbox(sandbox: string): Promise<void> {
  return rm(sandbox, { recursive: true, force: true });
}
