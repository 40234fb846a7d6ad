/*
 * Turns a row's cells into table cells, with the text chosen by each column's semantic. Cells and
 * columns are matched by place, so both must be in the same order. Long texts are wrapped in a
 * block that repeats them in its title.
 */
import type { Cell } from '../../../dashboard-spec/slices/slice-results.ts';
import type { Semantic } from '../../../dashboard-spec/spec-fields.ts';
import { NUMERIC_SEMANTIC_TYPES } from '../../../dashboard-spec/vocabulary.ts';
import { formatDate } from '../formatting/dates.ts';
import { formatValue } from '../formatting/format-value.ts';
import type { TableColumn } from './records-source.ts';

function tableCell(cell: Cell | undefined, semantic: Semantic): string {
  // A missing cell stays blank; formatValue would write a dash for it.
  if (cell === null || cell === undefined) return '';
  if (semantic.t === 'date') return formatDate(cell, semantic.grain, 'table');
  // Only counts and plain numbers are written in full here: 1234567 roubles still read as "1,2 млн
  // ₽".
  return formatValue(cell, semantic, { exact: semantic.t === 'count' || semantic.t === 'number' });
}

/** Numbers stand to the right. */
export const cellClass = ({ t }: Semantic) => (NUMERIC_SEMANTIC_TYPES.has(t) ? 'n' : undefined);

/** What is longer may not fit in a cell. */
const SHORT_TEXT = 40;

interface RowCellsProps {
  readonly columns: readonly TableColumn[];
  /**
   * A row shorter than the columns leaves the last ones blank.
   */
  readonly cells: readonly Cell[];
}

/** One row of a table, in words. */
export const RowCells = ({ columns, cells }: RowCellsProps) =>
  columns.map(({ id, semantic }, place) => {
    const text = tableCell(cells[place], semantic);
    return (
      <td key={id} className={cellClass(semantic)}>
        {text.length > SHORT_TEXT ? (
          <div className="long" title={text}>
            {text}
          </div>
        ) : (
          text
        )}
      </td>
    );
  });
