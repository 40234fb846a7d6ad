/*
 * Draws a table with sortable titles, body rows and an optional row of totals. TableFrame holds no
 * state: sorting, picked rows and busyness come in as props, and a click on a title only reports
 * the column's id through onSort. Body and foot go through the same RowCells, so totals are
 * written and aligned like the values above them. Each text comes from tableCell, which prefers
 * the column's own writer to its semantic.
 */
import ArrowDown from 'lucide-react/icons/arrow-down';
import ArrowUp from 'lucide-react/icons/arrow-up';
import type { Ref } from 'react';
import type { Cell } from '../../../dashboard-spec/slices/slice-results.ts';
import type { Semantic } from '../../../dashboard-spec/spec-fields.ts';
import { AMOUNT_SEMANTIC_TYPES, NUMERIC_SEMANTIC_TYPES } from '../../../dashboard-spec/vocabulary.ts';
import { formatDate } from '../formatting/dates.ts';
import { formatValue } from '../formatting/format-value.ts';
import type { Arrangement, TableColumn, TableRow } from './records-source.ts';

interface TableFrameProps {
  /**
   * Goes to the wrapper that scrolls, not to the table itself.
   */
  readonly ref: Ref<HTMLDivElement>;
  readonly columns: readonly TableColumn[];
  readonly rows: readonly TableRow[];
  /** Stands at the foot. */
  readonly total?: readonly Cell[] | undefined;
  /** Whether a row stands out. */
  readonly marked?: ((cells: readonly Cell[]) => boolean) | undefined;
  /** Rows that the reader has pointed at, by their keys. */
  readonly picked?: ReadonlySet<number> | undefined;
  /**
   * Only tells which title shows a direction; the rows must come already sorted.
   */
  readonly sort?: Arrangement['sort'] | undefined;
  /** Makes the columns' titles buttons. */
  readonly onSort?: ((column: string) => void) | undefined;
  readonly label?: string;
  readonly busy?: boolean;
}

/** A table with these rows, and what it may scroll in. */
export function TableFrame({ ref, columns, rows, total, marked, picked, sort, onSort, label, busy }: TableFrameProps) {
  return (
    <div ref={ref} className="tbl-wrap" aria-busy={busy}>
      <table className="tbl" aria-label={label}>
        <thead>
          <tr>
            {columns.map((column) => (
              <Title key={column.id} column={column} sort={sort} onSort={onSort} />
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map(({ key, cells }) => {
            // Without a set no row is picked. A picked row and a marked one look the same, but
            // only the picked one gets aria-current; for the others undefined leaves the attribute
            // out.
            const isPicked = picked?.has(key) ?? false;
            return (
              <tr
                key={key}
                data-key={key}
                aria-current={isPicked || undefined}
                className={isPicked || marked?.(cells) ? 'hl' : undefined}
              >
                <RowCells columns={columns} cells={cells} />
              </tr>
            );
          })}
        </tbody>
        {total && (
          <tfoot>
            <tr>
              <RowCells columns={columns} cells={total} />
            </tr>
          </tfoot>
        )}
      </table>
    </div>
  );
}

/**
 * Takes both types from the frame's props, so they can't drift apart.
 */
interface TitleProps extends Pick<TableFrameProps, 'sort' | 'onSort'> {
  readonly column: TableColumn;
}

function Title({ column: { id, title, semantic }, sort, onSort }: TitleProps) {
  // Null for every column but the sorted one; such a title gets no aria-sort, and its arrow gets
  // the class "unsorted".
  const direction = sort?.column === id ? sort.direction : null;
  // A column that isn't sorted has the upward arrow too, so a title button holds an arrow in any
  // state.
  const Arrow = direction === 'desc' ? ArrowDown : ArrowUp;
  return (
    <th
      scope="col"
      className={cellClass(semantic)}
      aria-sort={direction ? (direction === 'asc' ? 'ascending' : 'descending') : undefined}
    >
      {onSort ? (
        <button type="button" className="tbl-sort" title="Сортировать" onClick={() => onSort(id)}>
          {title}
          <Arrow aria-hidden="true" size={12} className={direction ? undefined : 'unsorted'} />
        </button>
      ) : (
        title
      )}
    </th>
  );
}

function tableCell(cell: Cell | undefined, { semantic, write }: TableColumn): string {
  // Comes before the writer, which takes only texts and numbers and must not be given null.
  if (cell === null || cell === undefined) return '';
  // The writer wins over the semantic: a stored timestamp has the semantic of a day, yet its
  // writer shows the time as well.
  if (write) return write(cell);
  if (semantic.t === 'date') return formatDate(cell, semantic.grain, 'table');
  // Whoever adds them up needs them in full.
  return formatValue(cell, semantic, { exact: AMOUNT_SEMANTIC_TYPES.has(semantic.t) });
}

/** Numbers stand to the right. */
const cellClass = ({ t }: Semantic) => (NUMERIC_SEMANTIC_TYPES.has(t) ? 'n' : undefined);

/** What is longer may not fit in a cell. */
const SHORT_TEXT = 40;

interface RowCellsProps {
  readonly columns: readonly TableColumn[];
  /**
   * In the order of the columns, since they are matched by place; cells beyond the last column
   * aren't shown.
   */
  readonly cells: readonly Cell[];
}

/** One row of a table, in words. */
const RowCells = ({ columns, cells }: RowCellsProps) =>
  columns.map((column, place) => {
    // A place that the row doesn't have gives undefined, which reads as a blank.
    const text = tableCell(cells[place], column);
    return (
      <td key={column.id} className={cellClass(column.semantic)}>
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
