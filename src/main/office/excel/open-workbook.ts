import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js';
import { RPC_EDITOR_MODAL, RPC_INVALID_REQUEST, SPREADSHEET_PROFILE } from '../../../contract/document-driver.ts';
import { RpcError } from '../../../contract/rpc-error.ts';
import { CELL_EDITING } from '../../../contract/spreadsheet-driver.ts';
import type { ListedDocument, LocatedDocument, RequestChannel } from '../hub/document-registry.ts';
import { RpcTimeoutError } from '../hub/json-rpc-peer.ts';
import { type ApplicationNames, applicationTrouble, refusalAnswer } from '../hub/tool-answer.ts';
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

const EXCEL: ApplicationNames = { application: 'Excel', editor: 'Excel', statusTool: 'spreadsheet_status' };

function excelTrouble(error: unknown, documentId: string): CallToolResult {
  if (error instanceof RpcTimeoutError) {
    return refusalAnswer(
      'editor_busy',
      'Excel did not answer in time. It may be recalculating or showing a dialog; ask the person to look at it.',
    );
  }
  if (error instanceof RpcError && error.code === RPC_INVALID_REQUEST) {
    return refusalAnswer('invalid_arguments', error.message);
  }
  if (error instanceof RpcError && error.code === RPC_EDITOR_MODAL && error.data?.title === CELL_EDITING) {
    return refusalAnswer(
      'editor_modal',
      'the person is typing in a cell, and Excel takes no calls until they finish. Ask them to press Enter or Esc, then try again.',
    );
  }
  return applicationTrouble(error, documentId, EXCEL);
}
