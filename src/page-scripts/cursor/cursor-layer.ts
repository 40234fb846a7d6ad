import { parentOf } from '../seeing/seen-element.ts';

const LOOK_MS = 100;
/** The page's own listeners would take them for a press beside their window, and close it. */
const PRESSES = ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click'];

/** What the cursor is drawn on, over everything that the page shows. */
export interface CursorLayer {
  /** Out of reach for the page's own scripts and styles. */
  readonly root: ShadowRoot;
  /** Takes its place in the page, or another one when a modal window has come or gone. True: it has moved. */
  settle(): boolean;
  veil(on: boolean): void;
}

export function createCursorLayer(): CursorLayer {
  const host = document.createElement('orvanta-spirit');
  host.setAttribute('data-orvanta-layer', '1');
  host.setAttribute('aria-hidden', 'true');
  host.style.cssText =
    'all: initial; position: fixed; inset: 0; display: block; pointer-events: none; z-index: 2147483647';
  for (const press of PRESSES) host.addEventListener(press, (event) => event.stopPropagation());
  let lookedAt = Number.NEGATIVE_INFINITY;

  return {
    root: host.attachShadow({ mode: 'closed' }),
    settle() {
      const now = performance.now();
      if (host.isConnected && now - lookedAt < LOOK_MS) return false;
      lookedAt = now;
      // Whatever lies outside of a modal window is covered by it, and hears no press.
      const modal = topModal();
      const place = modal ?? document.documentElement;
      if (host.parentNode === place && (!modal || host.matches(':popover-open'))) return false;
      host.popover = modal ? 'manual' : null;
      if (host.parentNode !== place) place.append(host);
      if (modal) host.showPopover();
      return true;
    },
    veil(on) {
      if (on) host.style.setProperty('visibility', 'hidden', 'important');
      else host.style.removeProperty('visibility');
    },
  };
}

/** The only one that a press can reach: its backdrop counts as the dialog itself. */
function topModal(): Element | null {
  let at = document.elementFromPoint(innerWidth / 2, innerHeight / 2);
  while (at && !at.matches('dialog:modal')) at = parentOf(at);
  return at ?? [...document.getElementsByTagName('dialog')].findLast((dialog) => dialog.matches(':modal')) ?? null;
}
