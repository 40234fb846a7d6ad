/** Presses by which Chromium itself would act: open windows and panels, search, print, save, zoom, reload, close. */
const BROWSER_KEYS: ReadonlySet<string> = new Set([
  ...['F1', 'F3', 'F5', 'F6', 'F7', 'F10', 'F11', 'F12', 'BrowserBack', 'BrowserForward', 'BrowserHome'],
  ...['BrowserRefresh', 'BrowserSearch', 'BrowserFavorites'],
  ...['Shift+Escape', 'Shift+F3', 'Shift+F5', 'Shift+F6', 'Control+F4', 'Control+F5', 'Control+F6'],
  ...['Alt+ArrowLeft', 'Alt+ArrowRight', 'Alt+Home', 'Alt+KeyD', 'Alt+KeyE', 'Alt+KeyF'],
  ...withCommand('DEFGHJKLNOPRSTUW', 'Key'),
  ...withCommand('0123456789', 'Digit'),
  ...withCommand('0123456789', 'Numpad'),
  ...['Comma', 'Equal', 'Minus', 'NumpadAdd', 'NumpadSubtract', 'Tab', 'PageUp', 'PageDown'].map(
    (code) => `Command+${code}`,
  ),
  ...withCommand('ABCDGIJMNOPQRSTW', 'Shift+Key'),
  ...['Delete', 'Equal', 'Minus', 'Tab'].map((code) => `Command+Shift+${code}`),
]);

/**
 * Makes one name for each character of `ends`: `withCommand('01', 'Digit')` would give
 * `Command+Digit0` and `Command+Digit1`. As a function declaration it can already be called while
 * the set above is being built.
 */
function withCommand(ends: string, start: string): string[] {
  return [...ends].map((end) => `Command+${start}${end}`);
}

/**
 * Goes by `press.code`, the place of the key, so the keyboard layout doesn't change the result.
 */
export function isBrowserKey(press: KeyboardEvent): boolean {
  // Where Control and Alt write characters together, they are one key.
  if (press.getModifierState('AltGraph') || (press.ctrlKey && press.altKey)) return false;
  const mac = navigator.platform.startsWith('Mac');
  const command = mac ? press.metaKey : press.ctrlKey;
  const name = `${press.altKey ? 'Alt+' : ''}${press.shiftKey ? 'Shift+' : ''}${press.code}`;
  // Outside the Mac, Control+F4 is first looked up as `Command+F4`, which isn't in the set, and
  // then found as `Control+F4`. The order Alt, Shift, code must match the entries.
  return BROWSER_KEYS.has(command ? `Command+${name}` : name) || (press.ctrlKey && BROWSER_KEYS.has(`Control+${name}`));
}
