import type { BrowserShortcut } from './browser-thread.ts';

/** The keys of the built-in browser, pressed with Cmd on macOS and Ctrl elsewhere, for the window and its pages alike. */
export const BROWSER_SHORTCUT_KEYS: Readonly<
  Record<BrowserShortcut, { readonly code: string; readonly shift: boolean }>
> = {
  'toggle-panel': { code: 'KeyB', shift: true },
  address: { code: 'KeyL', shift: false },
  'new-tab': { code: 'KeyT', shift: false },
  'close-tab': { code: 'KeyW', shift: false },
  'reopen-tab': { code: 'KeyT', shift: true },
};

const SHORTCUTS = Object.keys(BROWSER_SHORTCUT_KEYS) as BrowserShortcut[];

interface Press {
  readonly code: string;
  readonly control: boolean;
  readonly meta: boolean;
  readonly shift: boolean;
  readonly alt: boolean;
}

export function browserShortcutOf(press: Press, mac: boolean): BrowserShortcut | null {
  const { code, control, meta, shift, alt } = press;
  if (alt || control === mac || meta !== mac) return null;
  const pressed = SHORTCUTS.find((name) => {
    const keys = BROWSER_SHORTCUT_KEYS[name];
    return keys.code === code && keys.shift === shift;
  });
  return pressed ?? null;
}
