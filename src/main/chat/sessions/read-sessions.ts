/*
 * Turns the engine's raw records into the sessions that the window lists. Records are read side by
 * side, sharing resolved paths through one map per call, and are then sorted by time. Fields of
 * the wrong type become null, but a record without a text id is dropped.
 */
import { plantedWorkingDirectory } from '../../../contract/chat-metadata.ts';
import { asJsonObject, type JsonObject } from '../../../contract/json-object.ts';
import type { LocalSession } from '../../../shared/chat-session.ts';
import { comparable, liesWithin, resolveDeepestAsync } from '../../data-folder/real-place.ts';

/** The engine's records as the window lists them, newest first. */
export async function readSessions(rows: readonly JsonObject[], chatsRoot: string): Promise<readonly LocalSession[]> {
  const paths = new Map<string, Promise<string>>();
  // The promise itself is kept, before it settles, so records read at the same time wait for one
  // lookup of a folder they share.
  const realPath = (path: string) => {
    const known = paths.get(path) ?? resolveDeepestAsync(path);
    paths.set(path, known);
    return known;
  };
  const root = comparable(await realPath(chatsRoot));
  const isInSandbox = async (directory: string) => liesWithin(root, comparable(await realPath(directory)));

  const read = async ({ id, title, time, directory, projectID, parentID, metadata }: JsonObject) => {
    if (typeof id !== 'string') return [];
    const folder = textOrNull(directory);
    const legacy = folder !== null && !(await isInSandbox(folder));
    // Whatever was planted wins, also over the folder of a legacy chat; the fallback is for
    // records without a planted value.
    const planted = plantedWorkingDirectory(metadata);
    // Chats from before they had folders of their own work directly in the person's.
    const workingDirectory = planted.planted ? planted.value : legacy ? folder : null;
    const { updated } = asJsonObject(time);
    const session: LocalSession = {
      id,
      title: textOrNull(title),
      updatedAt: typeof updated === 'number' ? updated : null,
      directory: folder,
      workingDirectory,
      resolvedWorkingDirectory: workingDirectory && (await realPath(workingDirectory)),
      projectID: textOrNull(projectID),
      parentID: textOrNull(parentID),
      legacy,
    };
    return [session];
  };
  const sessions = (await Promise.all(rows.map(read))).flat();
  // A chat without a time counts as 0, which puts it after those with one.
  return sessions.sort((one, other) => (other.updatedAt ?? 0) - (one.updatedAt ?? 0));
}

const textOrNull = (value: unknown) => (typeof value === 'string' ? value : null);
