import { strToU8, zipSync } from 'fflate';
import { parquetWriteBuffer } from 'hyparquet-writer';
import type { ArtifactRecordColumn } from '../../../src/contract/artifacts.ts';
import { escapeHtml } from '../../../src/shared/escape-html.ts';
import type { Cell, Table } from './table.ts';

const DECLARATION = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';
export const SHEET_NAME = 'Записи';
const OPEN_XML = 'http://schemas.openxmlformats.org';
const MAIN = `${OPEN_XML}/spreadsheetml/2006/main`;
const RELATIONS = `${OPEN_XML}/package/2006/relationships`;
const OFFICE_RELATIONS = `${OPEN_XML}/officeDocument/2006/relationships`;
const SPREADSHEET = 'application/vnd.openxmlformats-officedocument.spreadsheetml';

const relations = (...targets: readonly (readonly [kind: string, target: string])[]) => {
  const each = targets.map(
    ([kind, target], place) =>
      `<Relationship Id="r${place + 1}" Type="${OFFICE_RELATIONS}/${kind}" Target="${target}"/>`,
  );
  return `<Relationships xmlns="${RELATIONS}">${each.join('')}</Relationships>`;
};

/** The looks of cells, by their numbers in the workbook. Its reader writes days in the way of their own country. */
const LOOKS = { date: 1, timestamp: 2 } as const;
const DAYS_AND_MOMENTS = [0, 14, 22].map((format) => `<xf numFmtId="${format}" applyNumberFormat="1"/>`).join('');

/** The parts that every workbook of one sheet has. */
const FRAME = {
  '[Content_Types].xml': `<Types xmlns="${OPEN_XML}/package/2006/content-types">
    <Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>
    <Override PartName="/xl/workbook.xml" ContentType="${SPREADSHEET}.sheet.main+xml"/>
    <Override PartName="/xl/worksheets/sheet1.xml" ContentType="${SPREADSHEET}.worksheet+xml"/>
    <Override PartName="/xl/styles.xml" ContentType="${SPREADSHEET}.styles+xml"/>
  </Types>`,
  '_rels/.rels': relations(['officeDocument', 'xl/workbook.xml']),
  'xl/workbook.xml': `<workbook xmlns="${MAIN}" xmlns:r="${OFFICE_RELATIONS}">
    <sheets><sheet name="${SHEET_NAME}" sheetId="1" r:id="r1"/></sheets>
  </workbook>`,
  'xl/_rels/workbook.xml.rels': relations(['worksheet', 'worksheets/sheet1.xml'], ['styles', 'styles.xml']),
  'xl/styles.xml': `<styleSheet xmlns="${MAIN}">
    <fonts><font/></fonts><fills><fill/></fills><borders><border/></borders>
    <cellStyleXfs><xf/></cellStyleXfs><cellXfs>${DAYS_AND_MOMENTS}</cellXfs>
  </styleSheet>`,
};

/** An XLSX file whose first row names the columns. */
export function recordsWorkbook({ columns, rows }: Table): Uint8Array {
  const lines = [
    columns.map(({ name }) => cellXml(name, 'string')),
    ...rows.map((row) => columns.map(({ type }, place) => cellXml(row[place] ?? null, type))),
  ].map((cells) => `<row>${cells.join('')}</row>`);
  // A day that doesn't fit into its column is drawn as a row of hashes.
  const widths = columns.map(
    ({ type }, place) => `<col min="${place + 1}" max="${place + 1}" width="${WIDTHS[type]}"/>`,
  );
  const sheet = `<worksheet xmlns="${MAIN}"><cols>${widths.join('')}</cols><sheetData>${lines.join('')}</sheetData></worksheet>`;
  const parts = Object.entries({ ...FRAME, 'xl/worksheets/sheet1.xml': sheet });
  return zipSync(Object.fromEntries(parts.map(([name, xml]) => [name, strToU8(DECLARATION + xml)])));
}

type ColumnType = ArtifactRecordColumn['type'];

/** In characters. */
const WIDTHS: Readonly<Record<ColumnType, number>> = {
  ...{ string: 20, integer: 12, number: 14, boolean: 12 },
  ...{ date: 12, timestamp: 18 },
};

function cellXml(cell: Cell, type: ColumnType): string {
  if (cell === null) return '<c/>';
  if (typeof cell === 'number') return `<c><v>${cell}</v></c>`;
  const day = type === 'date' || type === 'timestamp' ? dayNumber(cell) : null;
  if (day !== null) return `<c s="${type === 'date' ? LOOKS.date : LOOKS.timestamp}"><v>${day}</v></c>`;
  return `<c t="inlineStr"><is><t xml:space="preserve">${xmlText(cell)}</t></is></c>`;
}

const DAY_MS = 24 * 60 * 60 * 1000;
const COUNTED_FROM = Date.UTC(1899, 11, 30);
/** Before it, workbooks count a 29 February that there never was. */
const FIRST_SURE_DAY = 61;

/** Days as workbooks count them, at the time that stands there, whatever its zone. Null for one that they can't hold. */
function dayNumber(moment: string): number | null {
  const [, day = '', time = '00:00'] = /^(\d{4}-\d\d-\d\d)(?:T([\d:.]+))?/.exec(moment) ?? [];
  const number = (Date.parse(`${day}T${time}Z`) - COUNTED_FROM) / DAY_MS;
  return number >= FIRST_SURE_DAY ? number : null;
}

/** XML can't hold some characters at all. */
const xmlText = (text: string) => escapeHtml(text.replace(/(?![\t\n\r])\p{Cc}|[\ufffe\uffff]/gu, ''));

const STORED_AS = {
  string: 'STRING',
  integer: 'DOUBLE',
  number: 'DOUBLE',
  boolean: 'BOOLEAN',
  date: 'TIMESTAMP',
  timestamp: 'TIMESTAMP',
} as const satisfies Record<ColumnType, string>;

/** The whole table as a Parquet file. */
export function datasetFile({ columns, rows }: Table): Uint8Array {
  const columnData = columns.map(({ name, type }, place) => ({
    name,
    type: STORED_AS[type],
    data: rows.map((row) => storedValue(row[place] ?? null, type)),
  }));
  return new Uint8Array(parquetWriteBuffer({ columnData }));
}

function storedValue(cell: Cell, type: ColumnType) {
  if (cell === null) return null;
  if (type === 'boolean') return cell === 'true';
  return STORED_AS[type] === 'TIMESTAMP' ? new Date(cell) : cell;
}
