import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { initSync, Model } from '@ironcalc/wasm';
import { isJsonObject } from '../../../src/contract/json-object.ts';
import { areaName, type CellPlace, isInside, LAST_COLUMN, LAST_ROW, parseArea } from './addresses.ts';
import { isDynamic, spread } from './array-formulas.ts';
import { rewrite } from './formulas.ts';
import { isExcelFunction, withoutPrefix } from './newer-functions.ts';
import { type CellValue, ERRORS, isError, setValue } from './sheet-cells.ts';
import { withAreas } from './table-references.ts';
import { openWorkbook, type Sheet, type Workbook } from './workbook.ts';

/** The calculation's numbers for kinds of results. */
const NUMBER = 1;
const TRUTH = 4;
const ERROR = 16;
/** As many digits as Excel shows of a number. */
const ALL_DIGITS = '0.00000000000000E+00';
/** Others are shown with fewer digits than they have, or as dates. */
const WHOLE_NUMBER = /^-?\d{1,15}$/;
/** Says that the calculation doesn't know a function or a name, which Excel may know. */
const UNKNOWN = /^#(NAME\?|N\/IMPL!|ERROR!)$/;
/** What rests on a result that only Excel can give is left to Excel, too. */
const LEFT_TO_EXCEL = /^#(N\/IMPL!|ERROR!)$/;

export interface Recalculated extends CellPlace {
  readonly sheet: string;
  readonly was: CellValue;
  readonly now: CellValue;
}

let isReady = false;

/** Opens a workbook as Excel does: where a program has stored formulas without their results, or with old ones, these are there, too. */
export async function openCalculated(contents: Buffer): Promise<Workbook> {
  const book = await openWorkbook(contents);
  try {
    const isOutdated = book.isCalculatedWhenOpened && !book.sheets.some(({ cells }) => cells.hasTrueResults());
    if (isOutdated || book.sheets.some(({ cells }) => cells.lacksResults())) calculate(book, isOutdated);
  } catch {
    // It can be read without them, as it is stored.
  }
  return book;
}

/**
 * Brings the results of all formulas up to date. What can't be computed is left to Excel: until it opens the file, the last
 * result stays where it can't have changed.
 */
export function calculate(book: Workbook, isEdited = true): Recalculated[] {
  const { sheets, names } = book;
  if (!sheets.some(({ cells }) => cells.hasFormulas())) return [];
  if (!isReady) {
    const place = createRequire(import.meta.url).resolve('@ironcalc/wasm');
    initSync({ module: readFileSync(place.replace(/wasm\.js$/, 'wasm_bg.wasm')) });
    isReady = true;
  }
  const { timeZone } = Intl.DateTimeFormat().resolvedOptions();
  const model = new Model('book', 'en', timeZone, 'en');
  try {
    // Otherwise each cell would calculate everything anew.
    model.pauseEvaluation();
    sheets.forEach((sheet, index) => {
      if (index > 0) model.newSheet();
      model.renameSheet(index, sheet.name);
    });
    // It takes no Cyrillic names.
    const numbered = new Map<string, string>();
    for (const [name, meaning] of names) {
      const own = `n_${numbered.size + 1}`;
      try {
        model.newDefinedName(own, null, meaning);
        numbered.set(name.toLowerCase(), own);
      } catch {
        // Areas to print and other names that no formula uses.
      }
    }
    return calculateWith(model, book, numbered, isEdited);
  } finally {
    model.free();
  }
}

interface Computed {
  /** The sheet's place in the model. */
  readonly index: number;
  readonly sheet: Sheet;
  readonly place: CellPlace;
  readonly last: CellValue;
}

function calculateWith(
  model: Model,
  book: Workbook,
  names: ReadonlyMap<string, string>,
  isEdited: boolean,
): Recalculated[] {
  const { sheets } = book;
  const tables = book.tables();
  const formulas: Computed[] = [];
  const filtered = sheets.filter((sheet) => book.isFiltered(sheet)).map(({ name }) => name.toLowerCase());
  sheets.forEach((sheet, index) => {
    const arrays = [...sheet.cells.arrays()];
    for (const row of sheet.cells.hiddenRows()) model.setRowsHidden(index, row, row, true);
    for (const [place, cell] of sheet.cells.filled()) {
      const { row, column } = place;
      const value = sheet.cells.value(cell);
      const formula = sheet.cells.formula(cell);
      const isSpilled = arrays.some((area) => isInside(place, area));
      if (formula !== null || isSpilled) formulas.push({ index, sheet, place, last: value });
      if (formula === null) {
        if (!isSpilled && value !== null) model.setUserInput(index, row, column, asTyped(value, isError(cell)));
        continue;
      }
      const area = cell.child('f')?.get('t') === 'array' ? parseArea(cell.child('f')?.get('ref') ?? '') : null;
      const named = withAreas(formula, tables, { sheet: sheet.name, ...place });
      const { text } = spread(readable(named, names), area !== null || value === null, value !== null);
      const written = `=${withoutFiltered(text, sheet.name, filtered)}`;
      if (area) {
        model.setUserArrayFormula(index, row, column, area.right - area.left + 1, area.bottom - area.top + 1, written);
      } else model.setUserInput(index, row, column, written);
    }
  });
  model.evaluate();

  const isUnknown = ({ index, place: { row, column }, last }: Computed) =>
    model.getCellType(index, row, column) === ERROR &&
    UNKNOWN.test(model.getFormattedCellValue(index, row, column)) &&
    !(typeof last === 'string' && ERRORS.test(last));
  const textOf = ({ sheet, place }: Computed) => sheet.cells.formula(sheet.cells.cell(place)) ?? '';
  const keepLast = (cells: readonly Computed[]) => {
    for (const cell of cells) {
      const { index, place, last } = cell;
      const isOld = last === null || (isEdited && restsOnCells(textOf(cell)));
      model.setUserInput(index, place.row, place.column, isOld ? '#N/IMPL!' : asTyped(last, false));
    }
    if (cells.length > 0) model.evaluate();
  };
  // With the last results in place of what can't be computed, everything that rests on them can.
  const unknown = formulas.filter(isUnknown);
  const missing = missingFunctions(model, unknown.map(textOf));
  const isLeft = (cell: Computed) => {
    const lacking = functionsIn(textOf(cell)).filter((name) => missing.has(name));
    return lacking.length > 0 && (cell.last !== null || lacking.every(isExcelFunction));
  };
  keepLast(unknown.filter(isLeft));
  keepLast(unknown.filter((cell) => cell.last !== null && isUnknown(cell)));
  if (unknown.length > 0) book.calculateWhenOpened();

  const changed: Recalculated[] = [];
  for (const { index, sheet, place, last } of [...formulas]) {
    if (last !== null) continue;
    for (const spilled of spill(model, index, sheet, place))
      formulas.push({ index, sheet, place: spilled, last: null });
  }
  for (const { index, sheet, place, last } of formulas) {
    const now = resultOf(model, index, place);
    const cell = sheet.cells.cell(place);
    if (!cell || isSame(now, last)) continue;
    setValue(cell, now, sheet.cells.formula(cell));
    changed.push({ sheet: sheet.name, ...place, was: last, now });
  }
  return changed;
}

/** What Excel keeps of pivot tables and of other workbooks. */
const FROM_ELSEWHERE =
  /GETPIVOTDATA\([^()]*\)|(?:'(?:[^']|'')*\[\d+\](?:[^']|'')*'|\[\d+\][\p{L}\p{N}_.]*)!\$?[\p{L}_][\p{L}\p{N}_.$]*(?::\$?[A-Z]{1,3}\$?\d*)?/giu;

/** Whether a formula can have another result than before the last change. */
function restsOnCells(formula: string): boolean {
  let rests = false;
  rewrite(formula.replace(FROM_ELSEWHERE, '0'), (part, next) => {
    rests ||= next !== '(' && !/^(?:TRUE|FALSE)$/i.test(part);
    return part;
  });
  return rests;
}

const functionsIn = (formula: string) =>
  Array.from(formula.matchAll(/([\p{L}_][\p{L}\p{N}_.]*)\s*\(/gu), ([, name = '']) =>
    withoutPrefix(name).toUpperCase(),
  );

/** Texts, and the sign that makes numbers of truths. The calculation takes it for nothing before several at once. */
const MADE_NUMBERS = /"(?:[^"]|"")*"|(^|[(,=<>*+&])(\s*)--(?=[^-])/g;
const ASCII = /^[\0-\x7f]*$/;

/** Gives names that the calculation can't read others that it can, and leaves out what only the file needs. */
function readable(formula: string, names: ReadonlyMap<string, string>): string {
  const declared = new Map<string, string>();
  const written = formula.replace(MADE_NUMBERS, (part, before?: string, blank = '') =>
    before === undefined ? part : `${before}${blank}1*`,
  );
  return rewrite(written, (part, next) => {
    if (/^_xlpm\./i.test(part)) {
      const key = part.toLowerCase();
      declared.set(key, declared.get(key) ?? `l_${declared.size + 1}`);
      return declared.get(key)!;
    }
    if (next === '(' || next === '!') return withoutPrefix(part);
    return names.get(part.toLowerCase()) ?? (ASCII.test(part) || next === '[' ? part : 'n_0');
  });
}

const SUBTOTAL = /"(?:[^"]|"")*"|\bSUBTOTAL\(\s*(\d{1,2})\s*,/gi;
const NAMED_SHEETS = /(?:'((?:[^']|'')+)'|([\p{L}_][\p{L}\p{N}_.]*))!/gu;

/** Rows that a filter hides never count. The calculation leaves hidden rows out only where it is told to. */
function withoutFiltered(formula: string, sheet: string, filtered: readonly string[]): string {
  if (filtered.length === 0 || !/SUBTOTAL/i.test(formula)) return formula;
  const named = Array.from(
    formula.matchAll(NAMED_SHEETS),
    ([, quoted, plain]) => quoted?.replaceAll("''", "'") ?? plain,
  );
  if (![...named, ...(named.length > 0 ? [] : [sheet])].some((name) => filtered.includes((name ?? '').toLowerCase())))
    return formula;
  return formula.replace(SUBTOTAL, (part, kind) => (kind ? `SUBTOTAL(${100 + Number(kind)},` : part));
}

/** Those that the calculation doesn't have. They are tried in the last cells of the first sheet. */
function missingFunctions(model: Model, formulas: readonly string[]): ReadonlySet<string> {
  const names = [...new Set(formulas.flatMap(functionsIn))];
  const row = (place: number) => LAST_ROW - place;
  for (const [place, name] of names.entries()) model.setUserInput(0, row(place), LAST_COLUMN, `=${name}()`);
  if (names.length > 0) model.evaluate();
  const missing = names.filter((_, place) => model.getFormattedCellValue(0, row(place), LAST_COLUMN) === '#NAME?');
  if (names.length > 0) model.rangeClearContents(0, row(names.length - 1), LAST_COLUMN, LAST_ROW, LAST_COLUMN);
  return new Set(missing);
}

/** The other cells that a formula fills, which says so in the file from then on. */
function spill(model: Model, index: number, { cells }: Sheet, { row, column }: CellPlace): CellPlace[] {
  const formula = cells.cell({ row, column })?.child('f');
  if (!formula || formula.get('t') === 'array') return [];
  const structure: unknown = model.getCellArrayStructure(index, row, column);
  const size = isJsonObject(structure) ? structure.DynamicAnchor : null;
  const [width, height] = Array.isArray(size) ? size.map(Number) : [1, 1];
  const area = { top: row, left: column, bottom: row + (height ?? 1) - 1, right: column + (width ?? 1) - 1 };
  const others: CellPlace[] = [];
  for (let down = area.top; down <= area.bottom; down += 1) {
    for (let across = area.left; across <= area.right; across += 1) {
      if (down === row && across === column) continue;
      cells.ensure({ row: down, column: across });
      others.push({ row: down, column: across });
    }
  }
  if (others.length > 0 || isDynamic(formula.text)) formula.set('t', 'array').set('ref', areaName(area));
  return others;
}

/** Everything is read as if the person had typed it: texts need a sign that they are texts. */
function asTyped(value: CellValue, isErrorValue: boolean): string {
  if (typeof value === 'string') return isErrorValue ? value : `'${value}`;
  return String(value).toUpperCase();
}

function resultOf(model: Model, sheet: number, { row, column }: CellPlace): CellValue {
  const type = model.getCellType(sheet, row, column);
  const shown = model.getFormattedCellValue(sheet, row, column);
  if (type === TRUTH) return shown === 'TRUE';
  if (type === ERROR && LEFT_TO_EXCEL.test(shown)) return null;
  // Excel shows this where a formula needs its own result.
  if (shown === '#CIRC!') return 0;
  if (type !== NUMBER) return type === ERROR && !ERRORS.test(shown) ? '#NAME?' : shown;
  if (WHOLE_NUMBER.test(shown)) return Number(shown);
  model.updateRangeStyle({ sheet, row, column, width: 1, height: 1 }, 'num_fmt', ALL_DIGITS);
  return Number(model.getFormattedCellValue(sheet, row, column));
}

/** The last digits depend on who has calculated. */
function isSame(one: CellValue, other: CellValue): boolean {
  if (typeof one !== 'number' || typeof other !== 'number') return one === other;
  return Math.abs(one - other) <= Math.max(Math.abs(one), Math.abs(other)) * 1e-14;
}
