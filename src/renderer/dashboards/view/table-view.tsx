import { useContext, useMemo } from 'react';
import type { ShownSpec, ShownTable } from '../../../dashboard-spec/shown/shown-spec.ts';
import type { Cell } from '../../../dashboard-spec/slices/slice-results.ts';
import { clientRows } from '../data/client-rows.ts';
import { DataTable } from '../data/data-table.tsx';
import { cellClass, RowCells } from '../data/table-cells.tsx';
import { ControlsContext } from '../view-services.ts';
import { plainText } from './plain-text.ts';
import { InlineText } from './rich-text.tsx';
import { SourceLine } from './source-line.tsx';

interface TableViewProps {
  readonly spec: ShownSpec;
  readonly block: ShownTable;
}

/** A table that was written into the dashboard. */
export function TableView({ spec, block }: TableViewProps) {
  const controls = useContext(ControlsContext);
  return (
    <>
      <div className="tbl-title">
        <InlineText spec={spec} text={block.title} />
      </div>
      {controls ? <LiveTable spec={spec} block={block} /> : <AuthorTable block={block} />}
      <SourceLine spec={spec} block={block} />
    </>
  );
}

function LiveTable({ spec, block }: TableViewProps) {
  const { columns, rows, total, title } = block;
  const source = useMemo(() => clientRows(columns, rows), [columns, rows]);
  return <DataTable source={source} total={total} marked={highlightOf(block)} label={plainText(spec, title)} />;
}

/** All rows at once, as on paper. */
function AuthorTable({ block }: { readonly block: ShownTable }) {
  const { columns, rows, total } = block;
  const isHighlighted = highlightOf(block);
  return (
    <div className="tbl-wrap">
      <table ref={fitToCard} className="tbl">
        <thead>
          <tr>
            {columns.map(({ id, title, semantic }) => (
              <th key={id} scope="col" className={cellClass(semantic)}>
                {title}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map((cells, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: they never change their places
            <tr key={index} className={isHighlighted(cells) ? 'hl' : undefined}>
              <RowCells columns={columns} cells={cells} />
            </tr>
          ))}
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

/** On paper nothing scrolls: what is wider than its card is written smaller. */
function fitToCard(table: HTMLTableElement | null): void {
  const room = table?.parentElement?.clientWidth;
  if (table && room && table.offsetWidth > room) table.style.zoom = String(room / table.offsetWidth);
}

function highlightOf({ columns, highlight }: ShownTable): (cells: readonly Cell[]) => boolean {
  const place = columns.findIndex(({ id }) => id === highlight?.column);
  return (cells) => highlight !== undefined && place >= 0 && highlight.values.includes(String(cells[place] ?? null));
}
