/*
 * Shows a running recording with its levels, its time and the buttons to cancel or finish it. The
 * bar reads its progress from the dictation and hands every action back to it, holding nothing of
 * the recording itself. The lane of levels has a second duty: with each new track it checks
 * whether it can still be seen, and if not, has the microphone switched off.
 */
import Check from 'lucide-react/icons/check';
import X from 'lucide-react/icons/x';
import { type KeyboardEvent, type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react';
import { Button } from '../../kit/button.tsx';
import { takeFreeFocus } from '../../kit/focus-return.ts';
import { Hint } from '../../kit/tooltip.tsx';
import type { Dictation } from './dictation.ts';
import {
  BAR_GAP_PX,
  BAR_WIDTH_PX,
  barHeight,
  barsThatFit,
  elapsedLabel,
  fitTrack,
  type LevelTrack,
} from './level-track.ts';
import { useRecordingProgress } from './use-voice-recording.ts';

interface RecordingBarProps {
  /**
   * Its cancel, stop and stopUnseen are handed on as bare functions, so they must not rely on
   * `this`.
   */
  readonly voice: Dictation;
  readonly extraAction?: ReactNode;
}

/** In place of the text field while the person speaks. */
export function RecordingBar({ voice, extraAction }: RecordingBarProps) {
  const { track, elapsedMs } = useRecordingProgress(voice);
  const stop = useRef<HTMLButtonElement>(null);
  // Reduced to a boolean so that a new element on each render doesn't run the effect again, only
  // its coming or going.
  const hasExtra = Boolean(extraAction);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a button that goes may have had the focus
  useEffect(() => {
    // Runs on mount too. The keys work only while the focus is inside the bar, so it must not get
    // lost with a button that disappears.
    takeFreeFocus(stop.current);
  }, [hasExtra]);
  const cancelOnEscape = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return;
    // Escape is used up here, so that no handler further out also acts on it.
    event.preventDefault();
    event.stopPropagation();
    voice.cancel();
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its buttons have the focus
    <div data-recording onKeyDown={cancelOnEscape}>
      <div className="flex items-center gap-3 px-4.5 text-answer">
        <span role="status" className="sr-only">
          Идёт запись
        </span>
        <Levels track={track} onHidden={voice.stopUnseen} />
        <span role="timer" aria-label="Время записи" className="text-small text-muted-foreground tabular-nums">
          {elapsedLabel(elapsedMs)}
        </span>
      </div>
      <div className="flex items-center gap-2 pt-1.5 pr-2.5 pb-2.5 pl-2">
        <Hint text="Отменить запись — сказанное никуда не уйдёт">
          <Button size="small" aria-label="Отменить запись" onClick={voice.cancel} className="text-muted-foreground">
            <X aria-hidden="true" size={16} />
            Отменить
          </Button>
        </Hint>
        <div className="flex-1" />
        {extraAction}
        {/* The time stands above it. */}
        <Hint side="bottom" text="Остановить запись и распознать">
          <Button
            look="primary"
            size="icon"
            aria-label="Остановить запись"
            ref={stop}
            onClick={voice.stop}
            className="rounded-full"
          >
            <Check aria-hidden="true" size={18} strokeWidth={2.25} />
          </Button>
        </Hint>
      </div>
    </div>
  );
}

interface LevelsProps {
  readonly track: LevelTrack;
  /** Nobody can see any more that the microphone is on. */
  readonly onHidden: () => void;
}

/**
 * Hiding is noticed with the next level, not at once, and is reported again with every level while
 * it lasts. That does no harm, because stopUnseen does nothing unless the phase is 'recording'.
 */
function Levels({ track, onHidden }: LevelsProps) {
  const lane = useRef<HTMLDivElement>(null);
  // No bars are drawn until the observer has reported the first width.
  const [width, setWidth] = useState(0);
  // Calls the newest onHidden without making it a reason to run the effect again.
  const hide = useEffectEvent(onHidden);
  useEffect(() => {
    const element = lane.current;
    if (!element) return;
    const observer = new ResizeObserver(() => setWidth(element.clientWidth));
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: looks again with each level
  useEffect(() => {
    // The chat stays as it is under a screen that lies over it.
    if (!lane.current?.checkVisibility() || lane.current.closest('[inert]:has(+ [data-overlay])')) hide();
  }, [track]);
  // The lane is full from the start: at 300 pixels it has 60 bars, and those without a level yet
  // are drawn at the height of silence. New levels come in at the right end.
  return (
    <div
      ref={lane}
      aria-hidden="true"
      style={{ gap: BAR_GAP_PX }}
      className="flex h-[1lh] min-w-0 flex-1 items-center justify-end overflow-clip"
    >
      {fitTrack(track, barsThatFit(width)).map((level, index) => (
        <span
          // biome-ignore lint/suspicious/noArrayIndexKey: a bar is its place
          key={index}
          style={{ width: BAR_WIDTH_PX, height: barHeight(level) }}
          className="shrink-0 rounded-full bg-primary"
        />
      ))}
    </div>
  );
}
