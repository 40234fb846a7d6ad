/*
 * Turns mouse moves into news of the pointer's shape and of a tooltip. A move first settles the
 * shape from the computed style and the text under the point, then finds the innermost titled
 * element on the event's path and starts a timer for its text. The listeners share the last shape,
 * the titled element and the timer, so an unchanged shape isn't told twice.
 */
import type { FrameNews } from '../../messages/frame-news.ts';
import { isEditable } from '../is-editable.ts';

const TOOLTIP_AFTER_MS = 500;
/**
 * The `s` flag lets the dot pass line breaks, and `u` counts code points, so the cut never splits
 * a surrogate pair.
 */
const LONGEST_TOOLTIP = /^.{0,1000}/su;
/** Pictures that the program's own pages may not load give way to the shape that a site names after them. */
const FOREIGN_PICTURE = /url\("?(?!data:)/;

/** Tells the pointer's shape and the tooltip of what lies under it. */
export function watchPointer(tell: (news: FrameNews) => void): void {
  let shape = '';
  let waiting: ReturnType<typeof setTimeout> | undefined;
  let shown = false;
  let titled: Element | null = null;

  const hideTooltip = () => {
    clearTimeout(waiting);
    if (shown) tell({ kind: 'tooltip', x: 0, y: 0, text: null });
    shown = false;
  };
  const follow = (move: MouseEvent) => {
    const [target] = move.composedPath();
    if (!(target instanceof Element)) return;
    if (target instanceof HTMLIFrameElement) {
      // Its own document sets the shape.
      shape = '';
      return;
    }
    const found = shapeOver(target, move);
    if (found !== shape) tell({ kind: 'pointer-shape', shape: found });
    shape = found;

    const [element = null, text = ''] = titleOver(move);
    // A tooltip that is shown stays while the pointer moves within its element. Before that, each
    // move restarts the wait, so the text appears after 500 ms of rest.
    if (shown && element === titled) return;
    hideTooltip();
    titled = element;
    if (!text) return;
    waiting = setTimeout(() => {
      shown = true;
      tell({ kind: 'tooltip', x: move.clientX, y: move.clientY, text: LONGEST_TOOLTIP.exec(text)?.[0] ?? '' });
    }, TOOLTIP_AFTER_MS);
  };
  addEventListener('mousemove', follow, { capture: true, passive: true });
  for (const type of ['mousedown', 'keydown', 'blur'] as const) {
    addEventListener(type, hideTooltip, { capture: true, passive: true });
  }
  addEventListener('mouseout', (leaving) => {
    if (leaving.relatedTarget) return;
    hideTooltip();
    titled = null;
    // Another frame sets its own shape.
    shape = '';
  });
}

function shapeOver(target: Element, move: MouseEvent): string {
  const { cursor, userSelect } = getComputedStyle(target);
  // The fallback keyword follows the last comma: `url("...") 4 4, pointer` gives `pointer`.
  if (FOREIGN_PICTURE.test(cursor)) return cursor.slice(cursor.lastIndexOf(',') + 1).trim();
  if (cursor !== 'auto') return cursor;
  if (isEditable(target)) return 'text';
  return userSelect !== 'none' && isOverText(move) ? 'text' : 'default';
}

function isOverText({ clientX: x, clientY: y }: MouseEvent): boolean {
  const caret = document.caretPositionFromPoint(x, y);
  if (!(caret?.offsetNode instanceof Text)) return false;
  const { offsetNode, offset } = caret;
  const letters = document.createRange();
  // The caret's offset lies between two letters, so the range takes one on each side: offset 3 in
  // a node of 10 gives 2 to 4, offset 0 gives 0 to 1. Their boxes are then tested, because a caret
  // position can be found for a point that lies beside the text.
  letters.setStart(offsetNode, Math.max(0, offset - 1));
  letters.setEnd(offsetNode, Math.min(offsetNode.length, offset + 1));
  return [...letters.getClientRects()].some(
    (box) => x >= box.left && x <= box.right && y >= box.top && y <= box.bottom,
  );
}

function titleOver(move: MouseEvent): [Element, string] | [] {
  for (const place of move.composedPath()) {
    // An empty title also ends the search, so it keeps the titles of outer elements from showing.
    if (place instanceof HTMLElement && place.hasAttribute('title')) return [place, place.title.trim()];
    if (!(place instanceof SVGElement)) continue;
    const title = [...place.children].find((child) => child instanceof SVGTitleElement);
    if (title) return [place, title.textContent.trim()];
  }
  return [];
}
