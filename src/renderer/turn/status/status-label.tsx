import { useEffect, useLayoutEffect, useState } from 'react';
import { mergeClasses } from '../../kit/merge-classes.ts';
import type { StatusLineState } from './status-wording.ts';
import './status-label.css';

interface StatusLabelProps {
  readonly label: string;
  /** Told while the pointer rests on it. */
  readonly title: string;
  /** Over several lines, where it would otherwise be cut. */
  readonly wraps: boolean;
}

export function StatusLabel({ label, title, wraps }: StatusLabelProps) {
  const { current, leaving, generation } = useCrossFade(label);
  const look = wraps ? 'block py-1 wrap-anywhere' : 'block truncate py-1';
  return (
    <span className="max-w-full min-w-0">
      <span
        key={generation}
        data-status-label=""
        title={title}
        className={mergeClasses(look, generation > 0 && 'turn-label-entering')}
      >
        {current}
      </span>
      {leaving !== null && (
        <span
          key={`leaving-${generation}`}
          aria-hidden="true"
          data-status-leaving=""
          className="turn-label-leaving pointer-events-none absolute inset-x-0 top-0 truncate py-1"
        >
          {leaving}
        </span>
      )}
    </span>
  );
}

const LABEL_EXIT_MS = 150;

interface Layers {
  readonly current: string;
  readonly leaving: string | null;
  /** Rises with every change. */
  readonly generation: number;
}

/** The label, and for a moment the one that it replaced. */
function useCrossFade(label: string): Layers {
  const [layers, setLayers] = useState<Layers>({ current: label, leaving: null, generation: 0 });
  const { current, generation } = layers;
  if (label !== current) setLayers({ current: label, leaving: current, generation: generation + 1 });

  // Its time runs from the frame that shows it, however busy the page is.
  useLayoutEffect(() => {
    if (generation === 0) return;
    const timer = setTimeout(() => setLayers((now) => ({ ...now, leaving: null })), LABEL_EXIT_MS);
    return () => clearTimeout(timer);
  }, [generation]);
  return layers;
}

const LABEL_HOLD_MS = 2000;
/** What changes many times a second while work goes on. */
const HELD_KINDS: readonly StatusLineState['kind'][] = ['working', 'silent', 'worried'];

/** What to show now: while work goes on, each label stays long enough to be read. */
export function useHeldLabel({ label, kind }: StatusLineState): Pick<StatusLineState, 'label' | 'kind'> {
  const [shown, setShown] = useState(() => ({ label, kind, at: Date.now() }));
  const changed = label !== shown.label || kind !== shown.kind;
  const held = HELD_KINDS.includes(kind) && HELD_KINDS.includes(shown.kind);
  if (changed && !held) setShown({ label, kind, at: Date.now() });

  useEffect(() => {
    if (!changed || !held) return;
    const show = () => setShown({ label, kind, at: Date.now() });
    const timer = setTimeout(show, Math.max(0, shown.at + LABEL_HOLD_MS - Date.now()));
    return () => clearTimeout(timer);
  }, [changed, held, label, kind, shown.at]);
  return shown;
}
