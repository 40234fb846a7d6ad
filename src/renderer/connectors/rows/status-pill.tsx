/*
 * Draws the rounded label of a row's state, with wording and tone from `stateBadge`.
 */
import { type ConnectorRow, stateBadge } from './connector-rows.ts';

/**
 * Needs an entry for each tone that `BADGES` uses. The dot in the pill takes its colour from the
 * text class here, through `bg-current`.
 */
const PILL_TONES = {
  ok: 'bg-positive/10 text-positive',
  bad: 'bg-destructive-surface text-destructive',
  warn: 'bg-attention/10 text-attention',
  muted: 'bg-muted text-muted-foreground',
};

/** How the person stands with a connector. */
export function StatusPill({ row }: { readonly row: Pick<ConnectorRow, 'state'> }) {
  const { label, tone } = stateBadge(row.state);
  return (
    <span
      className={`inline-flex shrink-0 items-center gap-1.5 rounded-full px-2 py-0.5 text-caption whitespace-nowrap ${PILL_TONES[tone]}`}
    >
      <span aria-hidden="true" className="size-1.5 rounded-full bg-current" />
      {label}
    </span>
  );
}
