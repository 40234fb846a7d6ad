import { openMainPart, type PackageParts } from '../files/package-parts.ts';
import { escapeXml, XmlElement, xml } from '../files/xml-tree.ts';
import { type CellArea, columnName, parseArea } from './addresses.ts';
import { CellLooks } from './cell-looks.ts';
import { isTrue, SheetCells } from './sheet-cells.ts';
import { readableName, type Table } from './table-references.ts';
import { THEME, THEME_TYPE } from './theme.ts';

const SPREADSHEET = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main';
const RELATIONS = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
const TYPES = 'application/vnd.openxmlformats-officedocument.spreadsheetml';
const SHEET_TYPE = `${TYPES}.worksheet+xml`;
const STYLES_TYPE = `${TYPES}.styles+xml`;

const FILTERED = '_xlnm._FilterDatabase';
/** Excel takes the parts of a workbook in this order only. */
const WORKBOOK_ORDER =
  'fileVersion fileSharing workbookPr workbookProtection bookViews sheets functionGroups externalReferences definedNames calcPr oleSize customWorkbookViews pivotCaches webPublishing fileRecoveryPr webPublishObjects extLst'.split(
    ' ',
  );

export interface Sheet {
  readonly name: string;
  readonly isVisible: boolean;
  /** The name of its part in the file. */
  readonly part: string;
  readonly cells: SheetCells;
}

/** A .xlsx, taken apart. */
export interface Workbook {
  readonly parts: PackageParts;
  readonly sheets: readonly Sheet[];
  readonly looks: CellLooks;
  /** What the person has named, with what it stands for. */
  readonly names: ReadonlyMap<string, string>;
  tables(): readonly Table[];
  /** The name of the sheet that was open last. */
  readonly activeSheet: string | null;
  find(name: string): Sheet | null;
  addSheet(name: string): void;
  /** Whether a filter hides rows of the sheet, or of a table in it. */
  isFiltered(sheet: Sheet): boolean;
  /** Names the area that a filter works in: programs take its hidden rows for hidden by hand otherwise. */
  nameFiltered(sheet: Sheet, area: CellArea): void;
  /** Whether Excel does so: programs that can't calculate store zeros for results. */
  readonly isCalculatedWhenOpened: boolean;
  /** Has Excel calculate everything anew as soon as it opens the file. */
  calculateWhenOpened(): void;
  /** Charts take their colours from the workbook's theme: without one some programs draw them white on white. */
  ensureTheme(): void;
  toBytes(): Promise<Buffer>;
}

export async function openWorkbook(contents: Buffer): Promise<Workbook> {
  const { parts, main } = await openMainPart(contents);
  const root = main ? parts.xml(main) : null;
  const list = root?.child('sheets');
  if (root?.name !== 'workbook' || !list) throw new Error('The file is no Excel workbook.');

  const textsPart = parts.related(main, 'sharedStrings');
  const sharedTexts = (textsPart ? parts.xml(textsPart).elements : []).map((item) =>
    // What says how a word is read isn't part of it.
    item.elements
      .filter(({ name }) => name !== 'rPh')
      .map((part) => (part.name === 't' ? part.text : (part.child('t')?.text ?? '')))
      .join(''),
  );
  const stylesPart = parts.related(main, 'styles') ?? addStyles(parts, main);
  const sheets: Sheet[] = [];
  const open = (element: XmlElement) => {
    const relation = parts.relations(main).find(({ id }) => id === element.get('r:id'));
    // Sheets that are one large chart have no cells.
    if (!relation?.part || relation.type !== 'worksheet') return;
    const state = element.get('state') ?? 'visible';
    const cells = new SheetCells(parts.xml(relation.part), sharedTexts);
    sheets.push({ name: element.get('name') ?? '', isVisible: state === 'visible', part: relation.part, cells });
  };
  for (const element of list.elements) open(element);
  const tableRoots = ({ part }: Sheet) =>
    parts.relations(part).flatMap(({ type, part: table }) => (type === 'table' && table ? [parts.xml(table)] : []));
  const active = Number(root.child('bookViews')?.elements[0]?.get('activeTab') ?? 0);

  return {
    parts,
    sheets,
    looks: new CellLooks(parts.xml(stylesPart)),
    names: new Map(root.child('definedNames')?.elements.map((name) => [name.get('name') ?? '', name.text])),
    activeSheet: list.elements[active]?.get('name') ?? null,
    find: (name) => sheets.find((sheet) => sheet.name.toLowerCase() === name.toLowerCase()) ?? null,
    addSheet(name) {
      const empty = `<worksheet xmlns="${SPREADSHEET}" xmlns:r="${RELATIONS}"><sheetData></sheetData></worksheet>`;
      const part = parts.add('xl/worksheets/sheet', '.xml', SHEET_TYPE, empty);
      const sheetId = Math.max(0, ...list.elements.map((sheet) => Number(sheet.get('sheetId')))) + 1;
      const element = xml('<sheet/>').set('name', name).set('sheetId', sheetId);
      list.append(element.set('r:id', parts.relate(main, 'worksheet', part)));
      open(element);
    },
    tables: () => sheets.flatMap((sheet) => tableRoots(sheet).flatMap((table) => readTable(table, sheet.name) ?? [])),
    isFiltered(sheet) {
      const filters = [sheet.cells.root, ...tableRoots(sheet)].map((one) => one.child('autoFilter'));
      return filters.some((filter) => filter?.child('filterColumn'));
    },
    nameFiltered({ name }, { top, left, bottom, right }) {
      const names = root.child('definedNames') ?? root.appendInOrder(new XmlElement('definedNames'), WORKBOOK_ORDER);
      const place = String(list.elements.findIndex((sheet) => sheet.get('name') === name));
      const isSame = (one: XmlElement) => one.get('name') === FILTERED && one.get('localSheetId') === place;
      names.elements.find(isSame)?.remove();
      const address = `'${name.replaceAll("'", "''")}'!$${columnName(left)}$${top}:$${columnName(right)}$${bottom}`;
      const element = new XmlElement('definedName').set('name', FILTERED).set('localSheetId', place).set('hidden', 1);
      names.append(element.append(escapeXml(address)));
    },
    isCalculatedWhenOpened: isCalculatedWhenOpened(root),
    calculateWhenOpened() {
      const calculation = root.child('calcPr') ?? root.appendInOrder(new XmlElement('calcPr'), WORKBOOK_ORDER);
      calculation.set('fullCalcOnLoad', 1);
    },
    ensureTheme() {
      if (!parts.related(main, 'theme'))
        parts.relate(main, 'theme', parts.add('xl/theme/theme', '.xml', THEME_TYPE, THEME));
    },
    toBytes() {
      // It lists the cells with formulas, and Excel finds a file damaged where it is wrong: without it Excel makes a new one.
      const order = parts.relations(main).find(({ type }) => type === 'calcChain');
      if (order?.part) {
        parts.unrelate(main, order.id);
        parts.removeUnused(order.part);
      }
      return parts.toBytes();
    },
  };
}

export const isCalculatedWhenOpened = (book: XmlElement) => isTrue(book.child('calcPr')?.get('fullCalcOnLoad'));

function readTable(root: XmlElement, sheet: string): Table | null {
  const area = parseArea(root.get('ref') ?? '');
  if (!area) return null;
  return {
    root,
    name: root.get('displayName') ?? root.get('name') ?? '',
    sheet,
    area,
    columns: root.child('tableColumns')?.elements.map((column) => readableName(column.get('name') ?? '')) ?? [],
    hasNames: root.get('headerRowCount') !== '0',
    hasTotals: Number(root.get('totalsRowCount') ?? 0) > 0,
  };
}

/** The least that Excel takes. */
function addStyles(parts: PackageParts, main: string): string {
  const fills = '<fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill>';
  const look = '<xf numFmtId="0" fontId="0" fillId="0" borderId="0"/>';
  const lists = `<fonts><font><sz val="11"/><name val="Calibri"/></font></fonts><fills>${fills}</fills><borders><border/></borders><cellStyleXfs>${look}</cellStyleXfs><cellXfs>${look}</cellXfs>`;
  const part = parts.add('xl/styles', '.xml', STYLES_TYPE, `<styleSheet xmlns="${SPREADSHEET}">${lists}</styleSheet>`);
  parts.relate(main, 'styles', part);
  return part;
}
