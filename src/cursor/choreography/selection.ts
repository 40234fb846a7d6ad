import { withFrames } from '../spirit/box-of.ts';
import type { Pair } from '../spirit/spirit.ts';
import { highlight, type TextMap, textMap } from '../spirit/text-map.ts';

/** The text that the cursor draws over, from its first character on. */
export class Selection {
  private readonly map: TextMap;
  private selected = 0;

  /** `part`: only that of the element's text, if it is there. */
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

  /** Null for a text without a place on the page. */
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

  /** From now on it is the page's own selection. */
  keep(): void {
    highlight(null);
    if (!this.selected) return;
    const range = this.map.range(0, this.selected);
    const selection = range.startContainer.ownerDocument?.getSelection();
    selection?.removeAllRanges();
    selection?.addRange(range);
  }
}
