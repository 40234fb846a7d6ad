/*
 * Draws charts from cell areas and keeps the data stored inside charts in step with the cells. For
 * a new chart, the area is split into names, categories and series, written as markup with both
 * the values and references to their cells, and anchored in the sheet's drawing. Refreshing goes
 * the other way: from each sheet to its drawing, to the charts there and to each reference, whose
 * cells are read again. It takes the values as they are at that moment, so it has to run after
 * cells were changed or recalculated.
 */
import type { SpreadsheetOperation } from '../../../src/contract/spreadsheet-driver.ts';
import { chartMarkup } from '../files/chart-markup.ts';
import { escapeXml, XmlElement, xml } from '../files/xml-tree.ts';
import { OperationFailure } from '../operation-failure.ts';
import { areaName, type CellArea, parseArea, parseCell } from './addresses.ts';
import type { CellValue } from './sheet-cells.ts';
import { addToSheet } from './sheet-rules.ts';
import type { Sheet, Workbook } from './workbook.ts';

const RELATIONS = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
const DRAWING = 'http://schemas.openxmlformats.org/drawingml/2006/spreadsheetDrawing';
const MAIN = 'http://schemas.openxmlformats.org/drawingml/2006/main';
const CHART = 'http://schemas.openxmlformats.org/drawingml/2006/chart';
const DRAWING_TYPE = 'application/vnd.openxmlformats-officedocument.drawing+xml';
const CHART_TYPE = 'application/vnd.openxmlformats-officedocument.drawingml.chart+xml';
const WIDTH_COLUMNS = 8;
const HEIGHT_ROWS = 16;
/**
 * Bounds the work for references that reach far down, such as whole columns.
 */
const MAX_COPIED_ROWS = 32_000;

/**
 * Makes references absolute, as charts store them: B2:B9 becomes $B$2:$B$9. In the replacement, $$
 * stands for one dollar sign.
 */
const fixed = (area: CellArea) => areaName(area).replace(/([A-Z]+)(\d+)/g, '$$$1$$$2');
/**
 * The name is put in quotes whether it needs them or not, and quotes within it are doubled.
 */
const placeOf = (sheet: Sheet, area: CellArea) => `'${sheet.name.replaceAll("'", "''")}'!${fixed(area)}`;

/** Draws an area: its first row has the names, its first column the categories, where these are no numbers. */
export function addChart(
  book: Workbook,
  sheet: Sheet,
  whole: CellArea,
  { type, title, at }: Extract<SpreadsheetOperation, { op: 'chart' }>,
): void {
  const { cells } = sheet;
  // A range of whole columns would otherwise give a point for every empty row below the data. On
  // an empty sheet the range stays as it is.
  const area = { ...whole, bottom: Math.min(whole.bottom, cells.used()?.bottom ?? whole.bottom) };
  const value = (row: number, column: number) => cells.value(cells.cell({ row, column }));
  const isNumber = (row: number, column: number) => typeof value(row, column) === 'number';
  // The top right cell decides, since the top left one is often empty or a heading for the
  // categories. A single row is taken as data.
  const hasNames = area.bottom > area.top && !isNumber(area.top, area.right);
  const top = area.top + (hasNames ? 1 : 0);
  const isWide = area.right > area.left;
  // Dates are numbers, too, but nobody draws them as a row of their own.
  const first = cells.cell({ row: top, column: area.left });
  // A scatter chart needs its first column for the x values, even if these are plain numbers.
  // Parts in brackets are removed before looking for date letters, because the d in [Red] would
  // pass for a day.
  const hasCategories =
    isWide &&
    (type === 'scatter' ||
      !isNumber(top, area.left) ||
      /[dmy]/i.test(first ? book.looks.formatOf(first).replace(/\[.*?\]|General/g, '') : ''));
  const columns = Array.from({ length: area.right - area.left + 1 }, (_, index) => area.left + index);
  const drawn = hasCategories ? columns.slice(1) : columns;
  if (!drawn.some((column) => isNumber(top, column) || isNumber(area.bottom, column))) {
    throw new OperationFailure('invalid_operation', 'The range holds no numbers to draw.');
  }
  const rows = Array.from({ length: area.bottom - top + 1 }, (_, index) => top + index);
  const down = (column: number) => placeOf(sheet, { top, bottom: area.bottom, left: column, right: column });
  // The first argument holds the values, the second where they come from; both list the series in
  // the same order. For A1:C4 with texts in row 1 and column A, the categories are A2:A4, the
  // series B2:B4 and C2:C4, and their names B1 and C1. Cells without a number are drawn as 0.
  const markup = chartMarkup(
    {
      chartType: type,
      ...(title && { title }),
      categories: rows.map((row) => shown(book, sheet, row, area.left)),
      series: drawn.map((column, index) => ({
        name: hasNames ? String(value(area.top, column) ?? '') : `Ряд ${index + 1}`,
        values: rows.map((row) => Number(value(row, column)) || 0),
      })),
    },
    {
      labels: hasCategories ? down(area.left) : null,
      series: drawn.map((column) => ({
        name: hasNames ? placeOf(sheet, { top: area.top, bottom: area.top, left: column, right: column }) : null,
        values: down(column),
      })),
    },
  );
  book.ensureTheme();
  const chart = book.parts.add('xl/charts/chart', '.xml', CHART_TYPE, markup);
  // Without a usable `at`, the chart starts level with the area and leaves one column free: beside
  // A1:C4 it begins at E1.
  const corner = parseCell(at ?? '') ?? { row: area.top, column: area.right + 2 };
  place(book, sheet, chart, { corner, title: title ?? 'Диаграмма' });
}

interface Place {
  readonly corner: { readonly row: number; readonly column: number };
  readonly title: string;
}

/**
 * A sheet refers to a single drawing, so further charts join the one that is there.
 */
function place({ parts }: Workbook, sheet: Sheet, chart: string, { corner, title }: Place): void {
  let drawing = parts.related(sheet.part, 'drawing');
  if (!drawing) {
    const empty = `<xdr:wsDr xmlns:xdr="${DRAWING}" xmlns:a="${MAIN}"></xdr:wsDr>`;
    drawing = parts.add('xl/drawings/drawing', '.xml', DRAWING_TYPE, empty);
    const { root } = sheet.cells;
    // The `r:id` set below can only be read if the root declares the prefix.
    if (!root.get('xmlns:r')) root.set('xmlns:r', RELATIONS);
    addToSheet(sheet, new XmlElement('drawing').set('r:id', parts.relate(sheet.part, 'drawing', drawing)));
  }
  const root = parts.xml(drawing);
  const ids = Array.from(root.descendants('xdr:cNvPr'), (one) => Number(one.get('id')));
  // Ids have to differ within a drawing. The first shape gets 2, and after 2 and 5 comes 6.
  const id = Math.max(1, ...ids) + 1;
  const mark = (name: string, column: number, row: number) =>
    `<xdr:${name}><xdr:col>${column}</xdr:col><xdr:colOff>0</xdr:colOff><xdr:row>${row}</xdr:row><xdr:rowOff>0</xdr:rowOff></xdr:${name}>`;
  // Anchors count from zero, cells from one. E1 becomes column 4 and row 0, and the opposite
  // corner column 12 and row 16.
  const [column, row] = [corner.column - 1, corner.row - 1];
  // The relation belongs to the drawing, not to the sheet, because an `r:id` is looked up among
  // the relations of the part that contains it.
  const relation = parts.relate(drawing, 'chart', chart);
  root.append(
    xml(
      `<xdr:twoCellAnchor>${mark('from', column, row)}${mark('to', column + WIDTH_COLUMNS, row + HEIGHT_ROWS)}<xdr:graphicFrame macro=""><xdr:nvGraphicFramePr><xdr:cNvPr id="${id}" name="${escapeXml(title)}"/><xdr:cNvGraphicFramePr/></xdr:nvGraphicFramePr><xdr:xfrm><a:off x="0" y="0"/><a:ext cx="0" cy="0"/></xdr:xfrm><a:graphic><a:graphicData uri="${CHART}"><c:chart xmlns:c="${CHART}" xmlns:r="${RELATIONS}" r:id="${relation}"/></a:graphicData></a:graphic></xdr:graphicFrame><xdr:clientData/></xdr:twoCellAnchor>`,
    ),
  );
}

/**
 * Gives the formatted text if it differs from the value, otherwise the value itself, and an empty
 * text for an empty cell.
 */
function shown(book: Workbook, { cells }: Sheet, row: number, column: number): string {
  const cell = cells.cell({ row, column });
  const value = cells.value(cell);
  return (cell && book.looks.shownText(cell, value)) ?? String(value ?? '');
}

/** Charts keep a copy of what they show: it is written anew where the cells have changed. */
export function refreshCharts(book: Workbook): void {
  for (const sheet of book.sheets) {
    const drawing = book.parts.related(sheet.part, 'drawing');
    const charts = drawing ? book.parts.relations(drawing).filter(({ type }) => type === 'chart') : [];
    for (const { part } of charts) {
      if (part === null) continue;
      for (const reference of book.parts.xml(part).descendants('c:numRef', 'c:strRef')) refreshCopy(book, reference);
    }
  }
}

function refreshCopy(book: Workbook, reference: XmlElement): void {
  // Splits a reference into sheet and cells, with or without quotes: 'Plan''s'!$B$2:$B$4 gives
  // Plan's and B2:B4 once quotes and dollar signs are undone.
  const [, quoted, plain, cells = ''] =
    /^(?:'((?:[^']|'')+)'|([^'!]+))!(.+)$/.exec(reference.child('c:f')?.text ?? '') ?? [];
  const sheet = book.find(quoted?.replaceAll("''", "'") ?? plain ?? '');
  const area = parseArea(cells.replaceAll('$', ''));
  const copy = reference.child(reference.name === 'c:numRef' ? 'c:numCache' : 'c:strCache');
  // References that don't lead to one area of a sheet in this book, or that have no copy, keep
  // what they have.
  if (!sheet || !area || !copy) return;
  const points: XmlElement[] = [];
  let index = 0;
  const bottom = Math.min(area.bottom, area.top + MAX_COPIED_ROWS - 1);
  for (let row = area.top; row <= bottom; row += 1) {
    for (let column = area.left; column <= area.right; column += 1) {
      const value: CellValue = sheet.cells.value(sheet.cells.cell({ row, column }));
      const text =
        reference.name === 'c:strRef'
          ? shown(book, sheet, row, column)
          : typeof value === 'number'
            ? String(value)
            : '';
      if (text)
        points.push(new XmlElement('c:pt').set('idx', index).append(new XmlElement('c:v').append(escapeXml(text))));
      // Counts empty cells, too, so that points keep their positions: 5, nothing and 7 give points
      // 0 and 2 with a count of 3. A zero is kept, since its text isn't empty.
      index += 1;
    }
  }
  const old = copy.elements.filter(({ name }) => name === 'c:pt');
  // Positions and texts are compared first, so a copy that is still right isn't touched.
  if (
    old.map((point) => point.get('idx') + point.text).join('\n') ===
    points.map((point) => point.get('idx') + point.text).join('\n')
  )
    return;
  for (const point of old) point.remove();
  copy.child('c:ptCount')?.set('val', index);
  // The points go right after the count, where the format expects them.
  copy.child('c:ptCount')?.after(...points);
}
