import { createContext, type ReactNode, useContext, useLayoutEffect, useState } from 'react';
import { ConfirmDialog } from '../kit/confirm-dialog.tsx';

export const LEAVE_UNSAVED = {
  title: 'Уйти без сохранения?',
  body: 'Несохранённые правки пропадут.',
  confirmLabel: 'Уйти',
  cancelLabel: 'Остаться',
};

/** Counts the places in the open settings where something is written that isn't saved. */
export const UnsavedPlaces = createContext<(change: 1 | -1) => void>(() => {});

/** Has the settings ask before they drop what is written here. */
export function useUnsaved(isUnsaved: boolean): void {
  const count = useContext(UnsavedPlaces);
  // Later an Escape right after the first letter would still find nothing written.
  useLayoutEffect(() => {
    if (!isUnsaved) return;
    count(1);
    return () => count(-1);
  }, [isUnsaved, count]);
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
