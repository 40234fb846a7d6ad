import { type ReactNode, useState } from 'react';
import { ConfirmDialog } from '../kit/confirm-dialog.tsx';

export const LEAVE_UNSAVED = {
  title: 'Уйти без сохранения?',
  body: 'Несохранённые правки пропадут.',
  confirmLabel: 'Уйти',
  cancelLabel: 'Остаться',
};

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
