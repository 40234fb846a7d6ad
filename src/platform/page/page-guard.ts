import { isPressed } from '../menus/accelerator.ts';
import type { PageReport } from '../messages/page-report.ts';
import type { KeyCombination, KeyPress } from '../page.ts';
import { afterPage } from './after-page.ts';
import { type AltTaps, watchAltTaps } from './alt-tap.ts';
import { isEditable } from './is-editable.ts';

interface PageGuard {
  /** The files of the last drop that a script of the page has taken; what stands for them tells their paths. */
  takeDropped(): File[];
  swallowKeys(combinations: readonly KeyCombination[]): void;
  /** What was pressed since Alt was tapped: meant for the menu that takes it, and kept from the page. */
  readonly takeTypedAhead: AltTaps['takeTypedAhead'];
}

/**
 * Keeps Chromium's own habits out of a document, and tells what the main process must know. Runs in a world of its own
 * before the page's first script, in every frame.
 */
export function guardPage(tell: (report: PageReport) => void): PageGuard {
  let swallowed: readonly KeyCombination[] = [];
  const altTaps = watchAltTaps(() => tell({ kind: 'alt-tap' }));
  watchKeys(tell, (press, told) => altTaps.keeps(press) || swallowed.some((key) => isPressed(key, told)));
  catchLinks(tell);
  catchContextMenu(tell);
  refuseDrops();
  let dropped: File[] = [];
  const noteDrop = ({ isTrusted, dataTransfer }: DragEvent) => {
    dropped = isTrusted ? [...(dataTransfer?.files ?? [])] : [];
  };
  window.addEventListener('drop', noteDrop, { capture: true });
  window.addEventListener('securitypolicyviolation', ({ effectiveDirective, blockedURI }) =>
    tell({ kind: 'refused', what: effectiveDirective, address: blockedURI }),
  );
  if (window === top) {
    keepDocument(tell);
    watchWindow(tell);
    watchMotion(tell);
  }
  return {
    takeDropped() {
      const files = dropped;
      dropped = [];
      return files;
    },
    swallowKeys(combinations) {
      swallowed = combinations;
    },
    takeTypedAhead: altTaps.takeTypedAhead,
  };
}

function watchKeys(
  tell: (report: PageReport) => void,
  isSwallowed: (press: KeyboardEvent, told: KeyPress) => boolean,
): void {
  const take = (press: KeyboardEvent) => {
    // Made by a script: it must not choose from the program's menu.
    if (!press.isTrusted) return;
    // A press without a key carries an editing command of the platform: only the command may work.
    if (!press.code && !press.key) {
      press.stopImmediatePropagation();
      return;
    }
    const { key, code, altKey: alt, ctrlKey: control, metaKey: meta, shiftKey: shift, repeat } = press;
    const type = press.type === 'keydown' ? 'down' : 'up';
    const told: KeyPress = { type, key, code, alt, control, meta, shift, repeat };
    tell({ kind: 'key', ...told });
    if (!isSwallowed(press, told)) return;
    press.preventDefault();
    press.stopImmediatePropagation();
  };
  window.addEventListener('keydown', take, { capture: true });
  window.addEventListener('keyup', take, { capture: true });
  afterPage(['keydown'], isBrowserKey, (press) => press.preventDefault());
}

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

function withCommand(ends: string, start: string): string[] {
  return [...ends].map((end) => `Command+${start}${end}`);
}

function isBrowserKey(press: KeyboardEvent): boolean {
  // Where Control and Alt write characters together, they are one key.
  if (press.getModifierState('AltGraph') || (press.ctrlKey && press.altKey)) return false;
  const mac = navigator.platform.startsWith('Mac');
  const command = mac ? press.metaKey : press.ctrlKey;
  const name = `${press.altKey ? 'Alt+' : ''}${press.shiftKey ? 'Shift+' : ''}${press.code}`;
  return BROWSER_KEYS.has(command ? `Command+${name}` : name) || (press.ctrlKey && BROWSER_KEYS.has(`Control+${name}`));
}

/** Clicks that would open a window or save the link's target. */
function catchLinks(tell: (report: PageReport) => void): void {
  const linkOf = (click: MouseEvent) =>
    click.composedPath().find((place) => place instanceof HTMLAnchorElement || place instanceof HTMLAreaElement);
  const unusual = ({ button, ctrlKey, metaKey, shiftKey, altKey }: MouseEvent) =>
    button === 1 || (button === 0 && (ctrlKey || metaKey || shiftKey || altKey));
  afterPage(
    ['click', 'auxclick'],
    (click) => unusual(click) && Boolean(linkOf(click)?.href),
    (click) => {
      click.preventDefault();
      tell({ kind: 'new-window', address: linkOf(click)?.href ?? '' });
    },
  );
}

function catchContextMenu(tell: (report: PageReport) => void): void {
  afterPage(
    ['contextmenu'],
    ({ isTrusted }) => isTrusted,
    (click) => {
      click.preventDefault();
      const [target] = click.composedPath();
      tell({
        kind: 'context-menu',
        x: click.clientX,
        y: click.clientY,
        editable: isEditable(target),
        // Also of the field with the focus; some types of input don't tell it otherwise.
        selection: String(getSelection()) !== '',
      });
    },
  );
}

/** Chromium opens what is dropped where nobody takes it. */
function refuseDrops(): void {
  afterPage(
    ['dragover', 'drop'],
    ({ dataTransfer }) => dataTransfer !== null,
    (drag) => {
      const [target] = drag.composedPath();
      if (isEditable(target) && !drag.dataTransfer?.types.includes('Files')) return;
      drag.preventDefault();
      if (drag.dataTransfer) drag.dataTransfer.dropEffect = 'none';
    },
  );
}

/** Has the main process asked before the document is closed or left. */
function keepDocument(tell: (report: PageReport) => void): void {
  window.addEventListener('beforeunload', (leaving) => leaving.preventDefault());
  // Addresses without a request, such as about:blank, pass by whoever answers requests.
  navigation.addEventListener('navigate', (leaving) => {
    const address = leaving.destination.url;
    if (/^https?:/.test(address) || leaving.downloadRequest !== null) return;
    leaving.preventDefault();
    tell({ kind: 'navigation', address });
  });
}

function watchMotion(tell: (report: PageReport) => void): void {
  const reduce = matchMedia('(prefers-reduced-motion: reduce)');
  const report = () => tell({ kind: 'motion', reduced: reduce.matches });
  reduce.addEventListener('change', report);
  report();
}

function watchWindow(tell: (report: PageReport) => void): void {
  const report = () =>
    tell({ kind: 'window', focused: document.hasFocus(), visible: document.visibilityState === 'visible' });
  for (const type of ['focus', 'blur', 'resize'] as const) window.addEventListener(type, report);
  document.addEventListener('visibilitychange', report);
  report();
}
