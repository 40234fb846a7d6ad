import { FILE_ID_PATTERN } from '../../../contract/file-id.ts';
import type { LibraryFileRef } from '../../../contract/tool-names.ts';
import type { BoxFiles } from '../../server/library/box-files.ts';
import type { BoxLibrary } from '../../server/library/box-library.ts';
import type { LibraryRefusal } from './library-tool.ts';

export const UNREACHABLE: LibraryRefusal = {
  error: "Orvanta could not reach the server to look in the person's library. Try again in a moment.",
};
export const NOT_FOUND: LibraryRefusal = {
  error:
    "There is no such file in the person's library: the file has been deleted (files are removed from the server when their storage term ends, or by the person). Tell the person the file is deleted and ask them to attach it again if it is still needed; if the fileId may be wrong, call files_search.",
};
export const BAD_FILE_ID: LibraryRefusal = {
  error: 'fileId must be a fileId from a files_search answer (fil_ followed by 32 hex digits).',
};
export const READ_NOT_RECORDED: LibraryRefusal = {
  error:
    'Orvanta could not record that this chat read a file from the library, so the file was not read. Try again in a moment.',
};

export interface ChatLibraryDeps {
  readonly files: Pick<BoxFiles, 'get'>;
  readonly library: Pick<BoxLibrary, 'link' | 'linkState'>;
  /** Notes that a chat has read what others wrote. False when that isn't on the disk: then it must not read it. */
  markRead(sessionID: string): boolean;
  /** The chat has got another file. */
  onLinked(sessionID: string): void;
}

/** How a chat gets at the files of the library. */
export interface ChatLibrary {
  find(fileId: string): Promise<LibraryFileRef | LibraryRefusal>;
  linkState(fileId: string, sessionID: string): Promise<'linked' | 'not_linked' | LibraryRefusal>;
  /** Null when it is done. */
  link(fileId: string, sessionID: string): Promise<LibraryRefusal | null>;
  /** Before any of a file's text is handed out; null when it is done. */
  markRead(sessionID: string): LibraryRefusal | null;
}

export function createChatLibrary({ files, library, markRead, onLinked }: ChatLibraryDeps): ChatLibrary {
  return {
    async find(fileId) {
      const found = await files.get(fileId);
      return found.ok ? { fileId, name: found.value.name } : REFUSALS[found.reason];
    },
    async linkState(fileId, sessionID) {
      const state = await library.linkState(fileId, sessionID);
      return state === 'linked' || state === 'not_linked' ? state : REFUSALS[state];
    },
    async link(fileId, sessionID) {
      const linked = await library.link(fileId, sessionID);
      if (linked !== 'linked') return REFUSALS[linked];
      onLinked(sessionID);
      return null;
    },
    markRead: (sessionID) => (markRead(sessionID) ? null : READ_NOT_RECORDED),
  };
}

const REFUSALS = { not_found: NOT_FOUND, unreachable: UNREACHABLE } as const;

export function isFileId(value: unknown): value is string {
  return typeof value === 'string' && FILE_ID_PATTERN.test(value);
}
