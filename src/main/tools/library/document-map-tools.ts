/*
 * Turns a model's call into a question to the server about a document's map, and the server's
 * state back into words for the model. Arguments are checked by a schema per kind and flattened to
 * strings; the file's link to the chat is settled; the read is recorded; only then is the server
 * asked. A call comes in two steps: 'find' hands back a file that the person must first agree to,
 * and 'take' links it if need be and reads. Refusals travel as values with an error, so each stage
 * returns early on one.
 */
import { z } from 'zod';
import { countSchema } from '../../../contract/fields.ts';
import { FILE_FIND_QUERY_MAX_LENGTH, FILE_FIND_SNAPSHOT_PATTERN } from '../../../contract/files.ts';
import type { JsonObject } from '../../../contract/json-object.ts';
import type { LibraryFileRef } from '../../../contract/tool-names.ts';
import type { BoxLibrary, DocumentImage, ImageKind } from '../../server/library/box-library.ts';
import type { Clock } from '../../time/clock.ts';
import { askUntilSettled } from './ask-until-settled.ts';
import { BAD_FILE_ID, type ChatLibrary, isFileId, NOT_FOUND, UNREACHABLE } from './chat-library.ts';
import { type LibraryAnswer, type LibraryCall, type LibraryTool, UNKNOWN_TOOL } from './library-tool.ts';

const LINK_CHANGED =
  'This file is no longer attached to this chat. Call the tool again; the person may be asked first.';
/**
 * Also answers the server's 'invalid_args', so it covers more than the schemas below check:
 * `place` sets no length.
 */
const BAD_IMAGE_ARGS =
  'address, under and after must be text of at most 256 characters, budget a positive whole number, and offset a whole number from 0.';
/**
 * Spells out 256 by hand while the schema uses FILE_FIND_QUERY_MAX_LENGTH, so the two must change
 * together.
 */
const BAD_FIND_ARGS =
  'query must be non-empty text of at most 256 characters, exact true or false, offset a whole number from 0, snapshot the text from a previous answer, budget a positive whole number, and under, which needs fileId, a section address.';

interface DocumentMapToolsDeps {
  readonly chatLibrary: ChatLibrary;
  readonly image: BoxLibrary['image'];
  readonly clock?: Clock | undefined;
}

/** The tools that read documents in parts, by the map that the server makes of each. */
interface DocumentMapTools {
  /** Of one document, which is linked to the chat first. */
  read(kind: Exclude<ImageKind, 'find_in_chat'>): LibraryTool;
  /** Searches every document of the chat. */
  readonly findInChat: LibraryTool;
}

export function createDocumentMapTools({ chatLibrary, image, clock }: DocumentMapToolsDeps): DocumentMapTools {
  const readImage = async (
    { sessionID, signal }: LibraryCall,
    kind: ImageKind,
    target: string,
    params: ImageParams,
  ): Promise<LibraryAnswer> => {
    // Has to come before the request: if the note can't be made, no text of a document may enter
    // the chat.
    const refused = chatLibrary.markRead(sessionID);
    if (refused) return refused;
    const settled = await askUntilSettled({
      ask: (until) => image(kind, target, params, until),
      // Any other state, a failure too, ends the asking. A document that is still preparing when
      // the wait is over gets its text from answerOf.
      isPreparing: ({ state }) => state === 'preparing',
      signal,
      clock,
    });
    return answerOf(settled);
  };

  return {
    read: (kind) => async (call) => {
      const { sessionID, step, args, asked } = call;
      const { fileId } = args;
      if (!isFileId(fileId)) return BAD_FILE_ID;
      // Checked before the server is asked about the link, so senseless arguments cost no request
      // and never lead to a question to the person.
      const params = paramsOf(kind, args);
      if (!params) return { error: kind === 'find' ? BAD_FIND_ARGS : BAD_IMAGE_ARGS };
      const state = await chatLibrary.linkState(fileId, sessionID);
      // A link state is a plain string and a refusal an object, which is what tells them apart
      // here.
      if (typeof state === 'object') return state;

      // An empty output without a file means that there is nothing to ask the person; with a file,
      // they are asked about it.
      if (step === 'find') {
        if (state === 'linked') return { output: '' };
        const file = await chatLibrary.find(fileId);
        return 'error' in file ? file : { output: '', file };
      }
      // A call without a step ends here too, before anything is linked or read.
      if (step !== 'take') return UNKNOWN_TOOL;
      let linked: LibraryFileRef | null = null;
      if (state === 'not_linked') {
        // It has left the chat since the first step, so the person has not been asked.
        if (!asked) return { error: LINK_CHANGED };
        // Looked up before linking, because link gives back no name, and a file that can't be
        // found then leaves the chat as it was.
        const file = await chatLibrary.find(fileId);
        if ('error' in file) return file;
        const refused = await chatLibrary.link(fileId, sessionID);
        if (refused) return refused;
        linked = file;
      }
      const answer = await readImage(call, kind, fileId, params);
      // Only a file that this very call has linked is reported, and only beside an output. A
      // refusal goes back bare, though the link stays.
      return linked && 'output' in answer ? { ...answer, metadata: { libraryFile: linked } } : answer;
    },

    async findInChat(call) {
      const params = paramsOf('find_in_chat', call.args);
      if (!params) return { error: BAD_FIND_ARGS };
      // No new file comes into the chat by a search, so there is none to ask about.
      if (call.step === 'find') return { output: '' };
      return call.step === 'take' ? readImage(call, 'find_in_chat', call.sessionID, params) : UNKNOWN_TOOL;
    },
  };
}

type ImageParams = Readonly<Record<string, string>>;

const place = z.string().optional();
const budget = countSchema.min(1).optional();
const offset = countSchema.optional();
/**
 * Trimming serves the check alone: ' май ' passes and is sent with its spaces, while ' ' is
 * refused.
 */
const query = z
  .string()
  .max(FILE_FIND_QUERY_MAX_LENGTH)
  .refine((text) => text.trim() !== '');
const exact = z.boolean().optional();
const snapshot = z.string().regex(FILE_FIND_SNAPSHOT_PATTERN).optional();

/** What the model may say, in the order in which the server is told. */
const PARAMS: Readonly<Record<ImageKind, z.ZodType<JsonObject>>> = {
  outline: z.object({ under: place, after: place, budget }),
  read: z.object({ address: place, budget }),
  summary: z.object({ address: place }),
  tables: z.object({ budget, offset }),
  find: z.object({ query, exact, offset, under: place, budget, snapshot }),
  // A section is one of a single document.
  find_in_chat: z.object({ query, exact, offset, under: z.literal('').optional(), budget, snapshot }),
};

/** Null for arguments that say nothing. */
function paramsOf(kind: ImageKind, args: JsonObject): ImageParams | null {
  // Zod drops keys that the schema doesn't name, so fileId, or an offset given to 'outline', is
  // neither checked nor sent.
  const read = PARAMS[kind].safeParse(args);
  if (!read.success) return null;
  // Compares with undefined and '' rather than testing for truth, since 0 and false do say
  // something. For 'outline', { budget: 5, after: 's2', under: '' } becomes { after: 's2', budget:
  // '5' }; for 'tables', { offset: 0 } becomes { offset: '0' }.
  const given = Object.entries(read.data).filter(([, value]) => value !== undefined && value !== '');
  return Object.fromEntries(given.map(([name, value]) => [name, String(value)]));
}

export function answerOf(image: DocumentImage): LibraryAnswer {
  if (image.state === 'ready') return { output: image.text };
  if (image.state === 'bad_address') return { error: image.message };
  if (image.state !== 'failed') return ANSWERS[image.state];
  return { error: `Orvanta could not read this document (${image.reason}). Tell the person.` };
}

/**
 * The type demands a text for each state that answerOf doesn't handle itself, so a new state won't
 * compile until it has one here or a branch there.
 */
const ANSWERS: Readonly<Record<Exclude<DocumentImage['state'], 'ready' | 'failed' | 'bad_address'>, LibraryAnswer>> = {
  preparing: { output: 'This document is still being prepared. Wait a moment and call the tool again.' },
  building: {
    output:
      'The summary of this document is still being built. The document itself is ready: read it with files_outline and files_read, or call files_summary again later.',
  },
  none: {
    output:
      'There is no summary of this document. The document itself is fine: read it with files_outline and files_read.',
  },
  unsupported: {
    output:
      'The map and reading by address work only for .docx, .txt and .md documents so far; for this file use its text in the chat.',
  },
  invalid_args: { error: BAD_IMAGE_ARGS },
  not_found: NOT_FOUND,
  unavailable: {
    error:
      'The service that reads documents is not available right now, so this document cannot be read at the moment. Tell the person and try again later.',
  },
  unreachable: UNREACHABLE,
};
