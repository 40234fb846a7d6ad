/*
 * Builds the workbook that a chart carries with it and names the cells that the chart's markup
 * points to. Both exported functions rely on one layout of Sheet1: series names in row 1,
 * categories from A2 down, series from column B on. If the layout changes in one of them, it must
 * change in the other, or the chart refers to the wrong cells. The workbook is written as bare XML
 * parts and zipped in memory.
 */
import JSZip from 'jszip';
import { type ChartData, type ChartSource, placesOn } from '../files/chart-markup.ts';
import { escapeXml } from '../files/xml-tree.ts';

/** The columns of the workbook: the categories in A, the series from B on. */
const column = (index: number): string => (index < 26 ? String.fromCharCode(65 + index) : `A${column(index - 26)}`);

/** Where the data stand in the chart's own workbook. */
export function chartSource({ categories, series }: ChartData, workbookId: string): ChartSource {
  // Row 1 holds the series names, so four categories end in row 5 and the labels are
  // Sheet1!$A$2:$A$5.
  const last = categories.length + 1;
  return {
    workbookId,
    labels: `Sheet1!$A$2:$A$${last}`,
    series: series.map((_, index) => {
      // Column A belongs to the categories, so the first series stands in B and the 26th in AA.
      const letter = column(index + 1);
      return { name: `Sheet1!$${letter}$1`, values: `Sheet1!$${letter}$2:$${letter}$${last}` };
    }),
  };
}

const SPREADSHEET = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main';
const RELATIONS = 'http://schemas.openxmlformats.org/package/2006/relationships';
const DOCUMENT_RELATIONS = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
const SHEET_TYPES = 'application/vnd.openxmlformats-officedocument.spreadsheetml';

/** The chart's own workbook, so that its data can be edited. */
export function chartWorkbook({ chartType, categories, series }: ChartData): Promise<Buffer> {
  // Inline strings keep the texts in the sheet itself, so the package needs no part for shared
  // strings.
  const text = (cell: string, value: string) =>
    `<c r="${cell}" t="inlineStr"><is><t xml:space="preserve">${escapeXml(value)}</t></is></c>`;
  const number = (cell: string, value: number) => `<c r="${cell}"><v>${value}</v></c>`;
  // A scatter chart needs numbers across, so column A then holds places instead of the labels'
  // text.
  const places = chartType === 'scatter' ? placesOn(categories) : null;
  // The data begin in row 2 while row counts from 0, hence row + 2. A missing value is written as
  // 0.
  const rows = [
    series.map(({ name }, index) => text(`${column(index + 1)}1`, name)),
    ...categories.map((label, row) => [
      places ? number(`A${row + 2}`, places[row] ?? 0) : text(`A${row + 2}`, label),
      ...series.map(({ values }, index) => number(`${column(index + 1)}${row + 2}`, values[row] ?? 0)),
    ]),
  ];
  const sheet = rows.map((cells, index) => `<row r="${index + 1}">${cells.join('')}</row>`).join('');
  const files = {
    '[Content_Types].xml': `<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Override PartName="/xl/workbook.xml" ContentType="${SHEET_TYPES}.sheet.main+xml"/><Override PartName="/xl/worksheets/sheet1.xml" ContentType="${SHEET_TYPES}.worksheet+xml"/></Types>`,
    '_rels/.rels': `<Relationships xmlns="${RELATIONS}"><Relationship Id="rId1" Type="${DOCUMENT_RELATIONS}/officeDocument" Target="xl/workbook.xml"/></Relationships>`,
    'xl/workbook.xml': `<workbook xmlns="${SPREADSHEET}" xmlns:r="${DOCUMENT_RELATIONS}"><sheets><sheet name="Sheet1" sheetId="1" r:id="rId1"/></sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': `<Relationships xmlns="${RELATIONS}"><Relationship Id="rId1" Type="${DOCUMENT_RELATIONS}/worksheet" Target="worksheets/sheet1.xml"/></Relationships>`,
    'xl/worksheets/sheet1.xml': `<worksheet xmlns="${SPREADSHEET}"><sheetData>${sheet}</sheetData></worksheet>`,
  };
  const zip = new JSZip();
  for (const [name, contents] of Object.entries(files)) {
    zip.file(name, `<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n${contents}`, { createFolders: false });
  }
  return zip.generateAsync({ type: 'nodebuffer', compression: 'DEFLATE' });
}
