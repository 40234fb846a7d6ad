import type { Colours, Look } from '../drawing/window-look.ts';
import layerStyles from './layer.css?inline';

/** Between two letters of whoever writes, there is less. */
export const TYPING_PAUSE_MS = 500;

interface LayerOptions {
  readonly look: Look;
  readonly styles: string;
  /** Whoever is writing as it comes has to pause before it takes their keys. */
  readonly unexpected?: boolean;
  /** Gets every key press; what it doesn't prevent goes into the focused field, and nothing reaches the page. */
  readonly onKey: (press: KeyboardEvent) => void;
}

interface Layer {
  readonly root: ShadowRoot;
  /** Covers the whole window. */
  readonly surface: HTMLDialogElement;
  /** Fires when the layer is closed. */
  readonly closed: AbortSignal;
  close(): void;
}

/** The page would take these for clicks beside its own menus, or for its focus moving away. */
const KEPT_FROM_PAGE = ['pointerdown', 'pointerup', 'mousedown', 'mouseup', 'click', 'focusin', 'focusout', 'input'];

/**
 * A surface of the platform above everything in the page. The page can't reach into it nor press its keys, and has its
 * focus and selection back afterwards.
 */
export function openLayer({ look, styles, unexpected = false, onKey }: LayerOptions): Layer {
  const host = document.createElement('div');
  paint(host, look);
  const root = host.attachShadow({ mode: 'closed' });
  // A constructed sheet, since the page's policy may forbid style elements.
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(layerStyles + styles);
  root.adoptedStyleSheets = [sheet];
  const surface = document.createElement('dialog');
  surface.tabIndex = -1;
  root.append(surface);
  document.documentElement.append(host);
  const menuButton = buttonOfMenu();
  // Modal, because everything else would be out of reach while the page shows a modal dialog.
  surface.showModal();

  const ended = new AbortController();
  const { signal } = ended;
  let deafUntil = unexpected ? performance.now() + TYPING_PAUSE_MS : 0;
  const takeKey = (press: KeyboardEvent) => {
    // Of two layers the upper one has the focus.
    const focused = document.activeElement;
    if (focused !== host && focused !== document.body) return;
    press.stopImmediatePropagation();
    if (performance.now() < deafUntil) {
      deafUntil = performance.now() + TYPING_PAUSE_MS;
      press.preventDefault();
      return;
    }
    if (press.isTrusted && press.type === 'keydown') {
      onKey(press);
      if (press.key === 'Tab' && !press.defaultPrevented) focusNextField(root, press.shiftKey ? -1 : 1);
    }
    // The rest of a press that closed the layer would fall to whatever has the focus now.
    if (signal.aborted || !belongsToField(press)) press.preventDefault();
  };
  addEventListener('keydown', takeKey, { capture: true, signal });
  addEventListener('keyup', takeKey, { capture: true, signal });
  for (const type of KEPT_FROM_PAGE) host.addEventListener(type, (event) => event.stopPropagation());
  surface.addEventListener('cancel', (event) => event.preventDefault());

  return {
    root,
    surface,
    closed: signal,
    close() {
      if (signal.aborted) return;
      ended.abort();
      surface.close();
      host.remove();
      if (document.activeElement === document.body) menuButton?.focus();
    },
  };
}

/** A menu of the page closes beneath a layer, and its focused entry with it. */
function buttonOfMenu(): HTMLElement | null {
  const menu = document.activeElement?.closest('[role="menu"]');
  return document.getElementById(menu?.getAttribute('aria-labelledby') ?? '');
}

const PROPERTIES: Record<keyof Colours, string> = {
  surface: '--surface',
  text: '--text',
  quietText: '--quiet-text',
  line: '--line',
  highlight: '--highlight',
  accent: '--accent',
  textOnAccent: '--text-on-accent',
};

/** Gives the style sheets below `element` the colours and the font they are written with. */
function paint(element: HTMLElement, look: Look) {
  element.style.setProperty('color-scheme', 'light dark');
  element.style.setProperty('--font', look.font);
  element.style.setProperty('--shadow', 'light-dark(rgb(0 0 0 / 16%), rgb(0 0 0 / 55%))');
  for (const [name, property] of Object.entries(PROPERTIES) as [keyof Colours, string][]) {
    element.style.setProperty(property, `light-dark(${look.light[name]}, ${look.dark[name]})`);
  }
}

/** Goes round at the ends, where Chromium would leave the page. */
function focusNextField(root: ShadowRoot, direction: 1 | -1) {
  const fields = [...root.querySelectorAll<HTMLElement>('button, input, select, [tabindex="0"]')].filter((field) =>
    field.checkVisibility(),
  );
  const focused = fields.findIndex((field) => field.contains(root.activeElement));
  fields.at((focused + direction) % fields.length)?.focus();
}

/** Typing, moving and editing; other keys would make the browser act. */
function belongsToField({ key, code, altKey, ctrlKey, metaKey }: KeyboardEvent): boolean {
  if (/^(F\d+|Escape|Tab)$/.test(key) || altKey) return false;
  return !(ctrlKey || metaKey) || /^(Key[ACVXYZ]|Backspace|Delete|Home|End|Arrow(Left|Right))$/.test(code);
}
