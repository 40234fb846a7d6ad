import { isAbsolute } from 'node:path';
import type { ChatResult } from '../../../shared/chat-result.ts';
import type { WorkingDirectory, WorkingDirectoryChange } from '../../../shared/engine-session.ts';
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

/** The person's folders that chats work with. */
export interface WorkingFolders {
  /** The folder's real path; chats may be followed there from now on. */
  grantFolder(folder: string | null): Promise<string | null>;
  /** Why a chat can't have the folder, if it can't. */
  problemOf(folder: string | null): Promise<string | null>;
  setWorkingDirectory(change: WorkingDirectoryChange): Promise<ChatResult<WorkingDirectory>>;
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
  };
}
