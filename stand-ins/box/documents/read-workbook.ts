import { setImmediate } from 'node:timers/promises';
import { dateFromSerial, format, getFormatDateInfo } from 'numfmt';
import { parseCell } from '../../drivers/excel/addresses.ts';
import { CellLooks } from '../../drivers/excel/cell-looks.ts';
import { openMainPart } from '../../drivers/files/package-parts.ts';
import { unescapeXml, XmlElement } from '../../drivers/files/xml-tree.ts';
import type { Refused } from './document-blocks.ts';
import { readOfficeFile } from './office-file.ts';
import { type CsvTable, MOST_CELLS } from './read-csv.ts';

/** About four million cells. */
const LONGEST_XML_BYTES = 192 * 1024 * 1024;

export interface DocumentTable extends CsvTable {
  /** Null for a file that is one table. */
  readonly sheet: string | null;
  /** Lines above the table, such as its title. */
  readonly notes: readonly string[];
}

/** Null when the bytes are no such file. */
export type DocumentTables = readonly DocumentTable[] | null | Refused;

/** The sheets of a workbook that hold anything: numbers with a point, dates as 2026-05-31. */
export const readWorkbook = (bytes: Uint8Array): Promise<DocumentTables> =>
  readOfficeFile(bytes, LONGEST_XML_BYTES, async (contents): Promise<DocumentTables> => {
    const { parts, main } = await openMainPart(contents);
    const book = parts.xml(main);
    if (book.name !== 'workbook') return null;
    const textOf = async (part: string | null) => (part && (await parts.bytes(part))?.toString()) || '';
    const stylesPart = parts.related(main, 'styles');
    const startsIn1904 = ['1', 'true'].includes(book.child('workbookPr')?.get('date1904') ?? '');
    const writeNumber = numberWriter(stylesPart ? new CellLooks(parts.xml(stylesPart)) : null, startsIn1904);
    const texts = readTexts(await textOf(parts.related(main, 'sharedStrings')));

    const sheets: DocumentTable[] = [];
    for (const sheet of book.child('sheets')?.elements ?? []) {
      const relation = parts.relations(main).find(({ id }) => id === sheet.get('r:id'));
      // Sheets that are one large chart have no cells.
      if (!relation?.part || relation.type !== 'worksheet') continue;
      const rows = await readRows(await textOf(relation.part), texts, writeNumber);
      const table = withoutTitle(rows);
      if (!table) return { refused: 'too_large' };
      if (rows.length > 0) sheets.push({ sheet: sheet.get('name') ?? '', ...table });
    }
    return sheets;
  });

/** What a tag says of itself, and the text behind it. A tree of all cells would take ten times as long. */
const tagsOf = (markup: string, ...names: readonly string[]) =>
  markup.matchAll(new RegExp(`<(/?)(${names.join('|')})(?=[\\s/>])([^<>]*)>([^<]*)`, 'g'));
const PLACE = /\sr="([^"]*)"/;
const TYPE = /\st="([^"]*)"/;
const LOOK = /\ss="([^"]*)"/;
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

/** With gaps where it has no cells. */
type SparseRow = string[];
/** Others get their answers in between. */
const ROWS_A_STEP = 5000;

/** The rows with anything in them. */
async function readRows(sheet: string, texts: readonly string[], writeNumber: NumberWriter): Promise<SparseRow[]> {
  const rows: SparseRow[] = [];
  let row: SparseRow = [];
  let cell = '';
  let content = '';
  for (const [, end, name, looks = '', text = ''] of tagsOf(sheet, 'row', 'c', 'v', 't')) {
    if (name === 'row') {
      if (row.length > 0) rows.push(row);
      row = [];
      if (rows.length % ROWS_A_STEP === 0) await setImmediate();
    } else if (name !== 'c') content += end ? '' : text;
    else if (!end) {
      cell = looks;
      content = '';
    } else if (content !== '') {
      const value = readCell(TYPE.exec(cell)?.[1] ?? 'n', content);
      const place = parseCell(PLACE.exec(cell)?.[1] ?? '');
      if (value !== '') row[place ? place.column - 1 : row.length] = value;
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

/** Lines above the table that fill one cell are no names of columns. Null for more cells than can be held. */
function withoutTitle(rows: readonly SparseRow[]): Omit<DocumentTable, 'sheet'> | null {
  const filled = rows.map((row) => Object.keys(row).map(Number));
  const first = Math.max(
    filled.findIndex(({ length }) => length > 1),
    0,
  );
  const used = [...new Set(filled.slice(first).flat())].sort((one, other) => one - other);
  if (used.length * rows.length > MOST_CELLS) return null;
  const [columns = [], ...others] = rows.slice(first).map((row) => used.map((column) => row[column] ?? ''));
  return { notes: rows.slice(0, first).flat(), columns, rows: others };
}
