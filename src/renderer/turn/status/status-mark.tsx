/*
 * Draws the small mark beside a status label. The hook turns the mark's state into a frame number,
 * which picks one of the fixed paths, so the pulse is a change of path.
 */
import { mergeClasses } from '../../kit/merge-classes.ts';
import { OrvantaMark, SMALL_MARK } from '../../kit/orvanta-mark.tsx';
import type { StatusLineState } from '../view/status-line-state.ts';
import { useMarkFrame } from './use-mark-frame.ts';

const MARK_SIZE = 14;

/** From the mark at rest to the deepest point of its pulse: its bar closes, then it draws together. */
const MARK_FRAMES = [
  SMALL_MARK,
  'M8 8H248V248H8ZM90 153V177H166V153Z',
  'M8 8H248V248H8Z',
  'M15 15H241V241H15Z',
  'M22 22H234V234H22Z',
  'M28 28H228V228H28Z',
];

export function StatusMark({ mark }: { mark: StatusLineState['mark'] }) {
  const { frame, cycling } = useMarkFrame(mark);
  // Hidden from screen readers, as it is only a picture. `cycling || undefined` drops the
  // attribute altogether when false, so a selector can test for its presence.
  return (
    <span
      aria-hidden="true"
      data-mark-state={mark}
      data-mark-frame={frame}
      data-mark-cycling={cycling || undefined}
      className={mergeClasses('flex h-7 w-4 shrink-0 items-center justify-center', mark === 'dim' && 'opacity-40')}
    >
      <OrvantaMark
        size={MARK_SIZE}
        path={MARK_FRAMES[frame] ?? SMALL_MARK}
        {...(mark === 'static' && { color: 'currentcolor' })}
      />
    </span>
  );
}
