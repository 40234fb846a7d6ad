/*
 * Brings the column names of tables in line with the cells above them. A changed heading first
 * gets a name that is free in its table, which goes back into the cell if it differs. Then the
 * formulas of all sheets and of the table itself follow, and last the table's own list of columns.
 */
import { escapeXml, type XmlElement } from '../files/xml-tree.ts';
import { setValue } from './sheet-cells.ts';
import { type FormulaPlace, readableName, withColumnRenamed, writtenName } from './table-references.ts';
import type { Workbook } from './workbook.ts';

/**
 * Line breaks and repeated spaces alone don't make a new name.
 */
const squeezed = (name: string) => name.replace(/\s+/g, ' ').trim();

/** The cells above a table name its columns. Excel calls the file damaged where it says something else of them. */
export function renameColumns(book: Workbook): void {
  for (const table of book.tables()) {
    const cells = book.find(table.sheet)?.cells;
    if (!cells || !table.hasNames) continue;
    const taken = new Set(table.columns.map((name) => name.toLowerCase()));
    for (const [index, from] of table.columns.entries()) {
      const place = { row: table.area.top, column: table.area.left + index };
      const value = cells.value(cells.cell(place));
      const entered = readableName(String(value ?? ''));
      if (squeezed(entered) === squeezed(from)) continue;
      // The old name is freed first, so that a change of case alone gets no number.
      taken.delete(from.toLowerCase());
      let to = entered || from;
      // With "Sum" taken the column becomes "Sum2", then "Sum3". An emptied heading gets its old
      // name back.
      for (let number = 2; taken.has(to.toLowerCase()); number += 1) to = `${entered || from}${number}`;
      taken.add(to.toLowerCase());
      if (to !== value) setValue(cells.ensure(place), to);
      if (to === from) continue;
      renameInFormulas(book, { table, from, to });
      table.root.child('tableColumns')?.elements[index]?.set('name', writtenName(to));
    }
  }
}

function renameInFormulas(book: Workbook, renamed: Parameters<typeof withColumnRenamed>[3]): void {
  const tables = book.tables();
  const rename = (formula: XmlElement | null, place: FormulaPlace) => {
    const text = formula?.text ?? '';
    const now = withColumnRenamed(text, tables, place, renamed);
    if (now !== text) formula?.children.splice(0, formula.children.length, escapeXml(now));
  };
  for (const { name: sheet, cells } of book.sheets) {
    cells.giveOwnFormulas();
    for (const [place, cell] of cells.filled()) {
      rename(cell.child('f'), { sheet, ...place });
    }
  }
  const { root, sheet, area } = renamed.table;
  // The table's own formulas stand in no cell. A place inside the table lets references without a
  // table name find it.
  const first = { sheet, row: area.top + 1, column: area.left };
  for (const formula of root.descendants('calculatedColumnFormula', 'totalsRowFormula')) rename(formula, first);
}
