import { cutText } from '../../shared/cut-text.ts';
import { renderedText } from './clean-text.ts';
import { EVERYWHERE, isOutside } from './reach.ts';
import { holdsCode } from './secret-fields.ts';
import {
  childrenOf,
  pageState,
  parentOf,
  type SeenState,
  type Step,
  step,
  styleOf,
  type Verdict,
} from './seen-element.ts';

export interface SeenRead {
  readonly text: string;
  /** Some of the element's text isn't seen and was left out. */
  readonly lost: boolean;
  /** The element isn't drawn at all, and `text` is everything it holds. */
  readonly folded: boolean;
}

/** Tells what of a page a person sees. */
export interface Seen {
  /** The state at the top of a document. */
  page(document: Document): SeenState;
  /** `style`: the element's computed one, where the caller has it. */
  step(element: Element, parent: SeenState, style?: CSSStyleDeclaration): Step;
  /** The visible part of a text. */
  part(text: Text, parent: SeenState): string;
  /** The same for a text on its own, wherever it stands. */
  text(text: Text): string;
  /** `whisper`: also what is kept for screen readers. */
  read(root: Element, whisper?: boolean): SeenRead;
  /**
   * What to read in place of an element that is drawn for the eye alone. Prices are often written twice: in pieces that
   * screen readers skip, and whole beside them for these. Empty: there is no such text.
   */
  spoken(drawn: Element): string;
  /** Null: the element isn't seen. Kept until `reset`. */
  inside(element: Element): SeenState | null;
  /** Spares `inside` the way up. */
  note(element: Element, state: SeenState | null): void;
  /** After the page may have moved. */
  reset(): void;
}

const MAX_DEPTH = 60;
/** Nobody sees it: more than a price needs could say anything. */
const SPOKEN_CHARS = 40;
/** Lines get thinner when their page is zoomed out or turned away. */
const THINNEST_PX = 1;

/** They hold no text of the page, or one that is read as a field's value. */
const UNREAD = /^(?:script|style|noscript|template|input|select|textarea|i?frame)$/;

export function createSeen(): Seen {
  let states = new WeakMap<Element, SeenState | null>();
  const ranges = new WeakMap<Document, Range>();

  const rangeOf = (document: Document) => {
    const known = ranges.get(document);
    if (known) return known;
    const range = document.createRange();
    ranges.set(document, range);
    return range;
  };

  const part = (node: Text, parent: SeenState): string => {
    const text = node.data;
    if (!/\S/.test(text)) return text;
    const reach = parent.reaches.flow;
    if (reach === EVERYWHERE) return text;
    const range = rangeOf(node.ownerDocument);
    range.selectNodeContents(node);
    const lines = range.getClientRects();
    let seen = 0;
    let unseen = 0;
    // By index: most texts have one line, and a page has thousands of texts.
    for (let index = 0; index < lines.length; index++) {
      const line = lines[index];
      if (line && isOutside(line, reach)) unseen += 1;
      else if (line && line.width >= THINNEST_PX && line.height >= THINNEST_PX) seen += 1;
    }
    // Without a line it isn't drawn at all, as what a canvas holds.
    if (seen === 0) return '';
    if (unseen === 0) return text;
    const isSeen = (index: number) => {
      range.setStart(node, index);
      range.setEnd(node, index + 1);
      return !isOutside(range.getBoundingClientRect(), reach);
    };
    if (!isSeen(0)) return '';
    let last = 0;
    let end = text.length;
    while (last + 1 < end) {
      const middle = Math.floor((last + end) / 2);
      if (isSeen(middle)) last = middle;
      else end = middle;
    }
    return cutText(text, end);
  };

  const inside = (element: Element): SeenState | null => {
    const known = states.get(element);
    if (known !== undefined) return known;
    const above = stateAbove(element);
    const taken = above && step(element, above);
    const state = taken?.verdict === 'shown' ? taken.next : null;
    states.set(element, state);
    return state;
  };

  const stateAbove = (element: Element): SeenState | null => {
    const parent = parentOf(element);
    return !parent || element === element.ownerDocument.body ? pageState(element.ownerDocument) : inside(parent);
  };

  const text = (node: Text): string => {
    const around = parentOf(node);
    const above = around && stateAbove(around);
    const taken = above && step(around, above);
    return taken?.verdict === 'shown' && !taken.mute && !taken.far ? part(node, taken.next) : '';
  };

  const read = (root: Element, whisper?: boolean): SeenRead => {
    const loud = whisper === true;
    const unseen = { text: '', lost: true, folded: false };
    const above = stateAbove(root);
    if (!above) return unseen;
    const style = styleOf(root);
    if (style.display !== 'contents' && root.getClientRects().length === 0)
      return { text: root.textContent, lost: false, folded: true };

    let lost = false;
    const isLeftOut = (verdict: Verdict) => verdict === 'hidden' || (verdict === 'clipped' && !loud);
    const walk = (parent: Element, taken: Step, depth: number): string => {
      if (depth > MAX_DEPTH) return '';
      let text = '';
      for (const child of childrenOf(parent)) {
        if (child.nodeType === Node.TEXT_NODE) {
          const all = (child as Text).data;
          if (!/\S/.test(all)) {
            text += all;
            continue;
          }
          const seen = taken.mute || (taken.far && !loud) ? '' : taken.far ? all : part(child as Text, taken.next);
          if (seen !== all) lost = true;
          text += seen;
        } else if (child.nodeType === Node.ELEMENT_NODE) text += readElement(child as Element, taken.next, depth + 1);
      }
      return text;
    };
    const readElement = (element: Element, parent: SeenState, depth: number): string => {
      if (element.localName === 'br') return ' ';
      if (UNREAD.test(element.localName)) return '';
      if (element.getAttribute('aria-hidden') === 'true') return loud ? '' : spoken(element);
      const style = styleOf(element);
      const { display, visibility } = style;
      if (display === 'none' || visibility === 'hidden' || visibility === 'collapse') return '';
      const taken = step(element, parent, style);
      if (isLeftOut(taken.verdict)) {
        if (/\S/.test(element.textContent)) lost = true;
        return '';
      }
      const text = withStrike(walk(element, taken, depth), style);
      return /^(?:inline|contents)/.test(display) ? text : ` ${text} `;
    };

    const first = step(root, above, style);
    if (isLeftOut(first.verdict)) return unseen;
    const text = withStrike(walk(root, first, 0), style);
    return { text, lost, folded: false };
  };

  const spoken = (drawn: Element): string => {
    const digits = digitsOf(drawn.textContent);
    if (!digits) return '';
    for (const beside of [drawn.previousElementSibling, drawn.nextElementSibling]) {
      if (!beside || digitsOf(beside.textContent) !== digits || !isDrawn(drawn)) continue;
      const above = stateAbove(beside);
      if (!above || step(beside, above).verdict !== 'clipped') continue;
      const { text: seenText, folded } = read(drawn);
      // It may stand far off the screen, where nothing counts as read.
      const told = renderedText(beside);
      if (!folded && digitsOf(seenText) === digits && told.length <= SPOKEN_CHARS && !isInCode(drawn)) return told;
    }
    return '';
  };

  return {
    page: pageState,
    step,
    part,
    text,
    read,
    spoken,
    inside,
    note: (element, state) => void states.set(element, state),
    reset() {
      states = new WeakMap();
    },
  };
}

export const isStruck = ({ textDecorationLine }: CSSStyleDeclaration) => textDecorationLine.includes('line-through');

/** An old price, or what an offer doesn't hold: told without its line, it would say the opposite. */
export const STRUCK = ' (зачёркнуто)';

const withStrike = (text: string, style: CSSStyleDeclaration) =>
  /\S/.test(text) && isStruck(style) ? text.trimEnd() + STRUCK : text;

const digitsOf = (text: string) => text.replace(/\D/g, '');

const isDrawn = (element: Element) => element.checkVisibility({ opacityProperty: true, visibilityProperty: true });

function isInCode(element: Element): boolean {
  for (let at = element.parentElement; at; at = at.parentElement) if (holdsCode(at)) return true;
  return false;
}
