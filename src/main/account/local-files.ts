/*
 * Builds the tools that take files from a chat's folder to somewhere else: to the server, or onto
 * a slide of an open presentation. Both find the folder through folderOf at the time of the call,
 * but they treat a chat's own folder differently. The picture tool passes its edit on to the
 * document registry of the hub.
 */
import type { SessionRef } from '../../shared/engine-session.ts';
import type { ChatFolder } from '../chat/folders/working-folders.ts';
import { type Places, realPlaces } from '../engine/paths/app-places.ts';
import { labelsOf } from '../engine/paths/path-labels.ts';
import type { DocumentHub } from '../office/document-hub.ts';
import { applyEdit } from '../office/powerpoint/presentation-tools.ts';
import type { LibraryTool } from '../tools/library/library-tool.ts';
import { createLocalUpload, type LocalUploadDeps } from '../tools/library/local-upload.ts';
import { createPresentationPicture } from '../tools/library/presentation-picture.ts';

/**
 * workingFolder is left out because it is derived from folderOf below; a caller supplies only the
 * latter.
 */
export interface LocalFilesDeps extends Omit<LocalUploadDeps, 'workingFolder'> {
  /** Where a chat's files lie. */
  folderOf(chat: SessionRef): Promise<ChatFolder | null>;
  /** By which is judged what a file is. */
  readonly places: Places;
  readonly hub?: DocumentHub | undefined;
}

interface LocalFileTools {
  readonly uploadLocal: LibraryTool;
  readonly addPicture?: LibraryTool;
}

/** What the agent can do with the files of a chat's folder beyond the engine's own tools. */
export function createLocalFileTools({ folderOf, places, hub, ...box }: LocalFilesDeps): LocalFileTools {
  const { platform } = process;
  const uploadLocal = createLocalUpload({
    ...box,
    // Null for a folder that is the chat's own: only a folder of the person's counts as a working
    // folder for uploads.
    async workingFolder(sessionID, directory) {
      const folder = await folderOf({ sessionID, directory });
      return folder && !folder.isOwn ? folder.path : null;
    },
  });
  // Without a hub there is no registry to send an edit to, so the tool is absent rather than
  // failing when called.
  if (!hub) return { uploadLocal };
  const { registry } = hub;
  return {
    uploadLocal,
    addPicture: createPresentationPicture({
      // Hands over the own folder too, with its isOwn mark, so pictures that the agent has made
      // can be used.
      folder: (sessionID, directory) => folderOf({ sessionID, directory }),
      // The path is declared as already real, so the places are made real as well; otherwise a
      // link on the way to one of them could keep the two from matching.
      labelsOf: (path, folder) => labelsOf({ kind: 'real', path }, realPlaces(places, platform), folder, platform),
      edit: (documentId, undoLabel, operation) =>
        applyEdit({ registry }, { documentId, undoLabel, operations: [operation] }),
    }),
  };
}
