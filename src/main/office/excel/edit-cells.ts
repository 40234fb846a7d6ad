/*
 * Turns a batch of cell operations into one request to Excel, and the receipt into an answer that
 * says what the model should do next. The batch's shape, operations and size are checked before
 * onWorkbook looks for the workbook, and the abilities of its Excel before the request goes out,
 * so a refusal by these checks means that nothing changed. Once the request is sent, that
 * certainty is gone: an unreadable receipt becomes an unknown outcome, and ifLate words the answer
 * to a timeout. Undo takes the same path, but sends only the workbook's key.
 */
import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js';
import { z } from 'zod';
import {
  EDITS_CELLS,
  MAX_LABEL,
  MAX_SPREADSHEET_OPERATIONS,
  MAX_WRITE_CELLS,
  NEEDED_FOR_OPERATION,
  SPREADSHEET_EDIT,
  SPREADSHEET_UNDO,
  type SpreadsheetReceipt,
  spreadsheetOperationSchemas,
  spreadsheetReceiptSchema,
  UNDOES_EDITS,
  undoReceiptSchema,
} from '../../../contract/spreadsheet-driver.ts';
import { unknownOutcome } from '../hub/office-program.ts';
import { NOTHING_CHANGED, operationChecker } from '../hub/operation-checker.ts';
import { jsonAnswer, refusalAnswer } from '../hub/tool-answer.ts';
import { EDIT_TIMEOUT_MS, type HubContext, type ToolArguments } from '../hub/toolset.ts';
import { cellLinkPrefix } from './cell-link.ts';
import { EXCEL, onWorkbook } from './open-workbook.ts';

/**
 * The operations stay unknown here because checkOperations judges them afterwards, with messages
 * that name the operation and its index. An empty batch fails already at this step.
 */
const editSchema = z.object({
  documentId: z.string(),
  undoLabel: z.string().min(1).max(MAX_LABEL),
  operations: z.array(z.unknown()).min(1).max(MAX_SPREADSHEET_OPERATIONS),
});

/**
 * A format operation that carries rule or value is refused with a pointer to conditional_format,
 * so the model learns which operation it meant.
 */
const checkOperations = operationChecker(spreadsheetOperationSchemas, {
  format: { rule: 'conditional_format', value: 'conditional_format' },
});

/** What the model does next. */
const EDIT_NEXT: Readonly<Partial<Record<SpreadsheetReceipt['status'], string>>> = {
  needs_confirmation:
    'Nothing was changed. Tell the person which cells would change and from what to what, and what in noUndo would not come back, then send the same batch with spreadsheet_edit_confirmed.',
  rolled_back: 'Nothing was changed: the workbook is as it was before the batch.',
  rollback_failed:
    'The batch failed and part of it could not be put back. Read those cells again, and tell the person exactly which ones to check.',
};

/**
 * Unlike EDIT_NEXT this covers each undo status, as undoEdit puts the looked-up text into its
 * answer without a condition.
 */
const UNDO_NEXT = {
  undone: 'The batch is taken back. Read the cells again before working on them.',
  partly_undone: 'Part of the batch could not be put back. Tell the person exactly which cells to check.',
  conflict:
    'Nothing was taken back: the person changed these cells after the batch. Tell them; the «Откатить правку» button in the Excel ribbon lets them decide.',
  nothing: 'There is no batch of yours to take back in this workbook: none was made, or it was closed since.',
} as const;

/**
 * Passed as ifLate: a timeout doesn't show whether the batch was applied, so the model must read
 * before it repeats anything.
 */
const EDIT_LATE =
  'Excel did not answer in time and may still apply the batch. Ask the person to look at it, then read those cells before trying again.';
/** A second call would take back the batch before this one. */
const UNDO_LATE =
  'Excel did not answer in time and may still take the batch back. Ask the person to look at it, then call spreadsheet_status before trying again: its undo names the batch that the next call takes back.';

/** Answers `spreadsheet_edit`, and with `confirmed` the batch that the person has agreed to. */
export async function editCells(args: ToolArguments, context: HubContext, confirmed: boolean): Promise<CallToolResult> {
  const invalid = (message: string) => refusalAnswer('invalid_arguments', message);
  const batch = editSchema.safeParse(args);
  if (!batch.success) {
    const [issue] = batch.error.issues;
    // Only the first issue is told. Its path names the field, so a call without operations yields
    // "operations: …"; an issue with the arguments as a whole has an empty path and reads "the
    // batch: …".
    return invalid(`${issue?.path.join('.') || 'the batch'}: ${issue?.message}. ${NOTHING_CHANGED}`);
  }
  const { forbidden } = context.registry.policy;
  const checked = checkOperations(batch.data.operations);
  if (!checked.ok) return invalid(checked.message);
  // Go on with these operations, not with those in batch.data: fields that no operation knows are
  // already dropped from them and listed in ignoredFields.
  const { operations, ignoredFields } = checked;
  // The registry's policy can keep operations from the model altogether. One such operation
  // refuses the whole batch, confirmed or not.
  const kept = operations.find(({ op }) => forbidden.includes(op));
  if (kept) return refusalAnswer('forbidden_by_product', `${kept.op} stays with the person. ${NOTHING_CHANGED}`);
  // Counts the cells over the whole batch, so that several write operations can't pass the limit
  // together. Rows may differ in length: rows of 3 and 2 cells add 5. Other operations add 0.
  const written = operations.reduce(
    (sum, operation) => sum + (operation.op === 'write' ? operation.rows.reduce((all, row) => all + row.length, 0) : 0),
    0,
  );
  if (written > MAX_WRITE_CELLS) {
    return invalid(`one batch writes at most ${MAX_WRITE_CELLS} cells; split it. ${NOTHING_CHANGED}`);
  }

  const { documentId, undoLabel } = batch.data;
  const tool = confirmed ? 'spreadsheet_edit_confirmed' : 'spreadsheet_edit';
  const { editTimeoutMs = EDIT_TIMEOUT_MS } = context;
  const edit = { tool, capability: EDITS_CELLS, ifLate: EDIT_LATE };
  return onWorkbook(args, context, edit, async ({ key, channel, capabilities, title }) => {
    // Having EDITS_CELLS isn't enough, since each operation has a capability of its own. This is
    // looked up per workbook, and one unable operation refuses the batch before anything is sent.
    const unable = operations.find(({ op }) => !capabilities.includes(NEEDED_FOR_OPERATION[op]));
    if (unable) {
      return refusalAnswer('not_supported', `the connected Excel cannot do ${unable.op} yet. ${NOTHING_CHANGED}`);
    }
    const params = { key, undoLabel, operations, confirmed };
    const receipt = spreadsheetReceiptSchema.safeParse(await channel.request(SPREADSHEET_EDIT, params, editTimeoutMs));
    // Excel has answered, so the batch may well have run; calling this a plain failure would
    // invite the model to send it twice.
    if (!receipt.success) return unknownOutcome(EXCEL);
    const { status, changed = [] } = receipt.data;
    const next = EDIT_NEXT[status];
    // A change without a range has no cells to point at and gets no link. For B2 the link is the
    // sheet's prefix with B2 at its end.
    const links = changed.flatMap(({ sheet, range }) => (range === null ? [] : [cellLinkPrefix(title, sheet) + range]));
    const answer = {
      documentId,
      ...receipt.data,
      ...(next && { next }),
      ...(ignoredFields.length > 0 && { ignoredFields }),
      ...(status === 'applied' && { links }),
    };
    // A batch that waits for confirmation is not an error, as the model has a next step; only the
    // two rollback outcomes are flagged.
    return jsonAnswer(answer, status === 'rolled_back' || status === 'rollback_failed');
  });
}

/** Answers `spreadsheet_undo`. */
export function undoEdit(args: ToolArguments, context: HubContext): Promise<CallToolResult> {
  const { editTimeoutMs = EDIT_TIMEOUT_MS } = context;
  const undo = { tool: 'spreadsheet_undo', capability: UNDOES_EDITS, ifLate: UNDO_LATE };
  return onWorkbook(args, context, undo, async ({ key, channel }) => {
    // The request names no batch, only the workbook, so which batch is taken back is settled on
    // Excel's side.
    const receipt = undoReceiptSchema.safeParse(await channel.request(SPREADSHEET_UNDO, { key }, editTimeoutMs));
    if (!receipt.success) return unknownOutcome(EXCEL);
    return jsonAnswer({ documentId: args.documentId, ...receipt.data, next: UNDO_NEXT[receipt.data.status] });
  });
}
