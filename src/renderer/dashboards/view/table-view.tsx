import type { ShownSpec, ShownTable } from '../../../dashboard-spec/shown/shown-spec.ts';
import { InlineText } from './rich-text.tsx';
import { SourceLine } from './source-line.tsx';

interface TableViewProps {
  readonly spec: ShownSpec;
  readonly block: ShownTable;
}

export function TableView({ spec, block }: TableViewProps) {
  return (
    <>
      <div className="tbl-title">
        <InlineText spec={spec} text={block.title} />
      </div>
      <SourceLine spec={spec} block={block} />
    </>
  );
}
