import { isJsonObject } from '../../contract/json-object.ts';

/** Where the interface page has its menu button. */
const FALLBACK = { left: 8, bottom: 48 };
const FURTHEST = 20_000;

/** Asks the page for the lower left corner of its menu button. */
export const BUTTON_CORNER = `(() => {
  const button = document.querySelector('[data-app-menu-button]');
  if (!button) return null;
  const { left, bottom } = button.getBoundingClientRect();
  return { left, bottom };
})()`;

/** Where the menu opens, in page pixels, for whatever the page said. */
export function menuPoint(anchor: unknown): { x: number; y: number } {
  const { left, bottom } = isAnchor(anchor) ? anchor : FALLBACK;
  return { x: pixel(left), y: pixel(bottom) };
}

function isAnchor(value: unknown): value is typeof FALLBACK {
  return isJsonObject(value) && Number.isFinite(value.left) && Number.isFinite(value.bottom);
}

function pixel(length: number): number {
  return Math.round(Math.max(0, Math.min(length, FURTHEST)));
}
