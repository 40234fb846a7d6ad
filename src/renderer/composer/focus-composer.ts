import { focusTaken } from '../kit/focus-return.ts';

/** Where the person writes; null while nothing can be written. */
export function messageField(): HTMLTextAreaElement | null {
  return document.querySelector('[data-composer-input]:enabled');
}

/** Puts the person back where they write, or before the dialog that covers it. False while nothing can be written. */
export function focusComposer(): boolean {
  const field = document.querySelector<HTMLElement>('[data-slot="pane-dialog"]') ?? messageField();
  field?.focus();
  return field !== null;
}

/** Whether the person is there, or nowhere else. */
export function isAtComposer(): boolean {
  return !focusTaken() || document.activeElement?.closest('[data-composer]') !== null;
}

/** For a layer that has closed, in place of giving the focus back to the button that opened it. */
export function returnToComposer(closed: Event): void {
  if (!focusTaken() && focusComposer()) closed.preventDefault();
}
