/*
 * Puts an image file of the chat's folder on a slide after a row of checks: the arguments against
 * the schema, then the folder, the path and the kind of place where the real file lies. `edit`
 * comes last and is the only step that touches the document, so an earlier refusal leaves it as it
 * was. Refusals and the result of `edit` both end as plain `error` or `output` text for the model.
 */
import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js';
import { z } from 'zod';
import type { PresentationOperation } from '../../../contract/presentation-driver.ts';
import type { PermissionArea, PermissionGuard } from '../../../shared/permission-labels.ts';
import type { LibraryTool } from './library-tool.ts';
import { findLocalFile } from './local-file.ts';

const MAX_TEXT = 4096;

/**
 * Lets an empty string through: an empty `path` is left to findLocalFile, which answers with
 * badPath, while undoLabel asks for a character itself.
 */
const text = z.string().max(MAX_TEXT);
const extent = z.number().positive().optional();
/**
 * Strict, so a misspelled option is refused and not silently dropped. The position may be zero or
 * negative; a width or height, if given, must be above zero.
 */
const picture = z.strictObject({
  documentId: z.string().min(1),
  slideId: z.int().min(1),
  path: text,
  left: z.number(),
  top: z.number(),
  width: extent,
  height: extent,
  alt: text.optional(),
  undoLabel: text.min(1),
});

const TEXTS = {
  noFolder:
    'This chat has no working folder, so there is no picture to take from it. Ask the person to open a folder for this chat and put the picture there.',
  badPath: "path must be the path of one image file inside the chat's working folder.",
  outside:
    "This path is outside the chat's working folder, so the picture was not used. Only files inside the folder can be; ask the person to put it there.",
  notFound: "There is no file at this path in the chat's working folder. List the folder to find the right name.",
  notAFile: 'This path is a folder, not a file. Give the path of one image file inside it.',
  empty: 'This file is empty; there is no picture in it.',
  tooLarge: 'This file is too large to put on a slide. Tell the person.',
  unreadable:
    'Orvanta could not read this file from the disk. Tell the person; it may be locked by another program or not downloaded.',
};
const NO_OWN_FOLDER =
  "This chat has no folder of the person's, so only files Orvanta made for this chat can be used. Ask the person to open a folder for this chat and put the picture there.";
const GUARDED =
  "This file lies among keys and passwords or in Orvanta's own data, so it was not used. Ask the person to copy the picture to an ordinary folder.";

/**
 * A list of what is allowed: an area that isn't named here is refused, also one that joins the
 * type later.
 */
const ORDINARY: ReadonlySet<PermissionArea> = new Set(['sandboxes', 'temp', 'elsewhere']);

export interface PresentationPictureDeps {
  /** The person's folder that the chat works with, or else the chat's own. */
  folder(sessionID: string, directory: string): Promise<{ readonly path: string; readonly isOwn: boolean } | null>;
  /** What a real path is to the person. */
  labelsOf(
    path: string,
    folder: string,
  ): { readonly resolvedArea: PermissionArea; readonly resolvedGuards: readonly PermissionGuard[] };
  edit(documentId: string, undoLabel: string, operation: PresentationOperation): Promise<CallToolResult>;
}

/** Puts a picture of the chat's folder on a slide that is open in PowerPoint. */
export function createPresentationPicture({ folder, labelsOf, edit }: PresentationPictureDeps): LibraryTool {
  return async ({ sessionID, directory, args }) => {
    const read = picture.safeParse(args);
    if (!read.success) return { error: `${problemOf(read.error)}. Nothing was changed.` };
    // What remains in `placed` is the slide, the position, the size and the alt text, which go
    // into the operation unchanged.
    const { documentId, undoLabel, path, ...placed } = read.data;
    const place = directory === undefined ? null : await folder(sessionID, directory);
    if (place === null) return { error: TEXTS.noFolder };
    // In the chat's own folder the later `outside` replaces the one from TEXTS, since the person
    // has no folder there to put a picture in; otherwise the spread of false adds nothing.
    const found = await findLocalFile(place.path, path, { ...TEXTS, ...(place.isOwn && { outside: NO_OWN_FOLDER }) });
    if (!found.ok) return { error: found.reason };
    const { localPath } = found.value.file;
    // Lying inside the folder isn't enough, because the folder itself may be in a guarded place.
    // The real path is what gets judged.
    const { resolvedArea, resolvedGuards } = labelsOf(localPath, place.path);
    if (!ORDINARY.has(resolvedArea) || resolvedGuards.includes('secret-store')) return { error: GUARDED };
    // The path with links followed, the same one that passed the checks above, not the one that
    // the model gave.
    const { content, isError } = await edit(documentId, undoLabel, { op: 'add_picture', ...placed, path: localPath });
    // Only the first block of the answer is read; if there is none or it isn't text, the receipt
    // is empty.
    const receipt = content[0]?.type === 'text' ? content[0].text : '';
    return isError ? { error: receipt } : { output: receipt };
  };
}

/**
 * Tells the first problem only: the field, then zod's message. A problem of the whole object, such
 * as an unknown key, has an empty path, and the filter keeps it from leaving a blank in front.
 */
function problemOf({ issues: [first] }: z.ZodError): string {
  return [first?.path.join('.'), first?.message].filter(Boolean).join(' ');
}
