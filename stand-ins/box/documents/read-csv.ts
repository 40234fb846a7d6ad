import { placeOfNames } from './row-labels.ts';

export interface CsvTable {
  readonly columns: readonly string[];
  /** Each as long as the columns. */
  readonly rows: readonly (readonly string[])[];
}

interface CsvFile extends CsvTable {
  /** Lines above the table, such as its title. */
  readonly notes: readonly string[];
}

const QUOTED = /"[^"]*"/g;

/** Where several would do, the first: names and numbers have commas of their own. */
const SEPARATORS = ['\t', ';', '|', ','];
const LINES_COMPARED = 50;
/** A line of it alone has one cell. */
const DECIMAL = /^\s*[+−-]?\d+,\d+\s*$/;
/** Tells spreadsheets the separator, and is no line of the table. */
const NAMED_SEPARATOR = /^\s*"?sep=([^\r\n"])"?(?:\r\n?|\n)/i;

function cellPattern(separator: string): RegExp {
  const own = `\\u{${separator.codePointAt(0)?.toString(16)}}`;
  return new RegExp(`(?:"([^"]*(?:""[^"]*)*)"|([^${own}\\r\\n]*))(${own}|\\r\\n?|\\n|$)`, 'uy');
}

/** Empty ones included: a few long lines among many short ones make a huge table. */
export const MOST_CELLS = 20_000_000;

/** A year can be a column's name. */
const FIGURE = /^(?!(?:19|20)\d\d$)[+−–-]?\d[\d\s.,%]*$/;

/** The first line under the title names the columns; null when there is none, or for more cells than can be held. */
export function readCsv(text: string): CsvFile | null {
  const { separator, records } = readRecords(text);
  const first = placeOfNames(records);
  const start = records[first]?.some((cell) => FIGURE.test(cell)) ? 0 : first;
  const [columns, ...rows] = records.slice(start);
  if (!columns) return null;
  const notes = records.slice(0, start).map((cells) => cells.filter((cell) => cell !== '').join(' '));
  const width = rows.reduce((most, { length }) => Math.max(most, length), columns.length);
  if (width * rows.length > MOST_CELLS) return null;
  const filled = (cells: readonly string[]) => Array.from({ length: width }, (_, place) => cells[place] ?? '');
  const table = rows.map(filled);
  // In a Russian table «1,250» is a bit more than one.
  if (separator === ',' && !/[а-я]/i.test(columns.join())) joinThousands(table, width);
  return { notes, columns: filled(columns), rows: table };
}

const THOUSANDS = /^[+-]?[1-9]\d{0,2}(?:,\d{3})+(?:\.\d+)?$/;

function joinThousands(rows: readonly string[][], width: number): void {
  for (let place = 0; place < width; place += 1) {
    const found = rows.filter((row) => row[place]?.includes(','));
    if (!found.every((row) => THOUSANDS.test(row[place]!))) continue;
    for (const row of found) row[place] = row[place]!.replaceAll(',', '');
  }
}

/** The cells of each line that has any. */
function readRecords(text: string) {
  const [line = '', named] = NAMED_SEPARATOR.exec(text) ?? [];
  const separator = named ?? separatorOf(text);
  const cell = cellPattern(separator);
  cell.lastIndex = line.length;
  const records: string[][] = [];
  let record: string[] = [];
  for (let end: string | undefined; end !== ''; ) {
    const [, quoted, plain = '', after = ''] = cell.exec(text) ?? [];
    end = after;
    record.push(quoted?.replaceAll('""', '"') ?? plain);
    if (end === separator) continue;
    if (record.some((value) => value !== '')) records.push(record);
    record = [];
  }
  return { separator, records };
}

/** By which most lines have equally many cells: a title above them has none. */
function separatorOf(text: string): string {
  const lines = text
    .slice(0, 100_000)
    .replace(QUOTED, '')
    .split(/[\r\n]+/, LINES_COMPARED)
    .filter((line) => line.trim() !== '' && !DECIMAL.test(line));
  // «Москва, Ленина 5» under «Адрес» is one cell.
  const isProse = !lines[0]?.includes(',') && !lines.some((line) => /,\S/.test(line));
  const linesAlike = (separator: string) => {
    if (isProse && separator === ',') return 0;
    const counts = new Map<number, number>();
    for (const line of lines) {
      const cells = line.split(separator).length;
      if (cells > 1) counts.set(cells, (counts.get(cells) ?? 0) + 1);
    }
    return Math.max(0, ...counts.values());
  };
  const alike = SEPARATORS.map(linesAlike);
  return SEPARATORS[alike.indexOf(Math.max(...alike))]!;
}
