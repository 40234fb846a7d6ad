import type { ShownBlock, ShownSpec } from '../../../dashboard-spec/shown/shown-spec.ts';
import { blockDatasetTitle } from '../origins/provenance.ts';

interface SourceLineProps {
  readonly spec: ShownSpec;
  readonly block: ShownBlock;
}

/** Where the numbers of a chart or table come from. */
export function SourceLine({ spec, block }: SourceLineProps) {
  const title = blockDatasetTitle(spec, block);
  return title && <div className="blk-src">Источник: {title}</div>;
}
