/*
 * Carries out the tools that work with the library's files, each as one or two requests to the
 * same route. `libraryOf` finds the chat once and returns a function bound to it, so both steps of
 * a tool run in the same chat and stop with the same signal. A question that is refused throws,
 * which keeps the second request from being sent. The only state shared between calls is the map
 * of open questions.
 */
import { asJsonObject, type JsonObject } from '../../contract/json-object.ts';
import {
  FILES_ATTACH,
  FILES_SEARCH,
  FILES_UPLOAD_LOCAL,
  LIBRARY_FILE_PERMISSION,
  LOCAL_FILE_UPLOAD_PERMISSION,
  PRESENTATION_ADD_PICTURE,
  SENDING_METADATA,
} from '../../contract/tool-names.ts';
import { chatOf } from '../engine-conversations.ts';
import type { ToolContext, ToolResult } from '../engine-interface.ts';
import { callRoute, outputAndMetadata, type RouteAnswer, type ToolHost } from './ask-application.ts';
import { showProgress } from './show-progress.ts';

// Whoever needs the person's word first finds the file, asks with its name, and only then takes it.

const FILE_NOT_FOUND = 'Orvanta could not find this file';

/**
 * Becomes the message of the error that `askAboutUpload` throws, so it is worded for the model.
 */
export const uploadDeclined = (name: string) =>
  `The person declined to upload «${name}» to the server. The file did not leave their computer. Do not retry it or look for another way to send it; continue without it and tell the person what is missing.`;

export interface LibraryCall {
  readonly host: ToolHost;
  readonly url: string;
  readonly args: JsonObject;
  readonly context: ToolContext;
}

type Ask = (tool: string, fields: JsonObject) => Promise<RouteAnswer>;

/** Calls to the library in the name of the chat. */
async function libraryOf({ host, url, context }: LibraryCall): Promise<Ask> {
  const { abort } = context;
  const sessionID = await chatOf(host.client, context.sessionID, abort);
  // `fields` is spread last, so it must not carry a `sessionID` or `tool` of its own.
  return (tool, fields) => callRoute(host, { url, tool, body: { sessionID, tool, ...fields }, abort });
}

export async function searchLibrary(call: LibraryCall): Promise<ToolResult> {
  const askLibrary = await libraryOf(call);
  return (await askLibrary(FILES_SEARCH, { args: call.args })).output;
}

export async function attachFromLibrary(call: LibraryCall): Promise<ToolResult> {
  const askLibrary = await libraryOf(call);
  const found = await askLibrary(FILES_ATTACH, { step: 'find', args: call.args });
  // Without a file, the library's own words go back to the model and nobody is asked. If the
  // output is empty too, `askAboutFile` fails with the not-found error.
  if (!found.file && found.output) return found.output;
  const fileId = await askAboutFile(found.file, call.context);
  // Only the id that the person was asked about is sent, not the original arguments, so what is
  // taken is what was agreed to.
  return outputAndMetadata(await askLibrary(FILES_ATTACH, { step: 'take', args: { fileId } }));
}

/** A file that is in the chat already is read without a question. */
export async function readDocumentImage(tool: string, call: LibraryCall): Promise<ToolResult> {
  const { args, context } = call;
  const askLibrary = await libraryOf(call);
  const { file } = await askLibrary(tool, { step: 'find', args });
  // A reply without `file` means that no question is needed. The second step reports through
  // `asked` whether one was put.
  const asked = file !== undefined;
  if (asked) await askAboutFile(file, context);
  return outputAndMetadata(await askLibrary(tool, { step: 'take', asked, args }));
}

/**
 * Those that the person has not answered yet: calls side by side, so of one message, share the one about their file.
 * A stop may leave one without a reply for good.
 */
const openQuestions = new Map<string, Promise<void>>();

async function askAboutFile(file: unknown, context: ToolContext): Promise<string> {
  const { fileId, name } = asJsonObject(file);
  if (typeof fileId !== 'string' || typeof name !== 'string') throw new Error(FILE_NOT_FOUND);
  // Two calls of message `m1` for file `f1` share the key `m1 f1` and one question; the same file
  // in a later message is asked about anew.
  const key = `${context.messageID} ${fileId}`;
  // Nothing is awaited between the lookup and `set`, so two calls can't both miss the entry.
  // Whoever shares the promise shares a refusal, too. Once settled, the entry goes, and the next
  // call asks again.
  const question =
    openQuestions.get(key) ??
    context
      .ask({ permission: LIBRARY_FILE_PERMISSION, patterns: [fileId], always: [], metadata: { fileId, name } })
      .finally(() => openQuestions.delete(key));
  openQuestions.set(key, question);
  await question;
  return fileId;
}

export async function uploadLocalFile(call: LibraryCall): Promise<ToolResult> {
  const { args, context } = call;
  const { directory } = context;
  const askLibrary = await libraryOf(call);
  const found = await askLibrary(FILES_UPLOAD_LOCAL, { step: 'find', directory, args });
  // The server has it already, with the person's word, and only the chat lacked it.
  if (!found.local && found.output) return outputAndMetadata(found);
  const path = await askAboutUpload(found.local, context);
  // Set only after consent and before the request that sends the file, so that the mark never
  // shows while the person is still deciding.
  await showProgress({ [SENDING_METADATA]: true }, context);
  // The path comes from the found file that the question named, not from the model's arguments.
  return outputAndMetadata(await askLibrary(FILES_UPLOAD_LOCAL, { step: 'take', directory, args: { path } }));
}

/**
 * Unlike `askAboutFile`, this shares nothing: each call puts its own question.
 */
async function askAboutUpload(local: unknown, context: ToolContext): Promise<string> {
  const { name, sizeBytes, localPath } = asJsonObject(local);
  // The size is checked by type, not by truth, so an empty file of 0 bytes can still be asked
  // about.
  if (typeof localPath !== 'string' || typeof name !== 'string' || typeof sizeBytes !== 'number') {
    throw new Error(FILE_NOT_FOUND);
  }
  try {
    await context.ask({
      permission: LOCAL_FILE_UPLOAD_PERMISSION,
      patterns: [localPath],
      always: [],
      metadata: { name, sizeBytes, localPath },
    });
  } catch (error) {
    // A stopped call keeps its own error, since nobody declined anything; otherwise the model
    // reads the refusal, with the engine's error as its cause.
    throw context.abort.aborted ? error : new Error(uploadDeclined(name), { cause: error });
  }
  return localPath;
}

/**
 * A single request without a question here; only the text of the answer is passed on, not its
 * metadata.
 */
export async function addPresentationPicture(call: LibraryCall): Promise<ToolResult> {
  const { args, context } = call;
  const askLibrary = await libraryOf(call);
  return (await askLibrary(PRESENTATION_ADD_PICTURE, { directory: context.directory, args })).output;
}
