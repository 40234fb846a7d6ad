/*
 * Draws a table block in one of two forms: with controls in the context an interactive DataTable,
 * without them a still TableFrame holding all the block's rows. Both get the same total and the
 * same highlighting test.
 */
import { useContext, useMemo } from 'react';
import type { ShownSpec, ShownTable } from '../../../dashboard-spec/shown/shown-spec.ts';
import type { Cell } from '../../../dashboard-spec/slices/slice-results.ts';
import { clientRows } from '../data/client-rows.ts';
import { DataTable } from '../data/data-table.tsx';
import { TableFrame } from '../data/table-frame.tsx';
import { countRows } from '../formatting/units.ts';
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
      {block.cut && <div className="ch-sub">Показаны первые {countRows(block.rows.length)}</div>}
      {controls ? <LiveTable spec={spec} block={block} /> : <AuthorTable block={block} />}
      <SourceLine spec={spec} block={block} />
    </>
  );
}

function LiveTable({ spec, block }: TableViewProps) {
  const { columns, rows, total, title } = block;
  // Rebuilt only when columns or rows are other objects, not on each render.
  const source = useMemo(() => clientRows(columns, rows), [columns, rows]);
  return <DataTable source={source} total={total} marked={highlightOf(block)} label={plainText(spec, title)} />;
}

/** All rows at once, as on paper. */
function AuthorTable({ block }: { readonly block: ShownTable }) {
  const { columns, total } = block;
  const rows = block.rows.map((cells, key) => ({ key, cells }));
  return <TableFrame ref={fitToCard} columns={columns} rows={rows} total={total} marked={highlightOf(block)} />;
}

/** On paper nothing scrolls: what is wider than its card is written smaller. */
function fitToCard(card: HTMLElement | null): void {
  // React calls this ref with null when the table goes away; both reads then give undefined and
  // nothing happens.
  const room = card?.clientWidth;
  const table = card?.querySelector('table');
  // A table 1000 wide in a card of 800 gets a zoom of 0.8. A narrower table isn't enlarged, and a
  // card with no width yet is passed over.
  if (table && room && table.offsetWidth > room) table.style.zoom = String(room / table.offsetWidth);
}

function highlightOf({ columns, highlight }: ShownTable): (cells: readonly Cell[]) => boolean {
  // Found once for the table, then used for each row; −1 means no row is marked.
  const place = columns.findIndex(({ id }) => id === highlight?.column);
  // Cells are compared as text: the number 5 matches "5", and an empty or absent cell matches
  // "null".
  return (cells) => highlight !== undefined && place >= 0 && highlight.values.includes(String(cells[place] ?? null));
}
