import type { ShownBlock, ShownSpec } from '../../../dashboard-spec/shown/shown-spec.ts';
import { formatValue } from '../formatting/format-value.ts';

const PLACEHOLDER = /\{\{([^{}]*)\}\}/g;

/** A text of a dashboard with its values written out, for places that can't show live ones. */
export const plainText = ({ values }: Pick<ShownSpec, 'values'>, text: string) =>
  text.replace(PLACEHOLDER, (_, id: string) => {
    const value = values[id.trim()];
    return value ? formatValue(value.value, value.semantic) : '?';
  });

const TITLE_LIMIT = 60;

/** In one line, of 60 characters at most. */
export function clipTitle(text: string): string {
  const line = [...text.replace(/\s+/g, ' ').trim()];
  return line.length > TITLE_LIMIT ? `${line.slice(0, TITLE_LIMIT - 1).join('')}…` : line.join('');
}

/** A finding that the computed numbers speak against. */
export const isRefuted = (block: ShownBlock) => block.kind === 'insight' && block.status === 'broken';

/** What a block is called where there is little room. */
export function blockTitle(spec: Pick<ShownSpec, 'values'>, block: ShownBlock): string {
  if (isRefuted(block)) return 'Вывод убран';
  const title = block.kind === 'chart' ? block.chart.title : block.kind === 'note' ? block.text : block.title;
  return clipTitle(plainText(spec, title));
}
