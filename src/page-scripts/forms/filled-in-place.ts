/*
 * Reads what a site shows around a field or in a dialog, going by text, place and looks because
 * the markup differs from site to site. Each search starts from a mark that `byPax` resolves; an
 * unknown one ends in false, null or an empty list. Suggestions are sought in two ways:
 * `findOptionNear` knows the wanted value and searches the document for it, while
 * `listSuggestions` knows none and probes points beside the field. Elements found are returned by
 * mark, so that a later step can name them.
 */
import { elementAtPoint } from '../../cursor/spirit/box-of.ts';
import type { MarkedElement, Suggestion } from '../commands/form-commands.ts';
import { cleanText, normalText, renderedText, shortText } from '../seeing/clean-text.ts';
import { isInOwnLayer } from '../seeing/own-layer.ts';
import { parentOf, styleOf } from '../seeing/seen-element.ts';
import { byPax, holds, markElement } from './marks.ts';
import { isShown } from './texts-around.ts';

/** Whether a value stands in a field's surroundings: many sites show a choice beside the field, not in it. */
export function isShownNear(mark: string, value: string): boolean {
  const wanted = normalText(value);
  let box = byPax(mark)?.parentElement;
  // Five boxes at most: further out, the value could stand anywhere in the page and prove nothing
  // about this field.
  for (let level = 0; box && level < 5; level++) {
    if (normalText(renderedText(box)).includes(wanted)) return true;
    box = box.parentElement;
  }
  return false;
}

/**
 * So broad that an entry matches together with its wrappers and its inner parts; the size decides
 * between them.
 */
const OPTIONS = 'li, [role="option"], [class*="option"], [class*="item"], [class*="suggest"] *, div, span';
const NEAR_DOWN_PX = 450;
const NEAR_ACROSS_PX = 500;

/** The suggestion that a site shows near a field, wherever in the page it has put it. */
export function findOptionNear(mark: string, value: string): MarkedElement | null {
  const field = byPax(mark);
  if (!field) return null;
  const wanted = normalText(value);
  const place = field.getBoundingClientRect();
  let nearest: Element | null = null;
  let smallest = Infinity;
  for (const option of document.querySelectorAll(OPTIONS)) {
    const { top, left, width, height } = option.getBoundingClientRect();
    // The smallest match wins, and the first of equals. A 120 by 20 span inside a 300 by 40 entry
    // replaces it, 2400 against 12000. Measuring comes before the text is read, which spares most
    // of the reading.
    if (width * height >= smallest || Math.abs(left - place.left) > NEAR_ACROSS_PX) continue;
    if (top < place.top - NEAR_DOWN_PX || top > place.bottom + NEAR_DOWN_PX) continue;
    if (holds(field, option) || holds(option, field) || isInOwnLayer(option) || !isShown(option)) continue;
    const text = normalText(renderedText(option));
    // Up to 60 characters more than the value are allowed, for a region or code behind it; a
    // longer text is rather a whole list.
    if (text === '' || !text.includes(wanted) || text.length > wanted.length + 60) continue;
    nearest = option;
    smallest = width * height;
  }
  return nearest && markElement(nearest);
}

const ENTRY = 'li, [role="option"]';
const ENTRY_STEP_PX = 12;
const LIST_PX = 300;
const MOST_ENTRIES = 10;
const ENTRY_CHARS = 200;

/** The entries of a list that lies over the page below a field, or above it where there is no room. */
export function listSuggestions(mark: string): readonly Suggestion[] {
  const field = byPax(mark);
  if (!field) return [];
  const { left, top, bottom, width } = field.getBoundingClientRect();
  // At most 60 pixels in from the left: a field 300 wide is probed at 60, one 80 wide at its
  // middle, 40.
  const x = left + Math.min(width / 2, 60);
  const entriesFrom = (start: number, step: number) => {
    const entries = new Set<Element>();
    // Steps of 12 pixels hit the same entry several times; the set keeps it once and in the order
    // met.
    for (let way = 0; way < LIST_PX && entries.size < MOST_ENTRIES; way += ENTRY_STEP_PX) {
      const hit = elementAtPoint(x, start + way * step);
      const entry = hit && entryAround(hit, field);
      if (entry) entries.add(entry);
    }
    return Array.from(entries);
  };
  const below = entriesFrom(bottom + 6, 1);
  // Upwards the nearest entry is met first, so the list is turned round to read from top to
  // bottom.
  const entries = below.length > 0 ? below : entriesFrom(top - 6, -1).reverse();
  return entries.map((entry) => ({ ...markElement(entry), text: shortText(renderedText(entry), ENTRY_CHARS) }));
}

function entryAround(hit: Element, field: Element): Element | null {
  let entry: Element | null = null;
  // Climbs until a box with absolute or fixed position shows that the hit lies in an overlay.
  // Reaching a box that also holds the field means that it is ordinary page content, and gives
  // null.
  for (let at: Element | null = hit; at && !holds(at, field); at = parentOf(at)) {
    const { cursor, position } = styleOf(at);
    if (/^(?:absolute|fixed)$/.test(position)) return entry && renderedText(entry) ? entry : null;
    // A real list entry outranks an element that merely has a pointer cursor. Among the latter the
    // outermost wins, since the cursor is inherited by everything inside.
    if (at.matches(ENTRY) || (cursor === 'pointer' && !entry?.matches(ENTRY))) entry = at;
  }
  return null;
}

/** The button that a dialog is about, by its looks and place. */
export function findPrimaryButton(dialogMark: string, excludedMark?: string): MarkedElement | null {
  const dialog = byPax(dialogMark);
  const excluded = excludedMark ? byPax(excludedMark) : null;
  if (!dialog) return null;
  const buttons = Array.from(dialog.querySelectorAll('button, [role="button"], input[type="submit"]')).filter(
    (button) => isShown(button) && !excluded?.contains(button) && nameOf(button).length > 1,
  );
  const boxes = buttons.map((button) => button.getBoundingClientRect());
  const lowest = Math.max(...boxes.map(({ bottom }) => bottom));
  let best: Element | null = null;
  // A button has to reach 1 to be chosen at all. Filled, in the lowest row and ending at 900
  // pixels, it gets 2 + 1 + 0.09 = 3.09, and 3 more if it submits; the right edge mainly settles
  // ties.
  let bestScore = 1;
  for (const [index, button] of buttons.entries()) {
    const { bottom = 0, right = 0 } = boxes[index] ?? {};
    let score = right / 10_000;
    // The `type` property of a button element is `submit` also where the attribute is missing.
    if ((button as HTMLButtonElement).type === 'submit') score += 3;
    if (isFilled(styleOf(button).backgroundColor)) score += 2;
    if (bottom >= lowest - 8) score += 1;
    if (score < bestScore || (score === bestScore && best)) continue;
    best = button;
    bestScore = score;
  }
  if (!best) return null;
  const pax = best.getAttribute('data-pax');
  return pax ? { pax } : markElement(best);
}

const nameOf = (button: Element) => renderedText(button) || cleanText((button as HTMLInputElement).value);

/** A page draws its main button in a colour. */
function isFilled(colour: string): boolean {
  if (!colour || colour.includes('rgba(0, 0, 0, 0)') || colour.includes('transparent')) return false;
  const channels = /^rgb\((\d+), (\d+), (\d+)\)$/.exec(colour)?.slice(1);
  // Near white counts as unfilled. A colour with partial opacity does not fit the pattern, leaves
  // `channels` undefined and so counts as filled.
  return !channels?.every((channel) => Number(channel) >= 250);
}
