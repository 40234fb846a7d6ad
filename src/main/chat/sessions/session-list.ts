/*
 * Lists the engine's chats for the window and finds the families that chats form by their parents.
 * A listing first lets the known chats learn from the rows, then leaves out temporary and deleted
 * ones, reads the rest into sessions and hands on their resolved working folders to be granted.
 * Because a listing also teaches the known chats, getting to know a single chat comes down to
 * running one when its marks are missing. The search for descendants stands by itself and works on
 * rows alone.
 */
import { plantedPreset } from '../../../contract/chat-metadata.ts';
import { asJsonObject, type JsonObject } from '../../../contract/json-object.ts';
import type { ChatResult } from '../../../shared/chat-result.ts';
import { coalesced } from '../../../shared/coalesced.ts';
import type { LocalSession } from '../../../shared/engine-session.ts';
import { success } from '../../../shared/result.ts';
import type { BrowserReads } from '../../browser/browser-reads.ts';
import { comparable, liesWithin, resolveDeepestAsync } from '../../data-folder/real-place.ts';
import type { GrantedFolders } from '../../engine/permissions/granted-folders.ts';
import { type EngineRequests, listEngineSessions } from '../engine-requests.ts';
import { workingDirectoryOf } from '../folders/working-folders.ts';
import { strandedForks } from './forks.ts';
import type { KnownChats } from './known-chats.ts';

export interface SessionListDeps {
  readonly requests: EngineRequests;
  readonly knownChats: Pick<KnownChats, 'learn' | 'knows' | 'coversTemporary'>;
  readonly chatsRoot: string;
  readonly grantedFolders: GrantedFolders;
  readonly engineDeletions: { list(): readonly string[] };
  readonly deletedElsewhere: { list(): readonly string[] };
  readonly browserReads: Pick<BrowserReads, 'inherit'>;
}

export interface SessionList {
  /** Of the person's chats and what the agent began within them; what is temporary or deleted isn't shown. */
  listSessions(): Promise<ChatResult<readonly LocalSession[]>>;
  /** After it, the chat's marks are known. */
  knowChat(sessionID: string): Promise<ChatResult<unknown>>;
}

export function createSessionList(deps: SessionListDeps): SessionList {
  const { requests, knownChats, chatsRoot, grantedFolders, engineDeletions, deletedElsewhere } = deps;

  const listSessions = coalesced(async (): Promise<ChatResult<readonly LocalSession[]>> => {
    const listed = await listEngineSessions(requests);
    if (!listed.ok) return listed;
    // Has to see the whole list, deleted rows included, before the filter below goes through it
    // row by row. Otherwise a chat begun within a temporary one would be shown when it stands
    // before its parent.
    knownChats.learn(listed.value);
    // Both the handing on of browser reads and the filter skip what is in here, so a deleted chat
    // stays away even while the engine still lists it.
    const deleted = new Set<unknown>([...engineDeletions.list(), ...deletedElsewhere.list()]);
    // Whoever sees a copy can work in it, also before it is brought to its end.
    for (const { id, sourceID } of strandedForks(listed.value)) {
      if (!deleted.has(id)) deps.browserReads.inherit(sourceID, id, false);
    }
    const shown = listed.value.filter((row) => !knownChats.coversTemporary(row) && !deleted.has(row.id));
    const sessions = await readSessions(shown, chatsRoot);
    // Chats that were filtered out add no folder, and what is handed on is the resolved path, not
    // the one written in the record.
    for (const { resolvedWorkingDirectory } of sessions) grantedFolders.add(resolvedWorkingDirectory);
    return success(sessions);
  });

  return {
    listSessions,
    // A failed listing is handed on as the answer, so the caller can tell that the marks couldn't
    // be read.
    knowChat: async (sessionID) => (knownChats.knows(sessionID) ? success(null) : listSessions()),
  };
}

/** The engine's records as the window lists them, newest first. */
async function readSessions(rows: readonly JsonObject[], chatsRoot: string): Promise<readonly LocalSession[]> {
  const paths = new Map<string, Promise<string>>();
  const realPath = (path: string) => {
    // Promises are stored unsettled: the rows are read at once, and a second one with the same
    // folder finds the first one's lookup instead of starting its own.
    const known = paths.get(path) ?? resolveDeepestAsync(path);
    paths.set(path, known);
    return known;
  };
  const root = comparable(await realPath(chatsRoot));
  const isInSandbox = async (directory: string) => liesWithin(root, comparable(await realPath(directory)));

  const read = async (row: JsonObject) => {
    const { id, title, time, directory, projectID, parentID, metadata } = row;
    if (typeof id !== 'string') return [];
    const folder = textOrNull(directory);
    const legacy = folder !== null && !(await isInSandbox(folder));
    const workingDirectory = workingDirectoryOf(row, !legacy);
    // Say the chats lie in /data/chats: a chat there whose working folder is / keeps it as
    // workingDirectory but gets null as the resolved one, because / holds the root. So / isn't
    // passed on to be granted.
    const realFolder = workingDirectory && (await realPath(workingDirectory));
    // The root of the disk could be chosen once: the agent asks before it touches anything there.
    const isRefusedNow = !legacy && realFolder !== null && liesWithin(comparable(realFolder), root);
    const { updated } = asJsonObject(time);
    const preset = plantedPreset(metadata);
    const session: LocalSession = {
      id,
      title: textOrNull(title),
      updatedAt: typeof updated === 'number' ? updated : null,
      directory: folder,
      workingDirectory,
      resolvedWorkingDirectory: isRefusedNow ? null : realFolder,
      projectID: textOrNull(projectID),
      parentID: textOrNull(parentID),
      legacy,
      ...(preset && { preset }),
    };
    return [session];
  };
  // A record without a usable id gives an empty list, which flat removes.
  const sessions = (await Promise.all(rows.map(read))).flat();
  return sessions.sort((one, other) => (other.updatedAt ?? 0) - (one.updatedAt ?? 0));
}

const textOrNull = (value: unknown) => (typeof value === 'string' ? value : null);

/** What the agent began within a chat, and within that, whatever order the engine lists it in. */
export function descendantsOf(
  rows: readonly { readonly id?: unknown; readonly parentID?: unknown }[],
  rootID: string,
): readonly string[] {
  const family = new Set([rootID]);
  let known: number;
  // One pass isn't enough when a child stands before its parent. With root a and the rows c (of
  // b), b (of a), the first pass adds b, the second adds c, and the third adds nothing and ends
  // the loop. Parents that form a circle can't keep it going, since the set takes each id once.
  do {
    known = family.size;
    for (const { id, parentID } of rows) {
      if (typeof id === 'string' && typeof parentID === 'string' && family.has(parentID)) family.add(id);
    }
  } while (family.size > known);
  // The root was there to start the search. What remains is in the order of finding, so a parent
  // comes before what was begun within it.
  family.delete(rootID);
  return [...family];
}
