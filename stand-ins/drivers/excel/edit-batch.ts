/*
 * Carries out spreadsheet operations one after another on a workbook held in memory and tells what
 * became of its cells. `apply` runs once for each operation, and before a write, a clear or a sort
 * changes a cell, `#touch` keeps what it held at first. Changes that aren't contents of cells go
 * to `others`, and lost things that aren't contents go to `replaced`. `finish` comes last: it
 * calculates the workbook and compares each touched cell with what was kept. `contentsBefore`
 * gives the same kept contents to whoever wants to put them back later.
 */
import type { SpreadsheetOperation } from '../../../src/contract/spreadsheet-driver.ts';
import { OperationFailure } from '../operation-failure.ts';
import {
  areaName,
  type CellArea,
  type CellPlace,
  cellName,
  isInside,
  LAST_COLUMN,
  LAST_ROW,
  parseArea,
  parseCell,
} from './addresses.ts';
import { calculate } from './calculate.ts';
import { addChart, refreshCharts } from './charts.ts';
import { enterFormula } from './enter-formula.ts';
import { checkFormula } from './formulas.ts';
import { shownFormula } from './newer-functions.ts';
import { type CellValue, hasContent, isTrue, setValue } from './sheet-cells.ts';
import { addDropdown, addRule, filterRows } from './sheet-rules.ts';
import { sortRows } from './sort-rows.ts';
import { renameColumns } from './table-names.ts';
import type { Sheet, Workbook } from './workbook.ts';

/**
 * `formula` is the present one with its "=", and is left out for plain values and for cells that
 * changed by calculation alone.
 */
export interface CellChange {
  readonly sheet: string;
  readonly a: string;
  readonly was: CellValue;
  readonly now: CellValue;
  readonly formula?: string;
}

/** What a cell held, a formula before its result. */
export interface CellContent {
  readonly value: CellValue;
  /**
   * Without its "="; null for a cell that holds a plain value or nothing.
   */
  readonly formula: string | null;
}

/**
 * One entry for each cell, however often the batch changes it.
 */
interface Touched {
  /** Only by sorting, which loses nothing. */
  isMoved: boolean;
  readonly sheet: Sheet;
  readonly place: CellPlace;
  readonly before: CellContent;
}

/** The assistant's operations, in a copy of the workbook that nobody else sees yet. */
export class EditBatch {
  readonly #book: Workbook;
  /**
   * By sheet and cell, as in `Ставки!B1`. `finish` builds the same key to look up calculated
   * cells, so both places must spell it alike.
   */
  readonly #touched = new Map<string, Touched>();
  /** What was there and can't be taken back by itself. */
  readonly replaced: string[] = [];
  /** Changes of other things than contents of cells. */
  readonly others: { readonly sheet: string; readonly range: string | null; readonly what: string }[] = [];

  constructor(book: Workbook) {
    this.#book = book;
  }

  /**
   * Throws an `OperationFailure` where an operation can't be done. Nothing here takes back what
   * was changed up to then, so the caller has to drop the workbook after a failure.
   */
  async apply(operation: SpreadsheetOperation): Promise<void> {
    if (operation.op === 'add_sheet') return this.#addSheet(operation.name);
    const sheet = this.#book.find(operation.sheet);
    if (!sheet) throw new OperationFailure('no_such_sheet', `There is no sheet «${operation.sheet}».`);
    if (operation.op === 'write') return this.#write(sheet, operation);
    if (operation.op === 'pivot' || operation.op === 'pivot_edit') {
      throw new OperationFailure('invalid_operation', 'This Excel makes no pivot tables.');
    }
    const area = parseArea(operation.range);
    if (!area) throw new OperationFailure('invalid_operation', `No sheet has the range ${operation.range}.`);
    if (operation.op === 'clear') {
      // The list is complete before the first cell is emptied, so the loop doesn't walk through
      // cells while changing them.
      for (const [place, cell] of [...sheet.cells.filled(area)]) {
        // A cell without content doesn't count as touched, and its lock doesn't stop the clearing
        // of a protected sheet.
        if (!hasContent(cell)) continue;
        this.#touch(sheet, place);
        setValue(cell, null);
      }
      return;
    }
    // From here on a protected sheet refuses the whole operation. Writing and clearing, handled
    // above, fail only at locked cells.
    this.#checkProtection(sheet);
    this.others.push({ sheet: sheet.name, range: operation.range, what: operation.op });
    if (operation.op === 'format') this.#format(sheet, area, operation);
    else if (operation.op === 'sort')
      sortRows(sheet.cells, area, operation, (place) => this.#touch(sheet, place, true));
    else if (operation.op === 'filter') this.#replaces(filterRows(this.#book, sheet, area, operation));
    else if (operation.op === 'dropdown') this.#replaces(addDropdown(sheet, operation));
    else if (operation.op === 'conditional_format') addRule(this.#book, sheet, operation);
    else addChart(this.#book, sheet, area, operation);
  }

  #replaces(what: string | null): void {
    if (what !== null) this.replaced.push(what);
  }

  #addSheet(name: string): void {
    if (this.#book.find(name)) throw new OperationFailure('sheet_exists', `There is a sheet «${name}» already.`);
    // An apostrophe is refused only as the first or last character; one inside the name passes.
    if (/[\\/?*[\]:]|^'|'$/.test(name)) {
      throw new OperationFailure(
        'invalid_operation',
        "A sheet's name can't hold \\ / ? * [ ] : or begin with an apostrophe.",
      );
    }
    this.#book.addSheet(name);
    // Without a range, as the whole sheet is new.
    this.others.push({ sheet: name, range: null, what: 'add_sheet' });
  }

  /**
   * Rows may differ in length. At B2, `[[1, null], [2]]` fills B2 and B3 and leaves C2 alone. Each
   * value is checked just before it is written, so a failure can come after earlier cells have
   * changed.
   */
  #write(sheet: Sheet, { at, rows }: Extract<SpreadsheetOperation, { op: 'write' }>): void {
    const first = parseCell(at);
    if (!first) throw new OperationFailure('invalid_operation', `No sheet has the cell ${at}.`);
    const merged = sheet.cells.merged();
    for (const [down, values] of rows.entries()) {
      for (const [across, value] of values.entries()) {
        // Leaves the cell as it is: "clear" empties cells.
        if (value === null) continue;
        const place = { row: first.row + down, column: first.column + across };
        if (place.row > LAST_ROW || place.column > LAST_COLUMN) {
          throw new OperationFailure('invalid_operation', 'The rows reach over the edge of the sheet.');
        }
        // Of a merged area only the top left cell takes a value. With K9:M9 merged, K9 can be
        // written and L9 is refused with a hint to K9.
        const area = merged.find((one) => isInside(place, one));
        const holder = area && cellName({ row: area.top, column: area.left });
        if (holder && holder !== cellName(place)) {
          const where = `${cellName(place)} is hidden in the merged cell ${areaName(area)}`;
          throw new OperationFailure('invalid_operation', `${where}: write to ${holder}.`);
        }
        this.#touch(sheet, place);
        // A lone "=" stays text, since a formula needs at least one character after it, which may
        // be a line break.
        const formula = typeof value === 'string' && /^=./s.test(value) ? value.slice(1) : null;
        // Throws for a formula that isn't allowed, so it has to come before the formula gets into
        // the cell.
        if (formula !== null) checkFormula(formula);
        if (formula !== null) enterFormula(this.#book, sheet, place, formula);
        // The sign that a text is one isn't part of it.
        else setValue(sheet.cells.ensure(place), typeof value === 'string' ? value.replace(/^'/, '') : value);
      }
    }
  }

  #format(sheet: Sheet, area: CellArea, operation: Extract<SpreadsheetOperation, { op: 'format' }>): void {
    const { op: _, sheet: __, range: ___, ...look } = operation;
    // Counted before the loop, which asks for a cell at each place, empty or not. A1:Z5000 has
    // 130,000 places and is refused.
    if ((area.bottom - area.top + 1) * (area.right - area.left + 1) > MAX_FORMATTED_CELLS) {
      throw new OperationFailure('snapshot_too_large', `One operation formats at most ${MAX_FORMATTED_CELLS} cells.`);
    }
    for (let row = area.top; row <= area.bottom; row += 1) {
      for (let column = area.left; column <= area.right; column += 1) {
        this.#book.looks.change(sheet.cells.ensure({ row, column }), look);
      }
    }
  }

  /** Keeps what a cell held, before the first change of it. */
  #touch(sheet: Sheet, place: CellPlace, isMoved = false): void {
    // Must come before the cell is read or changed: other cells may share its formula, and they
    // would lose it when this one is overwritten.
    sheet.cells.giveOwnFormulas();
    const key = `${sheet.name}!${cellName(place)}`;
    const known = this.#touched.get(key);
    if (known) {
      // Stays true only if each touch was a move. A cell that is both sorted and written, in
      // either order, counts as written. What it held before stays as first kept.
      known.isMoved &&= isMoved;
      return;
    }
    const cell = sheet.cells.cell(place);
    // A lock matters only on a protected sheet. This and the next check come before the cell is
    // recorded, so a refused cell leaves no entry.
    if (this.#book.looks.isLocked(cell)) this.#checkProtection(sheet);
    if (this.#arraysOf(sheet).some((array) => isInside(place, array))) {
      throw new OperationFailure('array_formula', `${cellName(place)} belongs to an array formula.`);
    }
    this.#touched.set(key, {
      sheet,
      place,
      isMoved,
      before: { value: sheet.cells.value(cell), formula: sheet.cells.formula(cell) },
    });
  }

  /**
   * Read once for each sheet, when its first cell is touched, so that a long write doesn't search
   * the sheet for every cell.
   */
  readonly #arrays = new Map<Sheet, readonly CellArea[]>();
  #arraysOf(sheet: Sheet): readonly CellArea[] {
    const known = this.#arrays.get(sheet) ?? [...sheet.cells.arrays()];
    this.#arrays.set(sheet, known);
    return known;
  }

  #checkProtection({ name, cells }: Sheet): void {
    if (isTrue(cells.root.child('sheetProtection')?.get('sheet'))) {
      throw new OperationFailure('sheet_protected', `The sheet «${name}» is protected.`);
    }
  }

  /** Calculates everything. Gives what the batch has written, what of it replaces something, and what came by calculation. */
  finish(): Record<'written' | 'replacing' | 'calculated', readonly CellChange[]> {
    // A batch with neither touched cells nor other changes counts as edited too: `putBack` changes
    // cells directly and then calls `finish` on a new batch just to calculate.
    const isEdited =
      this.#touched.size > 0 || this.others.length === 0 || this.others.some(({ what }) => !ONLY_LOOKS.has(what));
    // Headers of tables may have been overwritten, so formulas must know the new column names
    // before they are calculated. The charts come last, as they keep copies of the results.
    if (isEdited) renameColumns(this.#book);
    const results = calculate(this.#book, isEdited);
    refreshCharts(this.#book);
    const written: CellChange[] = [];
    const replacing: CellChange[] = [];
    for (const { sheet, place, before, isMoved } of this.#touched.values()) {
      const cell = sheet.cells.cell(place);
      const formula = sheet.cells.formula(cell);
      const now = sheet.cells.value(cell);
      // A cell that went from 5 to 7 and back to 5 isn't reported. One with the same formula but
      // another result is.
      if (now === before.value && formula === before.formula) continue;
      const a = cellName(place);
      const change = {
        sheet: sheet.name,
        a,
        was: before.value,
        now,
        ...(formula !== null && { formula: `=${shownFormula(formula)}` }),
      };
      written.push(change);
      // Filling an empty cell replaces nothing, and a sorted cell's content still exists
      // elsewhere.
      if (!isMoved && (before.value !== null || before.formula !== null)) replacing.push(change);
    }
    // Touched cells are left out even if they ended up unchanged, so no cell is reported both as
    // written and as calculated.
    const calculated = results
      .filter(({ sheet, ...place }) => !this.#touched.has(`${sheet}!${cellName(place)}`))
      .map(({ sheet, was, now, ...place }) => ({ sheet, a: cellName(place), was, now }));
    return { written, replacing, calculated };
  }

  /** What the touched cells held before. */
  contentsBefore(): { readonly sheet: string; readonly place: CellPlace; readonly before: CellContent }[] {
    return Array.from(this.#touched.values(), ({ sheet, place, before }) => ({ sheet: sheet.name, place, before }));
  }
}

const MAX_FORMATTED_CELLS = 100_000;
/** They change no result. */
const ONLY_LOOKS: ReadonlySet<string> = new Set(['format', 'conditional_format', 'dropdown', 'chart']);
