import { setImmediate } from 'node:timers/promises';
import { dateFromSerial, format, getFormatDateInfo } from 'numfmt';
import { type CellArea, parseArea, parseCell } from '../../drivers/excel/addresses.ts';
import { openCalculated } from '../../drivers/excel/calculate.ts';
import { CellLooks } from '../../drivers/excel/cell-looks.ts';
import { isCalculatedWhenOpened } from '../../drivers/excel/workbook.ts';
import { withBareElements } from '../../drivers/files/bare-elements.ts';
import { openMainPart } from '../../drivers/files/package-parts.ts';
import { parseXml, unescapeXml, XmlElement } from '../../drivers/files/xml-tree.ts';
import type { Refused } from './document-blocks.ts';
import { readOfficeFile } from './office-file.ts';
import { type CsvTable, MOST_CELLS } from './read-csv.ts';
import { placeOfNames } from './row-labels.ts';

/** About four million cells. */
const LONGEST_XML_BYTES = 192 * 1024 * 1024;

export interface DocumentTable extends CsvTable {
  /** Null for a file that is one table. */
  readonly sheet: string | null;
  /** Lines above the table, such as its title. */
  readonly notes: readonly string[];
  /** How many of the rows are hidden in the workbook, by a filter or by hand. */
  readonly hidden?: number;
  /** Rows of nothing but sums, with no word that says so. */
  readonly sums?: CsvTable['rows'];
  /** The places of the columns with which another table begins beside the first. */
  readonly besides?: readonly number[];
}

/** Null when the bytes are no such file. */
export type DocumentTables = readonly DocumentTable[] | null | Refused;

/** The sheets of a workbook that hold anything: numbers with a point, dates as 2026-05-31. */
export const readWorkbook = (bytes: Uint8Array): Promise<DocumentTables> =>
  readOfficeFile(bytes, LONGEST_XML_BYTES, async (contents): Promise<DocumentTables> => {
    const { parts, main } = await openMainPart(contents);
    const textOf = async (part: string | null) =>
      withBareElements((part && (await parts.bytes(part))?.toString()) || '');
    const book = parseXml(await textOf(main)).root;
    if (book.name !== 'workbook') return null;
    const styles = await textOf(parts.related(main, 'styles'));
    const startsIn1904 = ['1', 'true'].includes(book.child('workbookPr')?.get('date1904') ?? '');
    const writeNumber = numberWriter(styles ? new CellLooks(parseXml(styles).root) : null, startsIn1904);
    const texts = readTexts(await textOf(parts.related(main, 'sharedStrings')));

    const found: {
      readonly name: string;
      readonly isVisible: boolean;
      readonly part: string;
      readonly written: string;
    }[] = [];
    for (const sheet of book.child('sheets')?.elements ?? []) {
      const relation = parts.relations(main).find(({ id }) => id === sheet.get('r:id'));
      // Sheets that are one large chart have no cells.
      if (!relation?.part || relation.type !== 'worksheet') continue;
      found.push({
        name: sheet.get('name') ?? '',
        isVisible: (sheet.get('state') ?? 'visible') === 'visible',
        part: relation.part,
        written: await textOf(relation.part),
      });
    }
    const calculated = await calculatedSheets(
      contents,
      found.map((sheet) => sheet.written),
      isCalculatedWhenOpened(book),
    );

    const sheets: DocumentTable[] = [];
    for (const { name, isVisible, part, written: stored } of found) {
      const markup = calculated.get(part) ?? stored;
      const rows = await readRows(markup, texts, writeNumber);
      const table = withoutTitle(rows, mergedCells(markup));
      if (!table) return { refused: 'too_large' };
      if (rows.length > 0) sheets.push({ sheet: name, ...table, ...(!isVisible && { hidden: table.rows.length }) });
    }
    return sheets;
  });

/** A formula whose result the program that has written it has left to Excel. */
const WITHOUT_RESULT =
  /<c(?![^<>]*\st="str")(?:\s[^<>]*)?>\s*<f(?:\s[^<>]*)?(?:\/>|>[^<]*<\/f>)\s*(?:<v\s*\/>|<v>\s*<\/v>)?\s*<\/c>/;
/** Programs that can't calculate store zeros. */
const TRUE_RESULT = /(?:<\/f>|<f(?:\s[^<>]*)?\/>)\s*<v>(?!0?<)/;
/** The calculation needs a tree of all cells, too. */
const LONGEST_CALCULATED_CHARS = 32 * 1024 * 1024;

/** The parts with the sheets, by their names, where results have to be calculated first. */
async function calculatedSheets(
  contents: Buffer,
  sheets: readonly string[],
  isCalculatedLater: boolean,
): Promise<ReadonlyMap<string, string>> {
  const chars = sheets.reduce((sum, { length }) => sum + length, 0);
  const isOutdated = isCalculatedLater && !sheets.some((sheet) => TRUE_RESULT.test(sheet));
  if (chars > LONGEST_CALCULATED_CHARS || !(isOutdated || sheets.some((sheet) => WITHOUT_RESULT.test(sheet))))
    return new Map();
  const book = await openCalculated(contents);
  return new Map(book.sheets.map(({ part, cells }) => [part, cells.root.toString()]));
}

/** What a tag says of itself, and the text behind it. A tree of all cells would take ten times as long. */
const tagsOf = (markup: string, ...names: readonly string[]) =>
  markup.matchAll(new RegExp(`<(/?)(${names.join('|')})(?=[\\s/>])([^<>]*)>([^<]*)`, 'g'));
const PLACE = /\sr="([^"]*)"/;
const TYPE = /\st="([^"]*)"/;
const LOOK = /\ss="([^"]*)"/;
const SUM = /^(?:SUM|SUBTOTAL)\([^()!]*\)$/i;
const HIDDEN = /\shidden="(?:1|true)"/;
const written = (markup: string) => unescapeXml(markup).replaceAll('_x000D_', '').trim();

/** The texts that cells share, by their numbers. */
function readTexts(markup: string): string[] {
  const texts: string[] = [];
  let text = '';
  // What says how a word is read isn't part of it.
  let isReading = false;
  for (const [, end, name, looks = '', content] of tagsOf(markup, 'si', 't', 'rPh')) {
    if (name === 'rPh') isReading = !end;
    else if (name === 't') text += end || isReading ? '' : content;
    else if (end || looks.endsWith('/')) {
      texts.push(written(text));
      text = '';
    }
  }
  return texts;
}

interface SheetRow {
  /** From 1. */
  readonly number: number;
  /** With gaps where it has none. */
  readonly cells: string[];
  readonly isHidden: boolean;
  /** Nothing but what formulas have summed up. */
  readonly isSum: boolean;
}
/** Others get their answers in between. */
const ROWS_A_STEP = 5000;

/** The rows with anything in them. */
async function readRows(sheet: string, texts: readonly string[], writeNumber: NumberWriter): Promise<SheetRow[]> {
  const rows: SheetRow[] = [];
  let number = 0;
  let cells: string[] = [];
  let isHidden = false;
  let isSum = true;
  let formula = '';
  let column = 0;
  let cell = '';
  let content = '';
  for (const [, end, name, looks = '', text = ''] of tagsOf(sheet, 'row', 'c', 'f', 'v', 't')) {
    if (name === 'row') {
      if (cells.length > 0) rows.push({ number, cells, isHidden, isSum });
      isHidden = HIDDEN.test(looks);
      isSum = true;
      cells = [];
      column = 0;
      if (rows.length % ROWS_A_STEP === 0) await setImmediate();
    } else if (name === 'f') formula += end ? '' : text;
    else if (name !== 'c') content += end ? '' : text;
    else if (!end) {
      cell = looks;
      content = '';
      formula = '';
      // Some programs don't say where a cell stands: it follows the one before it, even an empty one.
      const place = parseCell(PLACE.exec(cell)?.[1] ?? '');
      column = place?.column ?? column + 1;
      number = place?.row ?? number;
    } else if (content !== '') {
      const value = readCell(TYPE.exec(cell)?.[1] ?? 'n', content);
      if (value === '') continue;
      cells[column - 1] = value;
      isSum &&= SUM.test(formula);
    }
  }
  return rows;

  function readCell(type: string, value: string): string {
    if (type === 's') return texts[Number(value)] ?? '';
    if (type === 'b') return String(value === '1' || value === 'true');
    return type === 'n' ? writeNumber(Number(value), LOOK.exec(cell)?.[1] ?? '0') : written(value);
  }
}

type NumberWriter = (value: number, look: string) => string;

const DAYS_TO_1904 = 1462;
const LAST_DAY = 2_958_465;

function numberWriter(looks: CellLooks | null, startsIn1904: boolean): NumberWriter {
  const known = new Map<string, { readonly code: string; readonly type: string }>();
  const formatOf = (look: string) => {
    const code = looks?.formatOf(new XmlElement('c').set('s', look)) ?? '';
    const found = { code, type: getFormatDateInfo(code).type };
    known.set(look, found);
    return found;
  };
  return (value, look) => {
    const { code, type } = known.get(look) ?? formatOf(look);
    if (type === 'time') return format(code, value, { locale: 'ru' });
    const days = value + (startsIn1904 ? DAYS_TO_1904 : 0);
    if (type === 'none' || days < 0 || days > LAST_DAY) return plainNumber(value);
    const [year, month, day, ...time] = dateFromSerial(days).map((part) => String(part).padStart(2, '0'));
    return `${year}-${month}-${day}${type === 'datetime' ? ` ${time.join(':')}` : ''}`;
  };
}

/** As many digits as Excel counts with. */
function plainNumber(value: number): string {
  const text = String(Number(value.toPrecision(15)));
  return text.includes('e') ? value.toFixed(20).replace(/\.?0+$/, '') : text;
}

/** Cells that are one to whoever looks at them. */
function mergedCells(sheet: string): CellArea[] {
  const start = sheet.lastIndexOf('<mergeCells');
  const found = start < 0 ? [] : sheet.slice(start).matchAll(/<mergeCell\s[^>]*?ref="([^"]+)"/g);
  return [...found].flatMap(([, area = '']) => parseArea(area) ?? []);
}

/** Null for more cells than can be held. */
function withoutTitle(rows: readonly SheetRow[], merged: readonly CellArea[]): Omit<DocumentTable, 'sheet'> | null {
  const filled = rows.map(({ cells }) => Object.keys(cells).map(Number));
  const first = placeOfNames(rows.map(({ cells }) => Object.values(cells)));
  const used = [...new Set(filled.slice(first).flat())].sort((one, other) => one - other);
  if (used.length * rows.length > MOST_CELLS) return null;
  const table = rows.slice(first);
  const names = table.slice(0, headerLength(table, merged)).map((row) => withMerged(row, merged));
  const records = table.slice(names.length);
  fillDown(records, merged);
  const read = records.map(({ cells }) => used.map((column) => cells[column] ?? ''));
  return {
    notes: rows.slice(0, first).flatMap(({ cells }) => cells),
    columns: used.map((column) => [...new Set(names.map((cells) => cells[column]))].filter(Boolean).join(' ')),
    rows: read,
    sums: read.filter((_, place) => records[place]?.isSum),
    hidden: records.filter(({ isHidden }) => isHidden).length,
    besides: besidesOf(used, table[0], merged),
  };
}

/** A day is none. */
const FIGURE = /^(?!\d{4}-\d\d-\d\d)[\d\s.,%+−–-]*$/;

/** What is merged over several rows names a group, and holds for each of them. A number counts once. */
function fillDown(rows: readonly SheetRow[], merged: readonly CellArea[]): void {
  const byNumber = new Map(merged.length > 0 ? rows.map((row) => [row.number, row]) : []);
  const lastRow = rows.at(-1)?.number ?? 0;
  for (const { top, bottom, left } of merged) {
    const text = byNumber.get(top)?.cells[left - 1] ?? '';
    if (FIGURE.test(text)) continue;
    for (let number = top + 1; number <= Math.min(bottom, lastRow); number += 1) {
      const cells = byNumber.get(number)?.cells;
      if (cells) cells[left - 1] = text;
    }
  }
}

/** Behind an empty column that no merged cell covers, a column with a name begins another table. */
function besidesOf(used: readonly number[], header: SheetRow | undefined, merged: readonly CellArea[]): number[] {
  const isCovered = (column: number) => merged.some(({ left, right }) => left < column && column <= right);
  return Array.from(used.keys()).filter((place) => {
    const column = used[place]!;
    return place > 0 && column - used[place - 1]! > 1 && header?.cells[column] !== undefined && !isCovered(column);
  });
}

/** Names stand in several rows where one spans columns with names of their own, and another has no such ones below. */
function headerLength([header, ...rows]: readonly SheetRow[], merged: readonly CellArea[]): number {
  const spans = merged.filter(({ top }) => top === header?.number);
  const last = Math.max(...spans.map(({ bottom }) => bottom));
  const hasGroups = spans.some(({ left, right, bottom }) => right > left && bottom < last);
  return 1 + (hasGroups ? rows.filter(({ number }) => number <= last).length : 0);
}

/** A row of names, where each stands over all of its columns. */
function withMerged({ number, cells }: SheetRow, merged: readonly CellArea[]): string[] {
  const names = [...cells];
  for (const { top, left, right } of merged) {
    if (top === number) for (let column = left; column < right; column += 1) names[column] = cells[left - 1] ?? '';
  }
  return names;
}
