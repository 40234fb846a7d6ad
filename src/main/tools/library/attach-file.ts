/*
 * Attaches a library file to a chat in two steps that share the same checks of the file. `find`
 * only reports whether the file is attached already, while `take` links it, marks it as read for
 * the chat and returns its contents.
 */
import { BAD_FILE_ID, type ChatLibrary, isFileId, NOT_FOUND } from './chat-library.ts';
import { type LibraryTool, UNKNOWN_TOOL } from './library-tool.ts';
import { type ContentsDeps, readContents } from './read-contents.ts';

/** Takes a file of the library into the chat, and tells what is in it. */
export function attachFile(chatLibrary: ChatLibrary, contents: ContentsDeps): LibraryTool {
  return async ({ sessionID, step, args: { fileId }, signal }) => {
    if (!isFileId(fileId)) return BAD_FILE_ID;
    const file = await chatLibrary.find(fileId);
    if ('error' in file) return file;
    const named = `«${file.name}» (${fileId})`;

    if (step === 'find') {
      const state = await chatLibrary.linkState(fileId, sessionID);
      // Empty output along with the file means that it exists but still has to be taken.
      if (state === 'not_linked') return { output: '', file };
      // Whatever is neither of the two states is already an answer for the caller and is passed on
      // unchanged.
      if (state !== 'linked') return state;
      return {
        output: `The file ${named} is already attached to this chat. Read it with files_outline, files_read and files_find by this fileId; for a table use run_python.`,
      };
    }
    if (step !== 'take') return UNKNOWN_TOOL;

    // `markRead` runs only when `link` had no objection. From here on the link stays even if
    // reading fails, which is why the later texts say that the file is linked.
    const refused = (await chatLibrary.link(fileId, sessionID)) ?? chatLibrary.markRead(sessionID);
    if (refused) return refused;
    const read = await readContents(contents, file, signal);
    const metadata = { libraryFile: file };
    if (read.ok) {
      const output = `The file ${named} from the person's library is now attached to this chat. ${read.value}`;
      return { output, metadata };
    }
    const { reason } = read;
    // Given as output, not as an error, because the file will become readable without being
    // attached again.
    if (reason === 'preparing') {
      const output = `The file ${named} is linked to this chat, but the server is still preparing it. Read it in a minute with files_outline or files_read and this fileId; do not tell the person it failed.`;
      return { output, metadata };
    }
    if (reason === 'not_found') return NOT_FOUND;
    return { error: unreadFile(file.name, reason) };
  };
}

/**
 * `cut` means that only part could be read; any other reason appears in the text as it is.
 */
export function unreadFile(name: string, reason: string): string {
  const why = reason === 'cut' ? 'could not read it whole, so none of it is shown' : `could not read it (${reason})`;
  return `The file «${name}» is linked to this chat, but Orvanta ${why}. Tell the person.`;
}
