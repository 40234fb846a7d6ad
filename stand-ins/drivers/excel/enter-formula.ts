import type { CellPlace } from './addresses.ts';
import { markArrayFormula } from './array-formulas.ts';
import { writtenFormula } from './newer-functions.ts';
import { setValue } from './sheet-cells.ts';
import { storedReferences, withAreas } from './table-references.ts';
import type { Sheet, Workbook } from './workbook.ts';

/** Writes a formula as somebody types it, without its "=". Its result comes by the next calculation. */
export function enterFormula(book: Workbook, sheet: Sheet, place: CellPlace, typed: string): void {
  const [tables, at] = [book.tables(), { sheet: sheet.name, ...place }];
  const formula = storedReferences(typed, tables, at);
  const cell = sheet.cells.ensure(place);
  setValue(cell, null, writtenFormula(formula));
  markArrayFormula(cell, place, withAreas(formula, tables, at));
}
