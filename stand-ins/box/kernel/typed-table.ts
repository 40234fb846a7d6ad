import type { ArtifactRecordColumn } from '../../../src/contract/artifacts.ts';
import { isBlankAmount } from '../../../src/dashboard-spec/tables/amounts.ts';
import { columnsOf, typedRows } from '../dashboards/inline-tables.ts';
import type { Cell } from '../dashboards/table.ts';
import { typedCell } from '../dashboards/typed-cells.ts';
import type { CsvTable } from '../documents/read-csv.ts';

/** No code: those begin with a zero or are longer than numbers that anybody counts. */
const PLAIN_NUMBER = /^[+\-−]?(?:0|[1-9]\d{0,14}|[1-9]\d{0,2}(?:[ \u00a0\u202f]\d{3})+)(?:[.,]\d+)?$/;
const RUSSIAN_MOMENT = /^(\d\d)\.(\d\d)\.(\d{4})( \d\d:\d\d(?::\d\d)?)?$/;

const PERCENT = /\d\s*%$/;
const FRACTION = /^-?0?[.,]\d+$/;

/** What a workbook shows in place of a result, in English or in Russian. */
const FAILED_FORMULA = /^#(?:DIV\/0|N\/A|NAME|NULL|NUM|REF|VALUE|ДЕЛ\/0|Н\/Д|ИМЯ|ПУСТО|ЧИСЛО|ССЫЛКА|ЗНАЧ)[!?]?$/;

/** What the texts of a column may all be; null for one that isn't. */
const READERS: readonly ((text: string) => string | number | null)[] = [
  (text) => (PLAIN_NUMBER.test(text) ? typedCell('number', text) : null),
  (text) => {
    const [, day, month, year, time = ''] = RUSSIAN_MOMENT.exec(text) ?? [];
    return day ? typedCell(time ? 'timestamp' : 'date', `${year}-${month}-${day}${time}`) : null;
  },
];

export interface TypedColumn extends ArtifactRecordColumn {
  readonly cells: readonly Cell[];
}

/** Types the columns of a table that knows only texts, as the organisation's dashboards do. */
export function* typedTable({ columns, rows }: CsvTable): Generator<undefined, TypedColumn[]> {
  const typed: TypedColumn[] = [];
  for (const [place, name] of distinctNames(columns).entries()) {
    const texts = rows.map((row) => row[place] ?? '');
    // In one column «20%» can't be twenty and 0.2 a fifth.
    const isMixed = texts.some((text) => PERCENT.test(text)) && texts.some((text) => FRACTION.test(text));
    const table = {
      columns: [isMixed ? { name, type: 'string' as const } : { name }],
      rows: readTexts(texts).map((cell) => [cell]),
    };
    yield;
    const [column] = columnsOf(table);
    yield;
    if (column) typed.push({ ...column, cells: typedRows(table, [column]).flat() });
    yield;
  }
  return typed;
}

function readTexts(texts: readonly string[]): readonly (string | number)[] {
  for (const reader of READERS) {
    const values: (string | number)[] = [];
    for (const text of texts) {
      const value = isBlankAmount(text) || FAILED_FORMULA.test(text) ? '' : reader(text.trim());
      if (value === null) break;
      values.push(value);
    }
    if (values.length === texts.length && values.some((value) => value !== '')) return values;
  }
  return texts;
}

/** A column is found by its name. */
export function distinctNames(names: readonly string[]): string[] {
  const taken = new Set<string>();
  return names.map((given, place) => {
    const name = given.trim() || `column ${place + 1}`;
    let free = name;
    for (let n = 2; taken.has(free); n += 1) free = `${name} (${n})`;
    taken.add(free);
    return free;
  });
}
