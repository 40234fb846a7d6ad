import type { XmlElement } from '../files/xml-tree.ts';
import { OperationFailure } from '../operation-failure.ts';
import { areaName, type CellArea, type CellPlace, isInside } from './addresses.ts';

/** An area whose columns formulas can name: `Продажи[Сумма]`. */
export interface Table {
  /** What the file says of it. */
  readonly root: XmlElement;
  readonly name: string;
  readonly sheet: string;
  readonly area: CellArea;
  readonly columns: readonly string[];
  readonly hasNames: boolean;
  readonly hasTotals: boolean;
}

/** A formula stands somewhere: it can name the columns of its own table, and cells of its own row. */
export interface FormulaPlace extends CellPlace {
  readonly sheet: string;
}

/** A name can have several lines. */
export const readableName = (written: string) =>
  written.replace(/_x([\da-f]{4})_/gi, (_, code: string) => String.fromCharCode(Number.parseInt(code, 16)));
export const writtenName = (name: string) =>
  name.replace(/[\n\r\t]/g, (sign) => `_x${sign.charCodeAt(0).toString(16).padStart(4, '0')}_`);

const ITEM = String.raw`(?:'.|[^\[\]'])*`;
/** Texts, quoted sheets, then tables. What stands in brackets before a sheet is another workbook. */
const REFERENCES = new RegExp(
  String.raw`"(?:[^"]|"")*"|'(?:[^']|'')*'!?|([\p{L}_\\][\p{L}\p{N}_.\\]*)?\[((?:'.|[^\[\]']|\[${ITEM}\])*)\](?![\p{L}\p{N}_!])|[\p{L}_\\$][\p{L}\p{N}_.$\\]*(?![\p{L}\p{N}_.$\\([!])`,
  'gu',
);
const ITEMS = new RegExp(String.raw`\[(${ITEM})\]`, 'gu');
const plain = (item: string) => item.trim().replace(/'(.)/gu, '$1').toLowerCase();

interface Named {
  readonly table: Table;
  /** Such as "#Totals". */
  readonly parts: readonly string[];
  /** The first and the last one. */
  readonly columns: readonly string[];
}

function eachReference(
  formula: string,
  tables: readonly Table[],
  { sheet, ...place }: FormulaPlace,
  change: (written: string, named: Named | null, isWhole: boolean) => string,
): string {
  if (tables.length === 0 && !formula.includes('[')) return formula;
  return formula.replace(REFERENCES, (written: string, name?: string, inside?: string) => {
    const isWhole = inside === undefined;
    if (/^["']/.test(written)) return written;
    const table = tables.find((one) =>
      isWhole || name ? one.name.toLowerCase() === (name ?? written).toLowerCase() : isIn(one, sheet, place),
    );
    if (isWhole) return table ? change(written, { table, parts: [], columns: [] }, true) : written;
    const own = inside.trim().replace(/^@/, '');
    const items = own.startsWith('[') ? Array.from(own.matchAll(ITEMS), ([, item = '']) => item) : own ? [own] : [];
    const isPart = (item: string) => /^\s*#/.test(item);
    const parts = [...(inside.trim().startsWith('@') ? [THIS_ROW] : []), ...items.filter(isPart)];
    return change(written, table ? { table, parts, columns: items.filter((item) => !isPart(item)) } : null, false);
  });
}

const THIS_ROW = '#This Row';

const isIn = ({ sheet, area }: Table, own: string, place: CellPlace) => sheet === own && isInside(place, area);

/** The formula with the areas that it means by its tables. What no table has stays as it is. */
export const withAreas = (formula: string, tables: readonly Table[], place: FormulaPlace) =>
  eachReference(formula, tables, place, (written, named) => (named && areaOf(named, place)) ?? written);

function areaOf({ table, parts, columns }: Named, place: FormulaPlace): string | null {
  const { area, sheet, hasNames, hasTotals } = table;
  const [first = 0, last = columns.length > 0 ? first : table.columns.length - 1] = columns.map((column) =>
    table.columns.findIndex((name) => name.toLowerCase() === plain(column)),
  );
  if (first < 0 || last < 0) return null;
  const data = { top: area.top + Number(hasNames), bottom: area.bottom - Number(hasTotals) };
  const rows = (parts.length > 0 ? parts : ['#Data']).flatMap((written) => {
    const part = plain(written);
    if (part === '#all') return [area.top, area.bottom];
    if (part === '#headers') return hasNames ? [area.top] : [];
    if (part === '#totals') return hasTotals ? [area.bottom] : [];
    if (part === '#this row') return place.row >= data.top && place.row <= data.bottom ? [place.row] : [];
    return [data.top, data.bottom];
  });
  if (rows.length === 0) return parts.some((part) => plain(part) === '#this row') ? '#VALUE!' : '#REF!';
  const [left, right] = [area.left + Math.min(first, last), area.left + Math.max(first, last)];
  const named = areaName({ top: Math.min(...rows), bottom: Math.max(...rows), left, right });
  const fixed = named.replace(/([A-Z]+)(\d+)/g, '$$$1$$$2');
  return sheet === place.sheet ? fixed : `'${sheet.replaceAll("'", "''")}'!${fixed}`;
}

/** As the file has to hold it: each table by its name, and `[@Сумма]` in words. Excel calls the file damaged otherwise. */
export const storedReferences = (formula: string, tables: readonly Table[], place: FormulaPlace) =>
  eachReference(formula, tables, place, (written, named, isWhole) => {
    if (isWhole) return written;
    if (!named || areaOf(named, place) === null) {
      throw new OperationFailure('excel_refused', `No table of the workbook has ${written}.`);
    }
    return referenceTo(named);
  });

function referenceTo({ table, parts, columns }: Named): string {
  const [only = '', ...others] = [...parts, ...columns];
  if (others.length === 0) return `${table.name}[${only}]`;
  const span = columns.map((column) => `[${column}]`).join(':');
  return `${table.name}[${[...parts.map((part) => `[${part}]`), span].filter(Boolean).join(',')}]`;
}

/** The formula when a column of a table has got another name. */
export const withColumnRenamed = (
  formula: string,
  tables: readonly Table[],
  place: FormulaPlace,
  renamed: { readonly table: Table; readonly from: string; readonly to: string },
) =>
  eachReference(formula, tables, place, (written, named) => {
    const isOld = (column: string) => plain(column) === renamed.from.toLowerCase();
    if (named?.table.root !== renamed.table.root || !named.columns.some(isOld)) return written;
    const to = renamed.to.replace(/['#[\]@]/g, "'$&");
    return referenceTo({ ...named, columns: named.columns.map((column) => (isOld(column) ? to : column)) });
  });
