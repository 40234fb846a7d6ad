/*
 * Draws the model's window as a strip of coloured segments, each as wide as its share of the
 * window, with the hatched reserve last. The class names stand in lookup tables that are exported
 * along with the bar.
 */
import { mergeClasses } from '../../kit/merge-classes.ts';
import type { ContextFill } from '../../turn/messages/context-fill.ts';
import type { BreakdownRow, ContextView } from './context-view.ts';

/**
 * Typed over the row keys, so a key added to `BreakdownRow` fails the type check until it has a
 * colour here.
 */
export const ROW_COLOR: Record<BreakdownRow['key'], string> = {
  messages: 'bg-fill-messages',
  systemTools: 'bg-fill-tools',
  connectorTools: 'bg-fill-connectors',
  foundBySearch: 'bg-fill-found',
  systemPrompt: 'bg-fill-prompt',
  skills: 'bg-fill-skills',
  connectorInstructions: 'bg-fill-instructions',
  files: 'bg-fill-files',
};

export const HATCHED = 'bg-[repeating-linear-gradient(135deg,var(--field-border)_0_1px,transparent_1px_4px)] bg-muted';

export const LEVEL_COLOR: Record<ContextFill['level'], string> = {
  normal: 'text-muted-foreground',
  warning: 'text-attention',
  full: 'text-destructive',
};

/** All of the model's window, with what fills it. The card tells the same in words. */
export function WindowBar({ view, className }: { readonly view: ContextView; readonly className?: string }) {
  const { fill, rows, reserve } = view;
  // Without a breakdown all the used tokens are drawn as one segment in the colour of messages.
  const segments = rows ?? [{ key: 'messages', tokens: fill.used } as const];
  return (
    <span aria-hidden="true" className={mergeClasses('flex overflow-hidden rounded-full bg-muted', className)}>
      {segments.map(({ key, tokens }) => (
        <Segment key={key} share={tokens / fill.window} look={ROW_COLOR[key]} />
      ))}
      <Segment share={reserve / fill.window} look={HATCHED} />
    </span>
  );
}

/**
 * `share` is a fraction: 50 000 tokens of a 200 000 window give 0.25, a width of 25%. Segments
 * don't shrink, so shares that add up to more than 1 are cut off at the bar's end.
 */
function Segment({ share, look }: { readonly share: number; readonly look: string }) {
  return <span className={`shrink-0 transition-[width] ${look}`} style={{ width: `${share * 100}%` }} />;
}
