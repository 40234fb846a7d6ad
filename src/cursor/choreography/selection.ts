import { withFrames } from '../spirit/box-of.ts';
import type { Pair } from '../spirit/spirit.ts';
import { highlight, type TextMap, textMap } from '../spirit/text-map.ts';
import { isTextField } from './field-kinds.ts';
import { fieldPoint } from './places.ts';

/** The text that the cursor draws over, from its first character on. */
export interface Selection {
  readonly total: number;
  /** Null for a text without a place on the page. */
  point(at?: number): Pair | null;
  drawTo(part: number): void;
  /** From now on it is the page's own selection. */
  keep(): void;
}

/** `part`: only that of the text, if it is there. */
export const selectionIn = (element: Element, part: string, found: string | null): Selection =>
  isTextField(element) ? new FieldSelection(element, part) : new PageSelection(element, part || found);

/** What stands in a field belongs to no document. */
class FieldSelection implements Selection {
  readonly total: number;
  private readonly field: HTMLInputElement | HTMLTextAreaElement;
  private readonly from: number;

  constructor(field: HTMLInputElement | HTMLTextAreaElement, part: string) {
    this.field = field;
    this.from = field.value.toLowerCase().indexOf(part.toLowerCase());
    this.total = part.length || field.value.length;
    if (this.from < 0) throw new Error(`в поле нет «${part}»`);
    // Those for numbers and addresses know no places in their text.
    if (part && field.selectionStart === null) throw new Error('в этом поле выделяют только весь текст');
  }

  point(): Pair {
    return fieldPoint(this.field);
  }

  drawTo(): void {}

  keep(): void {
    const { field, from, total } = this;
    field.focus({ preventScroll: true });
    if (field.selectionStart === null) field.select();
    else field.setSelectionRange(from, from + total);
  }
}

class PageSelection implements Selection {
  private readonly map: TextMap;
  private selected = 0;

  constructor(element: Element, part: string | null) {
    const whole = element.ownerDocument.createRange();
    whole.selectNodeContents(element);
    const map = textMap(whole);
    let at = part ? map.text.indexOf(part) : -1;
    if (part && at < 0) at = map.text.toLowerCase().indexOf(part.toLowerCase());
    this.map = part && at >= 0 ? textMap(map.range(at, at + part.length)) : map;
  }

  get total(): number {
    return this.map.total;
  }

  point(at = this.selected): Pair | null {
    const range = this.map.range(Math.max(0, at - 1), Math.max(1, at));
    const last = [...range.getClientRects()].at(-1);
    if (!last) return null;
    const { x, y, width, height } = withFrames(DOMRect.fromRect(last), range.startContainer);
    return [at > 0 ? x + width : x, y + height / 2];
  }

  drawTo(part: number): void {
    this.selected = Math.round(part * this.total);
    highlight(this.map.range(0, this.selected));
  }

  keep(): void {
    highlight(null);
    // The last frame may have come before the end of the way.
    this.selected = this.total;
    if (!this.selected) return;
    const range = this.map.range(0, this.selected);
    const selection = range.startContainer.ownerDocument?.getSelection();
    selection?.removeAllRanges();
    selection?.addRange(range);
  }
}
