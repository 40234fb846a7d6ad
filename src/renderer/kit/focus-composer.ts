import { focusTaken } from './focus-return.ts';

/** Where the person writes; null while nothing can be written. */
export function messageField(): HTMLTextAreaElement | null {
  return document.querySelector('[data-composer-input]:enabled');
}

/**
 * Puts the person back where they write, or before the dialog that covers it; in a chat that can only be read, to its
 * messages. False while there is no such place.
 */
export function focusComposer(): boolean {
  const place =
    document.querySelector<HTMLElement>('[data-slot="pane-dialog"]') ??
    messageField() ??
    document.querySelector<HTMLElement>('[data-feed="read-only"]');
  place?.focus();
  return place !== null;
}

/** Whether the person is there, or nowhere else. */
export function isAtComposer(): boolean {
  return !focusTaken() || document.activeElement?.closest('[data-composer]') !== null;
}

/** For a layer that has closed, in place of giving the focus back to the button that opened it. */
export function returnToComposer(closed: Event): void {
  if (!focusTaken() && focusComposer()) closed.preventDefault();
}
