export interface CsvTable {
  readonly columns: readonly string[];
  /** Each as long as the columns. */
  readonly rows: readonly (readonly string[])[];
}

const QUOTED = /"[^"]*"/g;

/** The first stands for all where none is found. */
const SEPARATORS = [',', ';', '\t', '|'];
/** Tells spreadsheets the separator, and is no line of the table. */
const NAMED_SEPARATOR = /^\s*"?sep=([^\r\n"])"?(?:\r\n?|\n)/i;

function cellPattern(separator: string): RegExp {
  const own = `\\u{${separator.codePointAt(0)?.toString(16)}}`;
  return new RegExp(`(?:"([^"]*(?:""[^"]*)*)"|([^${own}\\r\\n]*))(${own}|\\r\\n?|\\n|$)`, 'uy');
}

/** Empty ones included: a few long lines among many short ones make a huge table. */
export const MOST_CELLS = 20_000_000;

/** The first line names the columns; null when there is none, or for more cells than can be held. */
export function readCsv(text: string): CsvTable | null {
  const [columns, ...rows] = readRecords(text);
  if (!columns) return null;
  const width = rows.reduce((most, { length }) => Math.max(most, length), columns.length);
  if (width * rows.length > MOST_CELLS) return null;
  const filled = (cells: readonly string[]) => Array.from({ length: width }, (_, place) => cells[place] ?? '');
  return { columns: filled(columns), rows: rows.map(filled) };
}

/** The cells of each line that has any. */
function readRecords(text: string): string[][] {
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
  return records;
}

function separatorOf(text: string): string {
  const [head = ''] = text
    .trimStart()
    .replace(QUOTED, '')
    .split(/[\r\n]/, 1);
  const count = (separator: string) => head.split(separator).length;
  return SEPARATORS.reduce((most, separator) => (count(separator) > count(most) ? separator : most));
}
