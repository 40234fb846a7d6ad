/*
 * Answers the tools that only look: the list of workbooks, the cells of a sheet, and the cells
 * with errors. Reading and error search go through onWorkbook, check the reply against a schema,
 * and cut the cells to the character budget before answering. The list asks each able workbook for
 * an overview directly, so one that fails doesn't spoil the rest. Answers carry link prefixes,
 * from which the model builds links to cells.
 */
import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js';
import { RPC_EDITOR_MODAL, SPREADSHEET_PROFILE } from '../../../contract/document-driver.ts';
import { RpcError } from '../../../contract/rpc-error.ts';
import {
  errorsSchema,
  overviewSchema,
  READS_CELLS,
  readCellsSchema,
  SPREADSHEET_ERRORS,
  SPREADSHEET_OVERVIEW,
  SPREADSHEET_READ,
} from '../../../contract/spreadsheet-driver.ts';
import type { DocumentRegistry, ListedDocument } from '../hub/document-registry.ts';
import { unreadableAnswer } from '../hub/office-program.ts';
import { DEFAULT_READ_CHARS, jsonAnswer, MAX_READ_CHARS, refusalAnswer, withinBudget } from '../hub/tool-answer.ts';
import { type HubContext, READ_TIMEOUT_MS, type ToolArguments } from '../hub/toolset.ts';
import { cellLinkPrefix } from './cell-link.ts';
import { EXCEL, onWorkbook } from './open-workbook.ts';

/**
 * Separate from the read timeout, as the status answer waits for the slowest of the workbooks.
 */
const OVERVIEW_TIMEOUT_MS = 3000;

/** Answers `spreadsheet_status`. */
export async function describeWorkbooks(_: ToolArguments, { registry }: HubContext): Promise<CallToolResult> {
  const { editors, activeDocumentId, documents } = registry.snapshot(SPREADSHEET_PROFILE);
  // The workbooks are asked at the same time. Promise.all would reject on the first failure, so
  // describeWorkbook catches the errors of its request itself.
  const described = await Promise.all(documents.map((document) => describeWorkbook(registry, document)));
  return jsonAnswer({ editors, activeDocumentId, documents: described });
}

/**
 * Returns what the registry lists, enriched by Excel's overview where that can be had, or with a
 * reason under unavailable.
 */
async function describeWorkbook(registry: DocumentRegistry, document: ListedDocument): Promise<object> {
  const located = registry.locate(document.documentId);
  if (!located?.capabilities.includes(READS_CELLS)) return document;
  try {
    const reply = await located.channel.request(SPREADSHEET_OVERVIEW, { key: located.key }, OVERVIEW_TIMEOUT_MS);
    // A reply of the wrong shape throws here and ends in the same catch as a failed request.
    const overview = overviewSchema.parse(reply);
    const sheets = overview.sheets.map((sheet) => ({
      ...sheet,
      linkPrefix: cellLinkPrefix(document.title, sheet.name),
    }));
    // sheets comes last, so that the list with link prefixes replaces the one inside overview.
    return { ...document, ...overview, sheets };
  } catch (error) {
    const isBusy = error instanceof RpcError && error.code === RPC_EDITOR_MODAL;
    return { ...document, unavailable: isBusy ? 'Excel is busy with the person' : 'Excel did not describe it' };
  }
}

/** Null when the model has asked for what can't be. */
function budgetOf({ maxChars }: ToolArguments): number | null {
  // Null counts as not given, like undefined, and takes the default; 0 is kept and refused below.
  const asked = maxChars ?? DEFAULT_READ_CHARS;
  const isFit = typeof asked === 'number' && asked >= 1 && asked <= MAX_READ_CHARS;
  // Rounded down after the range check: 12.9 becomes 12, while 0.5 is refused and never becomes 0.
  return isFit ? Math.floor(asked) : null;
}

const invalid = (message: string) => refusalAnswer('invalid_arguments', message);
const wrongBudget = () => invalid(`maxChars must be from 1 to ${MAX_READ_CHARS}.`);
/**
 * Models may send an empty string for an argument they mean to omit; it counts as absent, as does
 * a value that isn't text.
 */
const textOrNothing = (value: unknown) => (typeof value === 'string' && value !== '' ? value : undefined);

/** Answers `spreadsheet_read`. */
export function readCells(args: ToolArguments, context: HubContext): Promise<CallToolResult> {
  const { readTimeoutMs = READ_TIMEOUT_MS } = context;
  return onWorkbook(args, context, { tool: 'spreadsheet_read', capability: READS_CELLS }, async (workbook) => {
    const { key, channel, title } = workbook;
    const maxChars = budgetOf(args);
    if (maxChars === null) return wrongBudget();
    const sheet = textOrNothing(args.sheet);
    if (sheet === undefined) return invalid('sheet is required.');
    // The budget is sent along so that Excel can stop early, yet the reply is still cut below.
    const params = { key, sheet, range: textOrNothing(args.range), from: textOrNothing(args.from), maxChars };
    const reading = readCellsSchema.safeParse(await channel.request(SPREADSHEET_READ, params, readTimeoutMs));
    if (!reading.success) return unreadableAnswer(EXCEL);
    // cutAt is the first cell left out, or null if all fit. At least one cell is kept, so reading
    // on always makes progress.
    const { kept: cells, cutAt } = withinBudget(reading.data.cells, maxChars);
    // When the cut falls here, next must be the first dropped cell and not Excel's own next, or
    // the cells between would be skipped. With A1, B1 and C1 and room for A1 only, complete is
    // false and next is B1.
    return jsonAnswer({
      ...reading.data,
      cells,
      complete: reading.data.complete && cutAt === null,
      next: cutAt?.a ?? reading.data.next,
      linkPrefix: cellLinkPrefix(title, reading.data.sheet),
    });
  });
}

/** Answers `spreadsheet_find_errors`. */
export function findErrors(args: ToolArguments, context: HubContext): Promise<CallToolResult> {
  const { readTimeoutMs = READ_TIMEOUT_MS } = context;
  return onWorkbook(args, context, { tool: 'spreadsheet_find_errors', capability: READS_CELLS }, async (workbook) => {
    const { key, channel, title } = workbook;
    const maxChars = budgetOf(args);
    if (maxChars === null) return wrongBudget();
    // Without a sheet the search covers the whole workbook.
    const params = { key, sheet: textOrNothing(args.sheet), maxChars };
    const found = errorsSchema.safeParse(await channel.request(SPREADSHEET_ERRORS, params, readTimeoutMs));
    if (!found.success) return unreadableAnswer(EXCEL);
    const { skipped } = found.data;
    const { kept: cells, cutAt } = withinBudget(found.data.cells, maxChars);
    // Taken from the kept cells, after the cut: each sheet gets one prefix, and a sheet whose
    // cells were all cut gets none.
    const sheets = new Set(cells.map(({ sheet }) => sheet));
    return jsonAnswer({
      cells,
      complete: found.data.complete && cutAt === null,
      ...(skipped.length > 0 && { skipped }),
      linkPrefixes: Object.fromEntries([...sheets].map((sheet) => [sheet, cellLinkPrefix(title, sheet)])),
    });
  });
}
