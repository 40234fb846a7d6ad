import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffectEvent,
  useLayoutEffect,
  useState,
} from 'react';
import { ConfirmDialog } from '../confirm-dialog.tsx';

export const LEAVE_UNSAVED = {
  title: 'Уйти без сохранения?',
  body: 'Несохранённые правки пропадут.',
  confirmLabel: 'Уйти',
  cancelLabel: 'Остаться',
};

/** Takes note of a place where something is written that isn't saved, until what it gives back is called. */
type NoteUnsaved = (letGo: () => void) => () => void;

export const GuardedArea = createContext<NoteUnsaved>(() => () => {});

/** Has whatever lies around ask before this is left. `letGo` is called once the person agrees to lose it. */
export function useUnsaved(isUnsaved: boolean, letGo: () => void = () => {}): void {
  const note = useContext(GuardedArea);
  const drop = useEffectEvent(letGo);
  // Later an Escape right after the first letter would still find nothing written.
  useLayoutEffect(() => (isUnsaved ? note(() => drop()) : undefined), [isUnsaved, note]);
}

interface LeaveGuard {
  /** Runs the step, once the person agrees to lose what they have written. */
  leave(step: () => void): void;
  /** For whoever draws the screen. */
  readonly question: ReactNode;
}

/** Stands before every way out of a form. */
export function useLeaveGuard(isDirty: boolean, onDiscard: () => void): LeaveGuard {
  const [held, setHeld] = useState<{ readonly step: () => void } | null>(null);
  const confirm = () => {
    setHeld(null);
    onDiscard();
    held?.step();
  };
  return {
    leave: (step) => (isDirty ? setHeld({ step }) : step()),
    question: held && (
      <ConfirmDialog {...LEAVE_UNSAVED} destructive busy={false} onConfirm={confirm} onCancel={() => setHeld(null)} />
    ),
  };
}

interface AreaGuard extends LeaveGuard {
  readonly isUnsaved: boolean;
  /** For the `GuardedArea` around all that it stands before. */
  readonly note: NoteUnsaved;
}

/** The same for a screen whose parts know themselves what isn't saved. */
export function useAreaGuard(): AreaGuard {
  const [places, setPlaces] = useState<readonly (() => void)[]>([]);
  const note = useCallback<NoteUnsaved>((letGo) => {
    setPlaces((known) => [...known, letGo]);
    return () => setPlaces((known) => known.filter((place) => place !== letGo));
  }, []);
  const isUnsaved = places.length > 0;
  const letGoOfAll = () => {
    for (const letGo of places) letGo();
  };
  useUnsaved(isUnsaved, letGoOfAll);
  return { ...useLeaveGuard(isUnsaved, letGoOfAll), isUnsaved, note };
}
