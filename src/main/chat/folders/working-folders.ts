import { isAbsolute } from 'node:path';
import { plantedWorkingDirectory } from '../../../contract/chat-metadata.ts';
import { isJsonObject, type JsonObject } from '../../../contract/json-object.ts';
import type { ChatResult } from '../../../shared/chat-result.ts';
import type { SessionRef, WorkingDirectory, WorkingDirectoryChange } from '../../../shared/engine-session.ts';
import { refusal, success } from '../../../shared/result.ts';
import { isSandbox, resolveDeepestAsync } from '../../data-folder/real-place.ts';
import type { GrantedFolders } from '../../engine/permissions/granted-folders.ts';
import { type EngineRequests, sessionPath } from '../engine-requests.ts';
import type { KnownChats } from '../sessions/known-chats.ts';
import { holdsEngineWorkings } from './sandbox.ts';

const NOT_ABSOLUTE = 'Укажите папку полным путём — например, начиная с вашего домашнего каталога.';
const ENGINE_WORKINGS =
  'В этой папке лежат служебные файлы Orvanta. Выберите папку с вашими документами — например, вложенную.';
const LEGACY_CHAT =
  'Этот чат создан до обновления и живёт в выбранной тогда папке — сменить её нельзя. Начните новый чат: он спросит папку только когда она понадобится.';

interface WorkingFoldersDeps {
  readonly requests: EngineRequests;
  readonly knownChats: Pick<KnownChats, 'metadataWith'>;
  readonly chatsRoot: string;
  readonly engineRoot: string;
  readonly grantedFolders: GrantedFolders;
  /** After it, the chat's marks are known. */
  knowChat(sessionID: string): Promise<ChatResult<unknown>>;
}

/** Where a chat's files lie. */
export interface ChatFolder {
  readonly path: string;
  /** The person has given it none, so it is the one that the assistant keeps for the chat. */
  readonly isOwn: boolean;
}

/** The person's folders that chats work with. */
export interface WorkingFolders {
  /** The folder's real path; chats may be followed there from now on. */
  grantFolder(folder: string | null): Promise<string | null>;
  /** Why a chat can't have the folder, if it can't. */
  problemOf(folder: string | null): Promise<string | null>;
  setWorkingDirectory(change: WorkingDirectoryChange): Promise<ChatResult<WorkingDirectory>>;
  /** Null for a chat without one, and while the engine can't tell. */
  folderOf(chat: SessionRef): Promise<ChatFolder | null>;
}

export function createWorkingFolders(deps: WorkingFoldersDeps): WorkingFolders {
  const { requests, knownChats, chatsRoot, engineRoot, grantedFolders, knowChat } = deps;

  const grantFolder: WorkingFolders['grantFolder'] = async (folder) => {
    const real = folder && (await resolveDeepestAsync(folder));
    grantedFolders.add(real);
    return real;
  };

  const problemOf: WorkingFolders['problemOf'] = async (folder) => {
    if (folder === null) return null;
    if (!isAbsolute(folder)) return NOT_ABSOLUTE;
    return (await holdsEngineWorkings(engineRoot, folder)) ? ENGINE_WORKINGS : null;
  };

  return {
    grantFolder,
    problemOf,
    async setWorkingDirectory({ sessionID, directory, workingDirectory }) {
      if (!(await isSandbox(chatsRoot, directory))) return refusal(LEGACY_CHAT);
      const problem = await problemOf(workingDirectory);
      if (problem !== null) return refusal(problem);
      // The chat's marks are written anew with the folder: unknown ones would be lost.
      const known = await knowChat(sessionID);
      if (!known.ok) return known;
      const changed = await requests.ask('to change the working folder', {
        method: 'PATCH',
        path: sessionPath(sessionID),
        query: { directory },
        body: { metadata: knownChats.metadataWith(workingDirectory, sessionID) },
      });
      if (!changed.ok) return changed;
      return success({ workingDirectory, resolvedWorkingDirectory: await grantFolder(workingDirectory) });
    },
    async folderOf({ sessionID, directory }) {
      const read = await requests.ask('to tell of a chat', {
        method: 'GET',
        path: sessionPath(sessionID),
        query: { directory },
      });
      if (!read.ok || !isJsonObject(read.value)) return null;
      const { directory: place } = read.value;
      const isOwn = typeof place === 'string' && (await isSandbox(chatsRoot, place));
      const path = workingDirectoryOf(read.value, isOwn);
      if (path !== null) return { path, isOwn: false };
      return isOwn ? { path: place, isOwn } : null;
    },
  };
}

/** The person's folder, by the engine's record of the chat. */
export function workingDirectoryOf({ metadata, directory }: JsonObject, isInSandbox: boolean): string | null {
  const planted = plantedWorkingDirectory(metadata);
  if (planted.planted) return planted.value;
  // Chats from before they had folders of their own work directly in the person's.
  return typeof directory === 'string' && !isInSandbox ? directory : null;
}
