import { browserShortcutOf } from '../../shared/browser-shortcuts.ts';
import type { BrowserShortcut } from '../../shared/browser-thread.ts';
import { ON_MAC } from './chords.ts';

/** The key of the built-in browser that was pressed, if it is one. */
export function shortcutOfEvent(event: KeyboardEvent): BrowserShortcut | null {
  const { code, ctrlKey, metaKey, shiftKey, altKey } = event;
  return browserShortcutOf({ code, control: ctrlKey, meta: metaKey, shift: shiftKey, alt: altKey }, ON_MAC);
}
