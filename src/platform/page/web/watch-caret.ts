/*
 * Tells the caret's box in viewport coordinates when focus, text, selection or scrolling may have
 * moved it, and null when the document lacks the focus or nothing editable has it. Events only ask
 * for a measurement, which runs once before the next frame and tells only a changed box.
 */
import type { FrameNews } from '../../messages/frame-news.ts';
import type { ViewBox } from '../../messages/web-view.ts';
import { isEditable } from '../is-editable.ts';

/** Tells where text would be written: input methods open their windows there. What it returns hides the caret. */
export function watchCaret(tell: (news: FrameNews) => void): (shown: boolean) => void {
  // The JSON of null, so a frame that starts without a caret tells nothing.
  let told = 'null';
  let due = false;
  const measure = () => {
    due = false;
    const box = document.hasFocus() ? caretBox() : null;
    const text = JSON.stringify(box);
    if (text !== told) tell({ kind: 'caret', box });
    told = text;
  };
  const measureSoon = () => {
    if (!due) requestAnimationFrame(measure);
    due = true;
  };
  for (const type of ['focusin', 'focusout', 'input', 'selectionchange', 'scroll'] as const) {
    addEventListener(type, measureSoon, { capture: true, passive: true });
  }

  const hidden = new CSSStyleSheet();
  hidden.replaceSync('* { caret-color: transparent !important }');
  return (shown) => {
    // Taken out first, so hiding twice adds the sheet once, and the site's own sheets stay.
    const others = document.adoptedStyleSheets.filter((sheet) => sheet !== hidden);
    document.adoptedStyleSheets = shown ? others : [...others, hidden];
  };
}

function caretBox(): ViewBox | null {
  const field = focusedElement();
  if (!field || !isEditable(field)) return null;
  if (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) return boxInField(field);
  const selection = getSelection();
  const range = selection?.rangeCount ? selection.getRangeAt(0) : null;
  // A range can have no rectangles; then the element's left edge and whole height stand in.
  const { left, bottom, top } = range?.getClientRects()[0] ?? field.getBoundingClientRect();
  return rounded({ x: left, y: top, width: 1, height: bottom - top });
}

export function focusedElement(): Element | null {
  let focused = document.activeElement;
  // document.activeElement stops at a shadow host. A closed root reads as null, so then the host
  // itself is returned.
  while (focused?.shadowRoot?.activeElement) focused = focused.shadowRoot.activeElement;
  return focused;
}

/** No script learns where a field's caret is: the width of the text before it says nearly that. */
function boxInField(field: HTMLInputElement | HTMLTextAreaElement): ViewBox {
  const box = field.getBoundingClientRect();
  const style = getComputedStyle(field);
  const lines = field.value.slice(0, field.selectionStart ?? field.value.length).split('\n');
  const pen = new OffscreenCanvas(1, 1).getContext('2d');
  if (pen) pen.font = style.font;
  const within = (place: number, size: number) => Math.min(Math.max(place, 0), size);
  const x = Number.parseFloat(style.paddingLeft) + (pen?.measureText(lines.at(-1) ?? '').width ?? 0) - field.scrollLeft;
  if (field instanceof HTMLInputElement) {
    return rounded({ x: box.x + within(x, box.width), y: box.y, width: 1, height: box.height });
  }
  // A line height of "normal" parses to NaN, which leads to 1.2 times the font size.
  const height = Number.parseFloat(style.lineHeight) || Number.parseFloat(style.fontSize) * 1.2;
  // With 4 px of padding, lines of 20 px and 10 px scrolled away, the third line starts at 4 + 2 *
  // 20 - 10 = 34.
  const y = Number.parseFloat(style.paddingTop) + (lines.length - 1) * height - field.scrollTop;
  return rounded({
    x: box.x + within(x, box.width),
    y: box.y + within(y, Math.max(box.height - height, 0)),
    width: 1,
    height,
  });
}

function rounded({ x, y, width, height }: ViewBox): ViewBox {
  return { x: Math.round(x), y: Math.round(y), width: Math.round(width), height: Math.round(height) };
}
