/*
 * Draws the beginning of a dashboard at a third of its size. The unknown spec is read first, and
 * if that fails nothing is drawn. Otherwise it is cut to its first rows and given to the ordinary
 * ArtifactView without controls.
 */
import '../../read-without-eval.ts';
import { useMemo } from 'react';
import type { ShownSpec } from '../../../dashboard-spec/shown/shown-spec.ts';
import { artifactLayout } from '../view/artifact-layout.ts';
import { ArtifactView } from '../view/artifact-view.tsx';
import { shownSpec } from '../view/shown-dashboard.ts';

/** More than these never fit into the picture. */
const ROWS_SEEN = 4;
const TABLE_ROWS_SEEN = 20;

export function ThumbnailView({ spec }: { readonly spec: unknown }) {
  const reading = useMemo(() => shownSpec(spec), [spec]);
  const beginning = useMemo(() => (reading.ok ? beginningOf(reading.spec) : null), [reading]);
  return (
    beginning && (
      <div className="min-h-full w-[300%] origin-top-left scale-[calc(1/3)] animate-appear bg-background p-6">
        <ArtifactView spec={beginning} controls={false} />
      </div>
    )
  );
}

/**
 * Cuts by laid-out rows, so blocks that no row names count as well. The rows of the spec stay
 * whole, since artifactLayout drops ids without a block. A table of 500 rows goes on with 20.
 */
function beginningOf(spec: ShownSpec): ShownSpec {
  const rows = artifactLayout(spec).slice(0, ROWS_SEEN);
  const seen = new Set(rows.flatMap(({ cells }) => cells.map(({ block }) => block.id)));
  const blocks = spec.blocks.filter(({ id }) => seen.has(id));
  return {
    ...spec,
    blocks: blocks.map((block) =>
      block.kind === 'table' ? { ...block, rows: block.rows.slice(0, TABLE_ROWS_SEEN) } : block,
    ),
  };
}
