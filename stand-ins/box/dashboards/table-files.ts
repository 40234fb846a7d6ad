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

const relation = (kind: string, target: string) =>
  `<Relationships xmlns="${RELATIONS}"><Relationship Id="r1" Type="${OFFICE_RELATIONS}/${kind}" Target="${target}"/></Relationships>`;

/** The parts that every workbook of one sheet has. */
const FRAME = {
  '[Content_Types].xml': `<Types xmlns="${OPEN_XML}/package/2006/content-types">
    <Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>
    <Override PartName="/xl/workbook.xml" ContentType="${SPREADSHEET}.sheet.main+xml"/>
    <Override PartName="/xl/worksheets/sheet1.xml" ContentType="${SPREADSHEET}.worksheet+xml"/>
  </Types>`,
  '_rels/.rels': relation('officeDocument', 'xl/workbook.xml'),
  'xl/workbook.xml': `<workbook xmlns="${MAIN}" xmlns:r="${OFFICE_RELATIONS}">
    <sheets><sheet name="${SHEET_NAME}" sheetId="1" r:id="r1"/></sheets>
  </workbook>`,
  'xl/_rels/workbook.xml.rels': relation('worksheet', 'worksheets/sheet1.xml'),
};

/** An XLSX file whose first row names the columns. */
export function recordsWorkbook({ columns, rows }: Table): Uint8Array {
  const lines = [columns.map(({ name }) => name), ...rows].map((row) => `<row>${row.map(cellXml).join('')}</row>`);
  const sheet = `<worksheet xmlns="${MAIN}"><sheetData>${lines.join('')}</sheetData></worksheet>`;
  const parts = Object.entries({ ...FRAME, 'xl/worksheets/sheet1.xml': sheet });
  return zipSync(Object.fromEntries(parts.map(([name, xml]) => [name, strToU8(DECLARATION + xml)])));
}

function cellXml(cell: Cell): string {
  if (cell === null) return '<c/>';
  if (typeof cell === 'number') return `<c><v>${cell}</v></c>`;
  return `<c t="inlineStr"><is><t xml:space="preserve">${xmlText(cell)}</t></is></c>`;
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
} as const satisfies Record<ArtifactRecordColumn['type'], string>;

/** The whole table as a Parquet file. */
export function datasetFile({ columns, rows }: Table): Uint8Array {
  const columnData = columns.map(({ name, type }, place) => ({
    name,
    type: STORED_AS[type],
    data: rows.map((row) => storedValue(row[place] ?? null, type)),
  }));
  return new Uint8Array(parquetWriteBuffer({ columnData }));
}

function storedValue(cell: Cell, type: ArtifactRecordColumn['type']) {
  if (cell === null) return null;
  if (type === 'boolean') return cell === 'true';
  return STORED_AS[type] === 'TIMESTAMP' ? new Date(cell) : cell;
}
