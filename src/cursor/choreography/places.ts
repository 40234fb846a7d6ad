/*
 * Works out from the layout of the page where the cursor should stand on an element: in a field,
 * behind its text, on a slider's knob, on a scrollbar's thumb, or at spots worth trying for a
 * press. The functions keep nothing between calls and measure anew each time, so a result holds
 * only until the page scrolls or changes. Most results start from boxOf; rectangles made here go
 * through withFrames instead. The end of a plain field's text is the costly case, as it needs a
 * temporary copy in the cursor's layer.
 */
import { boxOf, withFrames } from '../spirit/box-of.ts';
import { clamp } from '../spirit/easing.ts';
import type { Pair, Spirit } from '../spirit/spirit.ts';
import { editableOf, focusedElement, isTextField } from './field-kinds.ts';

/** Places on an element that the cursor goes to. */

export function fieldPoint(field: Element): Pair {
  const { x, y, height } = boxOf(field);
  // Half the height, but at most 22 pixels down: a field 40 high gives 20, a text area 200 high
  // gives 22 and so stays near its first lines.
  return [x + 30, y + Math.min(height / 2, 22)];
}

const CARET_GAP = 4;

/** Behind the text of a field, which stays readable. */
export function caretPoint(spirit: Spirit, field: HTMLElement): Pair {
  const [x, y] = textEndPoint(spirit, field);
  return [x + CARET_GAP + spirit.small, y];
}

function textEndPoint(spirit: Spirit, field: HTMLElement): Pair {
  const editable = editableOf(field);
  if (editable) return editableCaret(editable);
  const box = boxOf(field);
  if (!isTextField(field)) return [box.x + box.width / 2, box.y + box.height / 2];
  const { x, y } = textEnd(spirit.layer, field);
  // An input has one line, so its middle will do. In a text area the end may be scrolled out of
  // sight, and is kept within the box.
  const top = field.localName === 'input' ? box.height / 2 : clamp(y, CARET_GAP, box.height - CARET_GAP);
  return [box.x + clamp(x, 0, box.width), box.y + top];
}

function editableCaret(editable: HTMLElement): Pair {
  const end = editable.ownerDocument.createRange();
  end.selectNodeContents(editable);
  end.collapse(false);
  let box = [...end.getClientRects()].at(-1);
  // A collapsed range can come without a usable rectangle. The deepest last node is then measured
  // whole, and its last rectangle is the end of the text.
  if (!box?.height) {
    let last: Node = editable;
    while (last.lastChild) last = last.lastChild;
    end.selectNodeContents(last);
    box = [...end.getClientRects()].at(-1);
  }
  if (box) {
    const { right, y, height } = withFrames(new DOMRect(box.x, box.y, box.width, box.height), editable);
    return [right, y + height / 2];
  }
  // Nothing to measure, as in an empty editor: a point near its upper left corner.
  const { x, y } = boxOf(editable);
  return [x + 8, y + 14];
}

const COPIED = [
  'boxSizing',
  'width',
  'fontFamily',
  'fontSize',
  'fontWeight',
  'fontStyle',
  'letterSpacing',
  'lineHeight',
  'textTransform',
  'wordSpacing',
  'textIndent',
  'padding',
  'borderWidth',
  'tabSize',
] as const;

/** A browser doesn't tell where the text of a field ends: a copy of it does, within the cursor's own layer. */
function textEnd(layer: HTMLElement, field: HTMLInputElement | HTMLTextAreaElement): { x: number; y: number } {
  const mirror = document.createElement('div');
  const style = getComputedStyle(field);
  for (const name of COPIED) mirror.style[name] = style[name];
  Object.assign(mirror.style, {
    position: 'absolute',
    left: '-9999px',
    top: '0',
    visibility: 'hidden',
    borderStyle: 'solid',
    whiteSpace: field.localName === 'input' ? 'pre' : 'pre-wrap',
    overflowWrap: 'break-word',
  });
  const marker = document.createElement('span');
  // A zero-width space gives the marker a line height to measure without moving the end of the
  // text.
  marker.textContent = '\u200b';
  // One bullet for each character, as the width of the hidden text would be wrong.
  mirror.append(field.type === 'password' ? '•'.repeat(field.value.length) : field.value, marker);
  // Offsets can be read only while the copy is laid out in the document, so it goes in before the
  // measuring and out right after.
  layer.append(mirror);
  const end = {
    x: marker.offsetLeft - field.scrollLeft,
    y: marker.offsetTop + marker.offsetHeight / 2 - field.scrollTop,
  };
  mirror.remove();
  return end;
}

/** The middle of what is seen of the element that has the keys. */
export function focusPoint({ W, H }: Spirit): Pair {
  const focused = focusedElement();
  if (focused && focused !== document.body && focused !== document.documentElement) {
    const box = boxOf(focused);
    // Only the part within the window counts: a box from -100 to 300 is cut to 0 to 300, with its
    // middle at 150. If less than 2 pixels are left either way, the middle of the window is used.
    const [left, right] = [Math.max(0, box.left), Math.min(W, box.right)];
    const [top, bottom] = [Math.max(0, box.top), Math.min(H, box.bottom)];
    if (right - left >= 2 && bottom - top >= 2) return [(left + right) / 2, (top + bottom) / 2];
  }
  return [W / 2, H / 2];
}

const SHORTEST_THUMB = 30;

/** Where a person would grab to scroll. */
export function thumbPoint(scroller: Element): Pair {
  const { scrollingElement, defaultView } = scroller.ownerDocument;
  const isPage = scroller === scrollingElement;
  // The page's own element moves as it scrolls, so an empty rectangle at the origin takes the
  // place of its box.
  const box = isPage ? withFrames(new DOMRect(), scroller) : boxOf(scroller);
  const width = isPage ? (defaultView ?? window).innerWidth : (scroller as HTMLElement).offsetWidth;
  const { clientWidth, clientHeight, scrollHeight, scrollTop } = scroller;
  const bar = width - clientWidth;
  // With 600 of 2400 pixels in view the thumb is 150 long. Scrolled by 900 of 1800, it has gone
  // 225 of its 450 pixels, so its middle is at 300.
  const length = Math.max(SHORTEST_THUMB, clientHeight ** 2 / scrollHeight);
  const way = ((clientHeight - length) * scrollTop) / Math.max(1, scrollHeight - clientHeight);
  // A bar of 2 pixels or less takes no real room beside the content; the point is then 6 pixels
  // inside the edge.
  return [box.x + width - (bar > 2 ? bar / 2 : 6), box.y + length / 2 + way];
}

export function knobPoint(slider: HTMLInputElement): Pair {
  const { x, y, width, height } = boxOf(slider);
  const { min, max } = sliderLimits(slider);
  const part = max > min ? (Number(slider.value) - min) / (max - min) : 0;
  // The middle of the knob stays 8 pixels from either end: at 25 of 100 on a slider 216 wide, it
  // is 8 + 200 * 0.25 = 58 pixels in.
  return [x + 8 + (width - 16) * part, y + height / 2];
}

/**
 * Empty limits count as 0 and 100, as the browser has them for a range.
 */
export const sliderLimits = ({ min, max }: HTMLInputElement) => ({ min: Number(min || 0), max: Number(max || 100) });

/** The first of the places on an element that a press would reach. */
const INSIDE: readonly Pair[] = [
  [0.5, 0.5],
  ...[0.25, 0.75].flatMap((y) => [0.15, 0.5, 0.85].map((x): Pair => [x, y])),
];

/**
 * In order of preference, as pressablePoint takes the first that hits: the middle, two rows of
 * three, then three corners. On a very small element the corner points can lie outside it, so each
 * needs that check.
 */
export function pointsWithin(element: Element): Pair[] {
  const { left, top, right, bottom, width, height } = boxOf(element);
  return [
    ...INSIDE.map(([x, y]): Pair => [left + width * x, top + height * y]),
    [left + 8, bottom - 8],
    [right - 8, bottom - 8],
    [left + 8, top + 8],
  ];
}
