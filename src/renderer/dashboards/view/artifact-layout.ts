/*
 * Resolves the row plan of a dashboard into rows that hold the blocks themselves. It fills the
 * named rows, notes the first row of each block, then walks the blocks in order to slot in the
 * unnamed ones.
 */
import type { ShownBlock, ShownSpec } from '../../../dashboard-spec/shown/shown-spec.ts';
import type { ROW_WIDTHS } from '../../../dashboard-spec/vocabulary.ts';

interface LayoutCell {
  readonly block: ShownBlock;
  readonly width: (typeof ROW_WIDTHS)[number];
}

interface LayoutRow {
  readonly key: string;
  readonly cells: readonly LayoutCell[];
}

/** The rows of a dashboard. A block that none of them names takes one of its own, before the next block that has a place. */
export function artifactLayout({ blocks, rows }: Pick<ShownSpec, 'blocks' | 'rows'>): readonly LayoutRow[] {
  const byId = new Map(blocks.map((block) => [block.id, block]));
  const placed = rows.map(({ blocks: cells }, index) => ({
    key: `row-${index}`,
    cells: cells.flatMap(({ id, width }): LayoutCell[] => {
      // An id without a block is dropped, so a row can end up with no cells.
      const block = byId.get(id);
      return block ? [{ block, width }] : [];
    }),
  }));
  const firstRow = new Map<string, number>();
  for (const [index, { cells }] of placed.entries()) {
    for (const { block } of cells) if (!firstRow.has(block.id)) firstRow.set(block.id, index);
  }

  const before = placed.map((): LayoutRow[] => []);
  let waiting: LayoutRow[] = [];
  for (const block of blocks) {
    const row = firstRow.get(block.id);
    if (row === undefined) {
      waiting.push({ key: `own-${block.id}`, cells: [{ block, width: '1' }] });
    } else {
      // Blocks a, x, b with rows [b], [a]: x waits until b, whose row comes first, and the result
      // is x, b, a.
      before[row]!.push(...waiting);
      waiting = [];
    }
  }
  return [...placed.flatMap((row, index) => [...before[index]!, row]), ...waiting];
}
