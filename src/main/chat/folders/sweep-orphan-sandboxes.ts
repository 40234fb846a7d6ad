import { readdir, rmdir } from 'node:fs/promises';
import { join } from 'node:path';
import { messageOf } from '../../../shared/message-of.ts';
import { placeOf } from '../../data-folder/real-place.ts';
import type { Logger } from '../../log/logger.ts';
import { type EngineRequests, listEngineSessions } from '../engine-requests.ts';
import type { KnownChats } from '../sessions/known-chats.ts';
import { removeSandbox } from './sandbox.ts';

interface OrphanSweepDeps {
  readonly requests: EngineRequests;
  readonly knownChats: Pick<KnownChats, 'foldersInMaking'>;
  readonly chatsRoot: string;
  readonly logger: Logger;
}

/** Removes the chats' folders that no session of the engine names. Never fails. */
export async function sweepOrphanSandboxes(deps: OrphanSweepDeps): Promise<void> {
  const { requests, chatsRoot, logger } = deps;
  // Looked at before the engine is asked: a chat that is made meanwhile is in no answer.
  const candidates = await unclaimedFolders(deps);
  const listed = await listEngineSessions(requests);
  if (!listed.ok) {
    const { reason } = listed;
    return logger.warn('chat: orphan sandboxes left alone, the engine did not list sessions', { reason });
  }
  const held = await places(
    listed.value.flatMap(({ directory }) => (typeof directory === 'string' ? [directory] : [])),
  );
  // An engine without any chat may have lost them all: only empty folders go, for the rest is all that people still have.
  const remove = listed.value.length > 0 ? (folder: string) => removeSandbox(chatsRoot, folder) : rmdir;
  for (const [place, directory] of candidates) {
    if (held.has(place)) continue;
    try {
      await remove(directory);
      logger.info('chat: removed an orphan sandbox', { directory });
    } catch (error) {
      logger.warn('chat: an orphan sandbox could not be removed', { directory, error: messageOf(error) });
    }
  }
}

async function unclaimedFolders({ chatsRoot, knownChats }: OrphanSweepDeps): Promise<Places> {
  const entries = await readdir(chatsRoot, { withFileTypes: true }).catch(() => []);
  const folders = entries.filter((entry) => entry.isDirectory()).map(({ name }) => join(chatsRoot, name));
  // Asked only now: a folder that was made while they were read may be among them.
  const [found, claimed] = await Promise.all([places(folders), places(knownChats.foldersInMaking())]);
  return new Map([...found].filter(([place]) => !claimed.has(place)));
}

/** Folders by what tells one from another, whatever links lead there. */
type Places = ReadonlyMap<string, string>;

async function places(directories: readonly string[]): Promise<Places> {
  return new Map(
    await Promise.all(directories.map(async (directory) => [await placeOf(directory), directory] as const)),
  );
}
