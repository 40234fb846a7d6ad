import { areaAround, areaName, cellName, parseArea, parseCell } from './addresses.ts';
import { markArrayFormula } from './array-formulas.ts';
import { type CellChange, EditBatch } from './edit-batch.ts';
import { setValue } from './sheet-cells.ts';
import { withAreas } from './table-references.ts';
import type { Workbook } from './workbook.ts';

/** One batch of the assistant, as long as it can be taken back. */
export interface DoneBatch {
  readonly id: string;
  readonly label: string;
  /** The whole file. */
  readonly before: Buffer;
  readonly after: Buffer;
  readonly contents: ReturnType<EditBatch['contentsBefore']>;
  readonly others: EditBatch['others'];
}

/** The batch's cells in which somebody has entered something else since. */
export function changedSince({ contents }: DoneBatch, now: Workbook, after: Workbook): { sheet: string; a: string }[] {
  const entered = (book: Workbook, { sheet, place }: DoneBatch['contents'][number]) => {
    const cells = book.find(sheet)?.cells;
    const cell = cells?.cell(place) ?? null;
    return cells?.formula(cell) ?? JSON.stringify(cells?.value(cell));
  };
  return contents
    .filter((content) => entered(now, content) !== entered(after, content))
    .map(({ sheet, place }) => ({ sheet, a: cellName(place) }));
}

/** Gives the batch's cells what they held before, in a workbook that has changed elsewhere. Names what doesn't come back that way. */
export function putBack({ contents, others }: DoneBatch, now: Workbook): string[] {
  for (const { sheet, place, before } of contents) {
    const cells = now.find(sheet)?.cells;
    cells?.giveOwnFormulas();
    if (!cells) continue;
    const cell = cells.ensure(place);
    setValue(cell, before.value, before.formula);
    if (before.formula === null) continue;
    markArrayFormula(cell, place, withAreas(before.formula, now.tables(), { sheet, ...place }));
  }
  new EditBatch(now).finish();
  return others.map(({ sheet, range, what }) => `${what}: ${sheet}${range ? `!${range}` : ''}`);
}

/** The area of each sheet in which something has changed. */
export function changedPlaces(
  cells: readonly Pick<CellChange, 'sheet' | 'a'>[],
  others: EditBatch['others'],
): { sheet: string; range: string | null }[] {
  const sheets = new Set([...cells, ...others].map(({ sheet }) => sheet));
  return Array.from(sheets, (sheet) => {
    const places = cells.flatMap(({ sheet: own, a }) => (own === sheet ? (parseCell(a) ?? []) : []));
    const corners = others.flatMap(({ sheet: own, range }) => {
      const area = own === sheet ? parseArea(range ?? '') : null;
      return area
        ? [
            { row: area.top, column: area.left },
            { row: area.bottom, column: area.right },
          ]
        : [];
    });
    const around = areaAround([...places, ...corners]);
    return { sheet, range: around && areaName(around) };
  });
}
