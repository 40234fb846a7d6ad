import type { ShownBlock, ShownSpec } from '../../../dashboard-spec/shown/shown-spec.ts';
import { formatValue } from '../formatting/format-value.ts';
import { InlineText } from './rich-text.tsx';

interface NumberViewProps {
  readonly spec: ShownSpec;
  readonly block: Extract<ShownBlock, { kind: 'number' }>;
}

/** One large figure. */
export function NumberView({ spec, block }: NumberViewProps) {
  const value = spec.values[block.value];
  return (
    <>
      <div className="num-title">
        <InlineText spec={spec} text={block.title} />
      </div>
      <div className="num-value">{value ? formatValue(value.value, value.semantic) : '—'}</div>
    </>
  );
}
