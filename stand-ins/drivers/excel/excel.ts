/*
 * Drives one `.xlsx` workbook: it answers requests by method name and runs a person's text
 * commands to select, change and undo. `openXlsx` keeps the state in its closure: the parsed
 * `book`, the file contents it came from, the selection and a stack of applied batches. A request
 * is looked up, then `refresh` takes in what other programs have saved, then its handler parses
 * the parameters and runs. Changes are made on a freshly parsed workbook, which becomes `book`
 * only after its bytes have replaced the file, so a failed change leaves `book` as it was.
 */
import {
  RPC_INVALID_REQUEST,
  RPC_METHOD_NOT_FOUND,
  SPREADSHEET_PROFILE,
} from '../../../src/contract/document-driver.ts';
import { RpcError } from '../../../src/contract/rpc-error.ts';
import {
  EDITS_CELLS,
  GOES_TO_CELLS,
  MAX_TOLD_CELLS,
  READS_CELLS,
  SPREADSHEET_EDIT,
  SPREADSHEET_ERRORS,
  SPREADSHEET_GO_TO,
  SPREADSHEET_OVERVIEW,
  SPREADSHEET_READ,
  SPREADSHEET_UNDO,
  type SpreadsheetOperation,
  type SpreadsheetReceipt,
  spreadsheetRequestSchemas,
  UNDOES_EDITS,
} from '../../../src/contract/spreadsheet-driver.ts';
import { cutText } from '../../../src/shared/cut-text.ts';
import { messageOf } from '../../../src/shared/message-of.ts';
import type { DriverKind, OpenDocument } from '../driver-kind.ts';
import { holdFile } from '../files/held-file.ts';
import { OperationFailure } from '../operation-failure.ts';
import { areaName, cellName, parseArea, parseCell } from './addresses.ts';
import { openCalculated } from './calculate.ts';
import { changedPlaces, changedSince, type DoneBatch, putBack } from './done-batch.ts';
import { EditBatch } from './edit-batch.ts';
import { enterFormula } from './enter-formula.ts';
import { readArea, readErrors } from './read-cells.ts';
import { setValue } from './sheet-cells.ts';
import type { Workbook } from './workbook.ts';

/**
 * A batch holds the whole file from before and after it, so this bounds what undo keeps in memory.
 */
const MAX_BATCHES = 30;
const MAX_MESSAGE = 1000;
const SAVED_MEANWHILE = 'Another program has saved the workbook meanwhile. Read the cells again.';

export const excel: DriverKind = {
  type: 'Excel',
  profile: SPREADSHEET_PROFILE,
  capabilities: [
    READS_CELLS,
    GOES_TO_CELLS,
    EDITS_CELLS,
    UNDOES_EDITS,
    'edit.sort',
    'edit.filter',
    'edit.conditional_format',
    'edit.dropdown',
    'edit.chart',
  ],
  extension: '.xlsx',
  open: openXlsx,
};

async function openXlsx(path: string): Promise<OpenDocument> {
  const file = await holdFile(path);
  let book = await openCalculated(file.contents);
  // `refresh` compares this by identity with the file's contents. Whatever sets `book` must
  // therefore set `shown` too, or the next request would take the driver's own save for another
  // program's.
  let shown = file.contents;
  /** Another program has saved something that the assistant hasn't read: its addresses may name other cells. */
  let isUnread = false;
  // An empty sheet name means that the workbook has no sheets; the overview then gives null for
  // the selection.
  let selection = { sheet: book.activeSheet ?? book.sheets[0]?.name ?? '', range: 'A1' };
  const batches: DoneBatch[] = [];
  let lastBatch = 0;
  /** What the assistant was told that its batch would replace. */
  let asked: string | null = null;

  async function refresh(): Promise<void> {
    // A file that was moved or deleted stays open as it is.
    await file.refresh().catch(() => {});
    if (file.contents === shown) return;
    // Should this fail, `shown` still has the old contents, so the next request tries again.
    book = await openCalculated(file.contents);
    shown = file.contents;
    isUnread = true;
  }

  // Writes the file first and takes over `next` only afterwards. It throws both when writing fails
  // and when somebody else's save came first, so callers may record a batch, or drop one, right
  // after it.
  async function save(next: Workbook): Promise<void> {
    const bytes = await next.toBytes();
    const outcome = await file.replace(bytes).catch((cause: unknown) => {
      throw new Error(`The workbook could not be saved: ${messageOf(cause)}`, { cause });
    });
    if (outcome === 'changed') throw new Error(SAVED_MEANWHILE);
    book = next;
    shown = file.contents;
  }

  // Applies all operations or none. They run on a separate workbook, and whatever throws inside
  // the `try` drops it and becomes a `rolled_back` receipt; only a file that can't be parsed
  // rejects the call.
  async function edit(
    label: string,
    operations: readonly SpreadsheetOperation[],
    confirmed: boolean,
  ): Promise<SpreadsheetReceipt> {
    const next = await openCalculated(file.contents);
    const batch = new EditBatch(next);
    // The operation that a failure belongs to. It is null before the loop and again after it, so
    // that a failed calculation or save isn't blamed on the last operation.
    let index: number | null = null;
    try {
      if (isUnread) throw new Error(SAVED_MEANWHILE);
      for (const [place, operation] of operations.entries()) {
        index = place;
        await batch.apply(operation);
      }
      index = null;
      const { written, replacing, calculated } = batch.finish();
      // Only the told cells are capped and lose their formulas; `overwrites` below still counts
      // all that would be replaced.
      const cells = replacing.slice(0, MAX_TOLD_CELLS).map(({ formula: _, ...change }) => change);
      const contents = batch.contentsBefore();
      // Identifies what a confirmation is for: these operations over these former entries. If B2
      // held 5 when the question was asked and holds 6 now, the text differs and the question
      // comes again. For a formula its text is compared, not its result.
      const question = () => {
        // Results can differ each time: what was entered is what counts.
        const entered = contents.map(({ before, ...place }) => [place, before.formula ?? before.value]);
        return JSON.stringify([operations, entered, batch.replaced]);
      };
      // `confirmed` alone isn't enough: on a first call `asked` is still null, so the question is
      // put anyway. A batch that replaces nothing goes straight through.
      if ((replacing.length > 0 || batch.replaced.length > 0) && !(confirmed && asked === question())) {
        asked = question();
        const noUndo = [...batch.replaced];
        return { status: 'needs_confirmation', applied: 0, failed: null, overwrites: replacing.length, cells, noUndo };
      }
      // Has to be taken before `save`, which changes the file's contents.
      const before = file.contents;
      await save(next);
      asked = null;
      lastBatch += 1;
      const id = `batch-${lastBatch}`;
      batches.push({ id, label, before, after: file.contents, contents, others: batch.others });
      // The 31st batch pushes out the first. Ids come from `lastBatch` and not from the length, so
      // they aren't used twice.
      const droppedOldest = batches.length > MAX_BATCHES;
      if (droppedOldest) batches.shift();
      return {
        status: 'applied',
        applied: operations.length,
        failed: null,
        batchId: id,
        label,
        changed: changedPlaces(written, batch.others),
        changes: [...written, ...calculated].slice(0, MAX_TOLD_CELLS),
        droppedOldest,
      };
    } catch (error) {
      const code = error instanceof OperationFailure ? error.code : 'editor_failed';
      return {
        status: 'rolled_back',
        applied: 0,
        failed: { index, code, message: cutText(messageOf(error), MAX_MESSAGE) },
      };
    }
  }

  // Takes back the last batch in one of two ways. If the file is still exactly as the batch left
  // it, the earlier bytes return whole. Otherwise the batch's own changes are put back into the
  // current workbook, which keeps what others have saved since.
  async function undo(isForced = false): Promise<object> {
    const last = batches.at(-1);
    if (!last) return { status: 'nothing' };
    const { label } = last;
    const places = last.contents.map(({ sheet, place }) => ({ sheet, a: cellName(place) }));
    const changed = changedPlaces(places, last.others);
    if (file.contents.equals(last.after)) {
      const next = await openCalculated(last.before);
      if ((await file.replace(last.before)) === 'changed') throw new Error(SAVED_MEANWHILE);
      book = next;
      shown = file.contents;
      // Dropped only once the file is written, so an undo that failed can be tried again.
      batches.pop();
      return { status: 'undone', label, changed, remaining: batches.length };
    }
    const next = await openCalculated(file.contents);
    // Compares the workbook of now with the one the batch left behind. A conflict changes nothing
    // and leaves the batch on the stack; a forced undo skips the comparison.
    const conflicts = isForced ? [] : changedSince(last, next, await openCalculated(last.after));
    if (conflicts.length > 0) {
      return { status: 'conflict', label, count: conflicts.length, cells: conflicts.slice(0, MAX_TOLD_CELLS) };
    }
    const notRestored = putBack(last, next);
    await save(next);
    batches.pop();
    const status = notRestored.length > 0 ? 'partly_undone' : 'undone';
    return { status, label, changed, remaining: batches.length, ...(notRestored.length > 0 && { notRestored }) };
  }

  // Moves the selection that this driver remembers and doesn't touch the file. The sheet's name is
  // taken as the workbook spells it, and `$b$2:c3` becomes `B2:C3`.
  function goTo(sheet: string, range: string): void {
    const found = book.find(sheet);
    if (!found?.isVisible || !parseArea(range)) {
      throw new RpcError(RPC_INVALID_REQUEST, `There is no ${range} on a visible sheet «${sheet}».`);
    }
    selection = { sheet: found.name, range: range.replaceAll('$', '').toUpperCase() };
  }

  const requests = spreadsheetRequestSchemas;
  const answers: Readonly<Record<string, (params: unknown) => unknown>> = {
    [SPREADSHEET_OVERVIEW]() {
      const last = batches.at(-1);
      return {
        sheets: book.sheets.slice(0, 1000).map(({ name, isVisible, cells }) => {
          const used = cells.used();
          // Stays null for a sheet without any content.
          return { name, visible: isVisible, used: used && areaName(used) };
        }),
        truncated: book.sheets.length > 1000,
        activeSheet: selection.sheet || null,
        selection: selection.sheet ? selection : null,
        undo: last ? { label: last.label, batches: batches.length } : null,
      };
    },
    [SPREADSHEET_READ](params) {
      const { sheet: name, ...asks } = requests[SPREADSHEET_READ].parse(params);
      const sheet = book.find(name);
      if (!sheet)
        throw new RpcError(RPC_INVALID_REQUEST, `There is no sheet «${name}»: copy its name from spreadsheet_status.`);
      // Reading one sheet, whichever it is, allows edits again after another program's save. An
      // unknown sheet has thrown before this, and listing errors doesn't count as reading.
      isUnread = false;
      return readArea(book, sheet, asks);
    },
    [SPREADSHEET_ERRORS](params) {
      const { sheet: name, maxChars } = requests[SPREADSHEET_ERRORS].parse(params);
      const sheet = name === undefined ? null : book.find(name);
      if (name !== undefined && !sheet) throw new RpcError(RPC_INVALID_REQUEST, `There is no sheet «${name}».`);
      return readErrors(book, sheet ? [sheet] : book.sheets, maxChars);
    },
    [SPREADSHEET_EDIT](params) {
      const { undoLabel, operations, confirmed } = requests[SPREADSHEET_EDIT].parse(params);
      return edit(undoLabel, operations, confirmed);
    },
    [SPREADSHEET_UNDO]: () => undo(),
    [SPREADSHEET_GO_TO](params) {
      const { sheet, range, expiresAt } = requests[SPREADSHEET_GO_TO].parse(params);
      // The person has long gone on to something else.
      if (Date.now() > expiresAt) throw new Error('This came too late.');
      goTo(sheet, range);
      return {};
    },
  };

  return {
    get metrics() {
      return { sheets: book.sheets.length };
    },
    async answer(method, params) {
      const answer = answers[method];
      if (!answer) throw new RpcError(RPC_METHOD_NOT_FOUND, `Excel does not know ${method}.`);
      await refresh();
      return answer(params);
    },
    person: {
      select: {
        takes: 'SHEET!RANGE',
        async run(text) {
          const [sheet = '', range = ''] = text.split('!');
          goTo(sheet, range);
          return `${selection.sheet}!${selection.range} is selected.`;
        },
      },
      change: {
        takes: 'SHEET!CELL => VALUE',
        async run(text) {
          // The sheet's part is greedy, so it may contain a "!" itself: it ends at the last one
          // that a cell and "=>" follow. Without a match all three parts are empty.
          const [, name = '', at = '', typed = ''] = /^(.+)!(\$?[A-Z]+\$?\d+)\s*=>\s*(.*)$/is.exec(text) ?? [];
          await refresh();
          const next = await openCalculated(file.contents);
          const sheet = next.find(name);
          const place = parseCell(at);
          if (!sheet || !place) throw new Error('Write: change SHEET!CELL => VALUE');
          const { cells } = sheet;
          cells.giveOwnFormulas();
          // "3,5" becomes the number 3.5. Only the first comma is replaced, so "1,234,5" isn't a
          // number and stays text; nothing typed empties the cell.
          const number = Number(typed.replace(',', '.'));
          const value = typed === '' ? null : Number.isFinite(number) ? number : typed;
          if (typed.startsWith('=')) enterFormula(next, sheet, place, typed.slice(1));
          else setValue(cells.ensure(place), value);
          new EditBatch(next).finish();
          // This change isn't pushed to `batches`. A later undo of an earlier batch then finds
          // other bytes than that batch left, and puts back its cells one by one.
          await save(next);
          return `${name}!${at} holds ${typed || 'nothing'} now.`;
        },
      },
      undo: {
        takes: '',
        // Forced, so the person's undo goes ahead even where cells have changed since the batch.
        async run() {
          await refresh();
          return JSON.stringify(await undo(true));
        },
      },
    },
  };
}
