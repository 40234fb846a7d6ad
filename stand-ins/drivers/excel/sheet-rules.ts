/*
 * Turns requested conditional formats, dropdowns and filters into worksheet XML and changes the
 * sheet's tree in place. New top-level parts go in through `addToSheet`, which keeps the order of
 * parts, and formulas of rules and dropdowns pass through `formulaElement`, which checks and
 * escapes them. A dropdown or filter first clears what it takes the place of and returns words for
 * it, or null. Filtering also hides and shows the rows themselves, since the stored condition and
 * the hidden rows have to agree.
 */
import type { SpreadsheetOperation } from '../../../src/contract/spreadsheet-driver.ts';
import { escapeXml, XmlElement, xml } from '../files/xml-tree.ts';
import { OperationFailure } from '../operation-failure.ts';
import { areaName, type CellArea, columnNumber, overlaps, parseArea, without } from './addresses.ts';
import { checkFormula } from './formulas.ts';
import { writtenFormula } from './newer-functions.ts';
import type { Sheet, Workbook } from './workbook.ts';

type Of<Name extends SpreadsheetOperation['op']> = Extract<SpreadsheetOperation, { op: Name }>;

/** Excel takes the parts of a sheet in this order only. */
const SHEET_ORDER =
  'sheetPr dimension sheetViews sheetFormatPr cols sheetData sheetCalcPr sheetProtection protectedRanges scenarios autoFilter sortState dataConsolidate customSheetViews mergeCells phoneticPr conditionalFormatting dataValidations hyperlinks printOptions pageMargins pageSetup headerFooter rowBreaks colBreaks customProperties cellWatches ignoredErrors smartTags drawing legacyDrawing legacyDrawingHF picture oleObjects controls webPublishItems tableParts extLst'.split(
    ' ',
  );

/**
 * Hands back the part as it now stands in the tree, so a caller can go on filling it.
 */
export const addToSheet = ({ cells }: Sheet, part: XmlElement) => cells.root.appendInOrder(part, SHEET_ORDER);

/** A formula in a rule: what isn't one is a number or a text. */
function ruleFormula(written: string): XmlElement {
  // The equals sign only marks a formula on the way in; what is stored has none.
  const text = written.startsWith('=') ? written.slice(1) : written;
  // "1,5" counts as a number and is stored as 1.5. "Done" has no equals sign and is no number, so
  // it is stored as a quoted text.
  const isValue = !written.startsWith('=') && !Number.isFinite(Number(written.replace(',', '.')));
  const formula = isValue ? `"${text.replaceAll('"', '""')}"` : written.startsWith('=') ? text : text.replace(',', '.');
  return formulaElement('formula', formula);
}

/**
 * The formula is checked as it was given, before newer functions get their stored names. Escaping
 * comes last, so that `<` or `&` in it can't turn into markup.
 */
function formulaElement(name: string, formula: string): XmlElement {
  checkFormula(formula);
  return new XmlElement(name).append(escapeXml(writtenFormula(formula)));
}

const OPERATORS = {
  greater: 'greaterThan',
  less: 'lessThan',
  equal: 'equal',
  not_equal: 'notEqual',
  between: 'between',
} as const;
const scale = (...stops: readonly string[]) => stops.map((stop) => `<cfvo ${stop}/>`).join('');
/**
 * The file wants the opacity first: "#63be7b" becomes "FF63BE7B", fully opaque.
 */
const color = (rgb: string) => `<color rgb="FF${rgb.slice(1).toUpperCase()}"/>`;

/**
 * Adds one more rule next to those already there, even where the ranges overlap.
 */
export function addRule(book: Workbook, sheet: Sheet, operation: Of<'conditional_format'>): void {
  const { rule, operator, value = '', value2 = '', fillColor, fontColor, bold, italic } = operation;
  const priorities = Array.from(sheet.cells.root.descendants('cfRule'), (one) => Number(one.get('priority')));
  const element = new XmlElement('cfRule');
  if (rule === 'color_scale') {
    // Three colours go with the three stops below, in the same order. A given colour replaces only
    // the one for the lowest value.
    const colors = [fillColor ?? '#F8696B', '#FFEB84', '#63BE7B'].map(color).join('');
    const stops = scale('type="min"', 'type="percentile" val="50"', 'type="max"');
    element.set('type', 'colorScale').append(xml(`<colorScale>${stops}${colors}</colorScale>`));
  } else if (rule === 'data_bar') {
    const bar = scale('type="min"', 'type="max"') + color(fillColor ?? '#638EC6');
    element.set('type', 'dataBar').append(xml(`<dataBar>${bar}</dataBar>`));
  } else {
    const given = { fillColor, fontColor, bold, italic };
    // A look counts as given as soon as one part is defined, even `bold: false`. Only when all
    // four are undefined does the rule get dark red on light red.
    const hasLook = Object.values(given).some((one) => one !== undefined);
    element.set('type', rule === 'formula' ? 'expression' : 'cellIs');
    // The rule holds just the number of its look; the look itself is kept with the workbook's
    // styles.
    element.set('dxfId', book.looks.addOverlay(hasLook ? given : { fillColor: '#FFC7CE', fontColor: '#9C0006' }));
    // The value of a formula rule is a formula with or without its equals sign, so it skips
    // `ruleFormula`, which would put quotes around it.
    if (rule === 'formula') element.append(formulaElement('formula', value.replace(/^=/, '')));
    else element.set('operator', OPERATORS[operator ?? 'equal']).append(ruleFormula(value));
    // The lower bound has to stand before the upper one. The rule is checked too, because an
    // operator may come along with a formula rule.
    if (operator === 'between' && rule === 'cell_value') element.append(ruleFormula(value2));
  }
  // With priorities 1 and 3 present the new rule gets 4, and the first rule of a sheet gets 1.
  // Excel applies lower numbers first, so older rules win where they conflict.
  element.set('priority', Math.max(0, ...priorities) + 1);
  addToSheet(sheet, new XmlElement('conditionalFormatting').set('sqref', operation.range).append(element));
}

/**
 * Counts the commas between the items too: 50 items of 5 characters make 250 + 49 = 299 and are
 * refused.
 */
const MAX_LIST_CHARS = 255;

/** Says what it has taken the place of. */
export function addDropdown(sheet: Sheet, { range, items, source }: Of<'dropdown'>): string | null {
  const area = parseArea(range);
  const list = items?.join(',') ?? '';
  // The comma separates the items in the stored list, so an item that holds one would fall into
  // two. This is checked before the sheet is changed.
  if (items?.some((item) => item.includes(',')) || list.length > MAX_LIST_CHARS) {
    const limits = `Items hold no commas and have at most ${MAX_LIST_CHARS} characters together`;
    throw new OperationFailure('invalid_operation', `${limits}: write them into cells and name these as source.`);
  }
  const known = sheet.cells.root.child('dataValidations');
  let replaced: string | null = null;
  for (const rule of known?.elements ?? []) {
    // One rule can cover several areas, written with spaces between them.
    const areas = (rule.get('sqref') ?? '').split(/\s+/).flatMap((one) => parseArea(one) ?? []);
    // Cuts the new range out of each old area: a rule for A1:A10 keeps A1:A3 and A7:A10 when the
    // range is A4:A6.
    const rest = areas.flatMap((one) => (area ? without(one, area) : [one]));
    // The same areas before and after mean that the rule doesn't touch the range, so it stays as
    // written.
    if (rest.map(areaName).join(' ') === areas.map(areaName).join(' ')) continue;
    replaced = `the rule for what can be entered in ${range} on «${sheet.name}»`;
    if (rest.length > 0) rule.set('sqref', rest.map(areaName).join(' '));
    else rule.remove();
  }
  const rules = known ?? addToSheet(sheet, new XmlElement('dataValidations'));
  // Items become one quoted text such as "Yes,No"; a source is a reference and gets no quotes.
  // Items win where both are given.
  const formula = items ? `"${list.replaceAll('"', '""')}"` : (source ?? '').replace(/^=/, '');
  const rule = xml('<dataValidation type="list" allowBlank="1" showErrorMessage="1"/>').set('sqref', range);
  // The count is read after the append, so it includes the new rule.
  rules.append(rule.append(formulaElement('formula1', formula))).set('count', rules.elements.length);
  return replaced;
}

/**
 * `holds` takes the cell's value minus the operand, so only its sign matters. `name` is what the
 * file calls the comparison.
 */
const COMPARISONS: Readonly<Record<string, { readonly name: string; holds(order: number): boolean }>> = {
  '>': { name: 'greaterThan', holds: (order) => order > 0 },
  '<': { name: 'lessThan', holds: (order) => order < 0 },
  '>=': { name: 'greaterThanOrEqual', holds: (order) => order >= 0 },
  '<=': { name: 'lessThanOrEqual', holds: (order) => order <= 0 },
  '<>': { name: 'notEqual', holds: (order) => order !== 0 },
  '=': { name: 'equal', holds: (order) => order === 0 },
};

/** Shows only the rows that fit. Says what it has taken the place of. */
export function filterRows(book: Workbook, sheet: Sheet, asked: CellArea, operation: Of<'filter'>): string | null {
  // One shared cell is enough: the filter then covers the whole table instead of the range asked
  // for.
  const table = book.tables().find((one) => one.sheet === sheet.name && overlaps(one.area, asked));
  // A table has a filter of its own, above its totals. Excel calls the file damaged where the sheet has one there.
  const area = table ? { ...table.area, bottom: table.area.bottom - Number(table.hasTotals) } : asked;
  const column = columnNumber(operation.column);
  if (column < area.left || column > area.right) {
    throw new OperationFailure('invalid_operation', `Column ${operation.column} is not in the range.`);
  }
  const { cells } = sheet;
  const old = (table?.root ?? cells.root).child('autoFilter');
  const oldArea = parseArea(old?.get('ref') ?? '');
  const hide = (row: number, isHidden: boolean) => {
    if (isHidden || cells.row(row)?.get('hidden')) cells.row(row)?.set('hidden', isHidden ? 1 : null);
  };
  // Shows the rows of the old filter again. This has to come before the new condition is applied,
  // or it would bring back rows that were just hidden.
  if (oldArea && old?.child('filterColumn'))
    for (let row = oldArea.top + 1; row <= oldArea.bottom; row += 1) hide(row, false);
  old?.remove();

  const { criteria, values } = operation;
  // Signs of two characters are tried first, or ">=5" would be read as ">" and "=5". Without a
  // sign the whole criterion is the operand of "=".
  const [, sign = '=', operand = ''] = /^(<>|>=|<=|=|>|<)?(.*)$/s.exec(criteria ?? '') ?? [];
  const comparison = COMPARISONS[sign] ?? COMPARISONS['=']!;
  // An empty operand must not become 0, which `Number('')` would give.
  const number = operand.trim() === '' ? Number.NaN : Number(operand.replace(',', '.'));
  // Everything special in a pattern is escaped except `*` and `?`, which then become wildcards.
  // "Mos*" fits "moscow", but not "in Moscow", as the whole text has to match.
  const pattern = new RegExp(
    `^${operand
      .replace(/[.+^${}()|[\]\\]/g, '\\$&')
      .replaceAll('*', '.*')
      .replaceAll('?', '.')}$`,
    'isu',
  );
  // A range over whole columns ends at the last used row, so the loop doesn't run through empty
  // ones. In an empty sheet no row is checked.
  const bottom = table ? area.bottom : Math.min(area.bottom, cells.used()?.bottom ?? area.top);
  for (let row = area.top + 1; row <= bottom; row += 1) {
    const cell = cells.cell({ row, column });
    const value = cells.value(cell);
    const text = (cell && book.looks.shownText(cell, value)) ?? String(value ?? '');
    // For ">=100" a cell with 120 gives 20 and fits. A text that doesn't match gives NaN, which
    // fits only "<>".
    const order =
      typeof value === 'number' && Number.isFinite(number) ? value - number : pattern.test(text) ? 0 : Number.NaN;
    // A text is neither above nor below a number, and it isn't equal to it.
    const fits = values ? values.includes(text) : Number.isNaN(order) ? sign === '<>' : comparison.holds(order);
    hide(row, !fits);
  }

  // Columns count from the left edge of the area, starting at 0: column D in an area from B is 2.
  const condition = new XmlElement('filterColumn').set('colId', column - area.left);
  if (values)
    condition.append(
      new XmlElement('filters').append(...values.map((value) => new XmlElement('filter').set('val', value))),
    );
  else {
    const filter = new XmlElement('customFilter');
    // A condition without an operator means "equal" in the file format.
    if (sign !== '=') filter.set('operator', comparison.name);
    condition.append(new XmlElement('customFilters').append(filter.set('val', operand)));
  }
  const filter = new XmlElement('autoFilter').set('ref', areaName({ ...area, bottom })).append(condition);
  // The filter has to come first among the parts of a table.
  if (table) table.root.prepend(filter);
  else {
    addToSheet(sheet, filter);
    book.nameFiltered(sheet, { ...area, bottom });
  }
  // A table's filter without a condition is just its buttons, so it isn't reported as replaced;
  // one on the sheet is.
  return old?.child('filterColumn') || (old && !table) ? `the filter on «${sheet.name}»` : null;
}
