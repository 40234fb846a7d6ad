import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js';
import { type DriverProfile, RPC_EDITOR_MODAL, RPC_INVALID_PARAMS } from '../../../contract/document-driver.ts';
import { RpcError } from '../../../contract/rpc-error.ts';
import { messageOf } from '../../../shared/message-of.ts';
import type { LocatedDocument } from './document-registry.ts';
import { RpcTimeoutError } from './json-rpc-peer.ts';
import { refusalAnswer } from './tool-answer.ts';
import type { HubContext, ToolArguments } from './toolset.ts';

/** One of the person's programs, in the words of the texts for the model. */
export interface OfficeProgram {
  readonly profile: DriverProfile;
  readonly application: string;
  readonly editor: string;
  readonly document: string;
  readonly statusTool: string;
  /** What may keep it from answering. */
  readonly busyWith: string;
  /** What to read when nobody knows what an edit has changed. */
  readonly reread: string;
  /** For errors that say more here than in other programs. */
  refusalFor?(error: RpcError): CallToolResult | null;
}

interface DocumentCall {
  readonly program: OfficeProgram;
  readonly args: ToolArguments;
  readonly context: HubContext;
  /** Of a call that changes the document: what the model hears when no answer came in time. */
  readonly ifLate?: string;
}

export type DocumentTask = (document: LocatedDocument) => Promise<CallToolResult>;

/** Runs a task with the document that the call names, and turns what goes wrong there into a refusal. */
export async function onOpenDocument(call: DocumentCall, task: DocumentTask): Promise<CallToolResult> {
  const { program, args, context } = call;
  const { documentId } = args;
  if (typeof documentId !== 'string') return refusalAnswer('invalid_arguments', 'documentId is required.');
  const located = context.registry.locate(documentId);
  if (located?.profile !== program.profile) {
    return refusalAnswer(
      'document_not_found',
      `No open ${program.document} ${documentId}. Call ${program.statusTool} for the current ids.`,
    );
  }
  try {
    return await task(located);
  } catch (error) {
    return refusalAfter(error, documentId, call);
  }
}

const IN_ANOTHER_SHAPE = 'in a shape the hub does not understand';

export const unreadableAnswer = ({ editor }: OfficeProgram) =>
  refusalAnswer('editor_failed', `${editor} answered ${IN_ANOTHER_SHAPE}.`);

/** For an edit of which the driver has told nothing that could be understood. */
export const unknownOutcome = ({ editor, reread }: OfficeProgram, why = `answered ${IN_ANOTHER_SHAPE}`) =>
  refusalAnswer('editor_failed', `${editor} ${why}, so it is unknown what changed. Read ${reread} before editing on.`);

function refusalAfter(error: unknown, documentId: string, { program, ifLate }: DocumentCall): CallToolResult {
  const { application, editor, statusTool, busyWith } = program;
  if (error instanceof RpcTimeoutError) {
    const reading = `${editor} did not answer in time. It may be ${busyWith}; ask the person to look at it.`;
    return refusalAnswer('editor_busy', ifLate ?? reading);
  }
  if (error instanceof RpcError) {
    const own = program.refusalFor?.(error);
    if (own) return own;
    if (error.code === RPC_EDITOR_MODAL) {
      const title = error.data?.title;
      const dialog = typeof title === 'string' && title !== '' ? `the dialog «${title}»` : 'a dialog';
      return refusalAnswer(
        'editor_modal',
        `${application} is showing ${dialog}, and nothing can be read or changed until the person closes it. Ask the person to finish with it, then try again.`,
      );
    }
    if (error.code === RPC_INVALID_PARAMS) {
      return refusalAnswer('document_not_found', `${documentId} was closed. Call ${statusTool} for the current ids.`);
    }
  }
  const reason = messageOf(error);
  // A connection that breaks during an edit may have brought it to the document.
  if (ifLate !== undefined) return unknownOutcome(program, `gave no receipt (${reason})`);
  return refusalAnswer('editor_failed', `${editor} could not do it: ${reason}`);
}
