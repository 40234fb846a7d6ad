/*
 * Builds the one function that answers every library tool, by looking up the tool's name in a
 * table made once. The tools that attach or read files share one chatLibrary, so linking and the
 * recording of reads go the same way for all of them. Before a tool runs, the call passes two
 * gates: the name must be known, and a temporary chat is turned away, except for adding a picture.
 */
import {
  FILES_ATTACH,
  FILES_FIND,
  FILES_OUTLINE,
  FILES_READ,
  FILES_SEARCH,
  FILES_SUMMARY,
  FILES_TABLES,
  FILES_UPLOAD_LOCAL,
  PRESENTATION_ADD_PICTURE,
} from '../../../contract/tool-names.ts';
import type { BoxFiles } from '../../server/library/box-files.ts';
import type { BoxLibrary } from '../../server/library/box-library.ts';
import type { Clock } from '../../time/clock.ts';
import { attachFile } from './attach-file.ts';
import { type ChatLibraryDeps, createChatLibrary } from './chat-library.ts';
import { createDocumentMapTools } from './document-map-tools.ts';
import { type LibraryTool, UNKNOWN_TOOL } from './library-tool.ts';
import { searchLibrary } from './search-library.ts';

export const TEMPORARY =
  "This is a temporary chat: the person's library is not available here, and nothing from this chat reaches the server. Files cannot be attached here either: tell the person to open a regular chat for work with a file.";
const UPLOAD_TEMPORARY =
  "This is a temporary chat: nothing from it reaches the server, so a file from the folder cannot be uploaded here. Tell the person that calculations over the file's rows are not available in a temporary chat.";

interface LibraryToolsDeps extends ChatLibraryDeps {
  readonly files: Pick<BoxFiles, 'get' | 'list'>;
  readonly library: BoxLibrary;
  readonly isTemporary: (sessionID: string) => boolean;
  readonly uploadLocal?: LibraryTool | undefined;
  /** Where no presentation can be reached, there is none. */
  readonly addPicture?: LibraryTool | undefined;
  readonly clock?: Clock | undefined;
}

/** Answers whatever the agent asks of the person's files. */
export function createLibraryTools(deps: LibraryToolsDeps): LibraryTool {
  const { files, library, isTemporary, clock } = deps;
  const chatLibrary = createChatLibrary(deps);
  const map = createDocumentMapTools({ chatLibrary, image: library.image, clock });
  const findInDocument = map.read('find');
  // The optional tools may stand here as undefined, which the lookup treats like an unknown name.
  // For FILES_FIND the fileId decides: missing, null or '' searches the whole chat, anything else
  // goes to the search in one document, which refuses a malformed id.
  const tools = new Map<string, LibraryTool | undefined>([
    [FILES_SEARCH, searchLibrary(files)],
    [FILES_ATTACH, attachFile(chatLibrary, { convert: library.convert, clock })],
    [FILES_OUTLINE, map.read('outline')],
    [FILES_READ, map.read('read')],
    [FILES_FIND, (call) => ((call.args.fileId ?? '') === '' ? map.findInChat : findInDocument)(call)],
    [FILES_SUMMARY, map.read('summary')],
    [FILES_TABLES, map.read('tables')],
    [FILES_UPLOAD_LOCAL, deps.uploadLocal],
    [PRESENTATION_ADD_PICTURE, deps.addPicture],
  ]);

  return async (call) => {
    const answer = tools.get(call.tool);
    // Comes before the check for a temporary chat, so an unknown name gets the same answer in any
    // chat.
    if (!answer) return UNKNOWN_TOOL;
    // A picture goes from the person's folder to their slides: nothing of it reaches the server.
    if (call.tool !== PRESENTATION_ADD_PICTURE && isTemporary(call.sessionID)) {
      // An upload starts from the person's folder and not from the library, so it needs a text of
      // its own.
      return { error: call.tool === FILES_UPLOAD_LOCAL ? UPLOAD_TEMPORARY : TEMPORARY };
    }
    return answer(call);
  };
}
