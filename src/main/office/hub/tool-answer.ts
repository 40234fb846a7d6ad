import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js';
import { RPC_EDITOR_MODAL, RPC_INVALID_PARAMS } from '../../../contract/document-driver.ts';
import { RpcError } from '../../../contract/rpc-error.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { RpcTimeoutError } from './json-rpc-peer.ts';

export type RefusalCode =
  | 'editor_not_connected'
  | 'unknown_tool'
  | 'not_supported'
  | 'document_not_found'
  | 'editor_busy'
  | 'editor_failed'
  | 'invalid_arguments'
  | 'editor_modal'
  | 'stale_read'
  | 'forbidden_by_product';

export function textAnswer(text: string, isError = false): CallToolResult {
  return { content: [{ type: 'text', text }], ...(isError && { isError }) };
}

export function jsonAnswer(value: unknown, isError = false): CallToolResult {
  return textAnswer(JSON.stringify(value), isError);
}

export function refusalAnswer(code: RefusalCode, message: string): CallToolResult {
  return textAnswer(`${code}: ${message}`, true);
}

/** What the texts for the model call a program. */
export interface ApplicationNames {
  readonly application: string;
  readonly editor: string;
  readonly statusTool: string;
}

/** The refusal for a request that the driver didn't answer, or answered with an error. */
export function applicationTrouble(error: unknown, documentId: string, names: ApplicationNames): CallToolResult {
  const { application, editor, statusTool } = names;
  if (error instanceof RpcTimeoutError) {
    return refusalAnswer(
      'editor_busy',
      `${editor} did not answer in time. It may be showing a dialog; ask the person to look at it.`,
    );
  }
  if (error instanceof RpcError && error.code === RPC_EDITOR_MODAL) {
    const title = error.data?.title;
    const dialog = typeof title === 'string' && title !== '' ? `the dialog «${title}»` : 'a dialog';
    return refusalAnswer(
      'editor_modal',
      `${application} is showing ${dialog}, and nothing can be read or changed until the person closes it. Ask the person to finish with it, then try again.`,
    );
  }
  if (error instanceof RpcError && error.code === RPC_INVALID_PARAMS) {
    return refusalAnswer('document_not_found', `${documentId} was closed. Call ${statusTool} for the current ids.`);
  }
  return refusalAnswer('editor_failed', `${editor} could not do it: ${messageOf(error)}`);
}
