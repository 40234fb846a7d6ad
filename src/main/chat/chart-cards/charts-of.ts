import { asJsonObject } from '../../../contract/json-object.ts';

/** A chart of a dashboard, as the model wrote it; empty texts stand for what it left out. */
export interface WrittenChart {
  readonly block: string;
  readonly type: string;
  readonly slice: string;
}

export function chartsOf(spec: unknown): readonly WrittenChart[] {
  const { blocks } = asJsonObject(spec);
  if (!Array.isArray(blocks)) return [];
  return blocks.flatMap((written: unknown) => {
    const { kind, id, chart } = asJsonObject(written);
    const { type, slice } = asJsonObject(chart);
    if (kind !== 'chart' || typeof type !== 'string') return [];
    return [{ block: typeof id === 'string' ? id : '', type, slice: typeof slice === 'string' ? slice : '' }];
  });
}
