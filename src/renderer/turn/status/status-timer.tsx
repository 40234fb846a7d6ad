import { formatDuration } from '../view/duration.ts';

/** Before that, the time says nothing. */
const TIMER_AFTER_MS = 5000;
const WIDEST_TIMER = '59 мин 59 с';

/** As wide as it can become from the start, so that nothing beside it moves. */
export function StatusTimer({ elapsedMs }: { elapsedMs: number }) {
  return (
    <span className="grid shrink-0 py-1 text-right whitespace-nowrap tabular-nums *:[grid-area:1/1]">
      <span aria-hidden="true" className="invisible">
        {WIDEST_TIMER}
      </span>
      <span data-status-timer="">{elapsedMs >= TIMER_AFTER_MS && formatDuration(elapsedMs)}</span>
    </span>
  );
}
