import { useEffect, useState } from 'react';
import type { StatusLineState } from '../view/status-line-state.ts';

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
