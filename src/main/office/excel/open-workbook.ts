import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js';
import {
  RPC_EDITOR_MODAL,
  RPC_INVALID_PARAMS,
  RPC_INVALID_REQUEST,
  SPREADSHEET_PROFILE,
} from '../../../contract/document-driver.ts';
import { RpcError } from '../../../contract/rpc-error.ts';
import { CELL_EDITING } from '../../../contract/spreadsheet-driver.ts';
import { messageOf } from '../../../shared/message-of.ts';
import type { ListedDocument, LocatedDocument, RequestChannel } from '../hub/document-registry.ts';
import { RpcTimeoutError } from '../hub/json-rpc-peer.ts';
import { refusalAnswer } from '../hub/tool-answer.ts';
import type { HubContext, ToolArguments } from '../hub/toolset.ts';

export interface OpenWorkbook extends Omit<LocatedDocument, 'channel'> {
  readonly documentId: string;
  readonly title: string;
  readonly channel: RequestChannel;
}

/** Runs a task with the workbook that the call names, and turns what goes wrong there into a refusal. */
export async function onWorkbook(
  { documentId }: ToolArguments,
  { registry }: HubContext,
  { tool, capability }: { readonly tool: string; readonly capability: string },
  task: (workbook: OpenWorkbook) => Promise<CallToolResult>,
): Promise<CallToolResult> {
  if (typeof documentId !== 'string') return refusalAnswer('invalid_arguments', 'documentId is required.');
  const isNamed = (document: ListedDocument) => document.documentId === documentId;
  const listed = registry.snapshot(SPREADSHEET_PROFILE).documents.find(isNamed);
  const located = listed && registry.locate(documentId);
  if (!located) {
    return refusalAnswer(
      'document_not_found',
      `No open workbook ${documentId}. Call spreadsheet_status for the current ids.`,
    );
  }
  const { channel } = located;
  if (!channel || !located.capabilities.includes(capability)) {
    return refusalAnswer('not_supported', `the connected Excel cannot do ${tool} yet.`);
  }
  try {
    return await task({ ...located, channel, documentId, title: listed.title });
  } catch (error) {
    return excelTrouble(error, documentId);
  }
}

function excelTrouble(error: unknown, documentId: string): CallToolResult {
  if (error instanceof RpcTimeoutError) {
    return refusalAnswer(
      'editor_busy',
      'Excel did not answer in time. It may be recalculating or showing a dialog; ask the person to look at it.',
    );
  }
  const { code, data, message } = error instanceof RpcError ? error : new RpcError(0, messageOf(error));
  if (code === RPC_EDITOR_MODAL) return refusalAnswer('editor_modal', whyBusy(data?.title));
  if (code === RPC_INVALID_PARAMS) {
    return refusalAnswer(
      'document_not_found',
      `${documentId} was closed. Call spreadsheet_status for the current ids.`,
    );
  }
  if (code === RPC_INVALID_REQUEST) return refusalAnswer('invalid_arguments', message);
  return refusalAnswer('editor_failed', `Excel could not do it: ${message}`);
}

function whyBusy(title: unknown): string {
  if (title === CELL_EDITING) {
    return 'the person is typing in a cell, and Excel takes no calls until they finish. Ask them to press Enter or Esc, then try again.';
  }
  const dialog = typeof title === 'string' && title !== '' ? `the dialog «${title}»` : 'a dialog';
  return `Excel is showing ${dialog}, and nothing can be read or changed until the person closes it. Ask them to finish with it, then try again.`;
}
