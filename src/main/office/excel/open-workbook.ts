/*
 * Describes Excel to the shared office code and gives the spreadsheet tools one way to reach a
 * workbook. onWorkbook lets onOpenDocument find the workbook, then checks the capability before
 * the tool's own task runs.
 */
import { RPC_EDITOR_MODAL, RPC_INVALID_REQUEST, SPREADSHEET_PROFILE } from '../../../contract/document-driver.ts';
import { CELL_EDITING } from '../../../contract/spreadsheet-driver.ts';
import { type DocumentTask, type OfficeProgram, onOpenDocument } from '../hub/office-program.ts';
import { refusalAnswer } from '../hub/tool-answer.ts';
import type { HubContext, ToolArguments } from '../hub/toolset.ts';

export const EXCEL: OfficeProgram = {
  profile: SPREADSHEET_PROFILE,
  application: 'Excel',
  editor: 'Excel',
  document: 'workbook',
  statusTool: 'spreadsheet_status',
  busyWith: 'recalculating or showing a dialog',
  reread: 'those cells',
  // Null leaves the error to the shared handling, as for a modal error whose title is that of an
  // ordinary dialog.
  refusalFor({ code, message, data }) {
    if (code === RPC_INVALID_REQUEST) return refusalAnswer('invalid_arguments', message);
    if (code !== RPC_EDITOR_MODAL || data?.title !== CELL_EDITING) return null;
    return refusalAnswer(
      'editor_modal',
      'the person is typing in a cell, and Excel takes no calls until they finish. Ask them to press Enter or Esc, then try again.',
    );
  },
};

/**
 * What a tool tells onWorkbook about itself; ifLate is for tools that change something, where a
 * timeout leaves doubt.
 */
interface WorkbookTool {
  readonly tool: string;
  readonly capability: string;
  readonly ifLate?: string;
}

/** Runs a task with the workbook that the call names, if its Excel can do it. */
export function onWorkbook(
  args: ToolArguments,
  context: HubContext,
  { tool, capability, ...change }: WorkbookTool,
  task: DocumentTask,
) {
  // Another connected Excel may have caused the tool to be offered, so the capability is checked
  // on this workbook's own.
  return onOpenDocument({ program: EXCEL, args, context, ...change }, async (workbook) =>
    workbook.capabilities.includes(capability)
      ? task(workbook)
      : refusalAnswer('not_supported', `the connected Excel cannot do ${tool} yet.`),
  );
}
