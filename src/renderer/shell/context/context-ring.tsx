/*
 * Draws the fill of the context window as a small ring inside a button that opens more detail. It
 * reads the same view as the context card, so both follow the same figures. The arc is a dashed
 * circle whose offset depends on the share.
 */
import { Button } from '../../kit/button.tsx';
import { Hint } from '../../kit/tooltip.tsx';
import { summaryLabel, type WindowModel } from './context-view.ts';
import { useContextView } from './use-context-view.ts';
import { LEVEL_COLOR } from './window-bar.tsx';

const SIZE = 16;
const RADIUS = 6;
/**
 * The stroke lies half on each side of the radius: 6 + 1.25 = 7.25, which stays within the 8 from
 * centre to edge.
 */
const STROKE = 2.5;
/**
 * About 37.7. One dash of this length covers the circle, and a share of 0.25 shifts it by 28.3,
 * leaving 9.4 visible.
 */
const CIRCUMFERENCE = 2 * Math.PI * RADIUS;

interface ContextRingProps {
  readonly model: WindowModel | null;
  readonly threadId: string | null;
  readonly onOpen: () => void;
}

/** How full the model's window is, at a glance; more about it opens from here. */
export function ContextRing({ model, threadId, onOpen }: ContextRingProps) {
  const view = useContextView(model, threadId);
  if (!view) return null;
  const { share, level } = view.fill;
  // Right after a compaction of unknown size a percentage would mislead, so none is named.
  const label = view.sizeUnknown ? 'Контекст сжат' : `Контекст: ${summaryLabel(view).toLowerCase()}`;
  const circle = { cx: SIZE / 2, cy: SIZE / 2, r: RADIUS, fill: 'none', strokeWidth: STROKE };
  return (
    <Hint text={label}>
      <Button
        size="icon"
        aria-label={label}
        // Whoever writes goes on writing.
        onMouseDown={(press) => press.preventDefault()}
        onClick={onOpen}
      >
        <svg aria-hidden="true" width={SIZE} height={SIZE} className={`-rotate-90 ${LEVEL_COLOR[level]}`}>
          <circle {...circle} className="stroke-field-border/35" />
          <circle
            {...circle}
            stroke="currentColor"
            strokeDasharray={CIRCUMFERENCE}
            strokeDashoffset={CIRCUMFERENCE * (1 - share)}
            className="transition-[stroke-dashoffset]"
          />
        </svg>
      </Button>
    </Hint>
  );
}
