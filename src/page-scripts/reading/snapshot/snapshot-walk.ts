/*
 * Walks the drawn page in document order and hands each visible-enough element to a `write`
 * callback, which decides what becomes of it. The walk doesn't go down by itself: `write` calls
 * `children` with the inner context it was given, and that visits the next level. Verdict, code
 * state and sight pass down through contexts, while the counts are shared by the whole walk. To
 * start below the top of the page, contextOf first rebuilds what the ancestors would have passed
 * down.
 */
import { isTickable } from '../../../cursor/choreography/field-kinds.ts';
import { isOwnLayer } from '../../seeing/own-layer.ts';
import type { Reach } from '../../seeing/reach.ts';
import { codesIn } from '../../seeing/secret-fields.ts';
import { childrenOf, parentOf, type SeenState, styleOf, UNBOUNDED, type Verdict } from '../../seeing/seen-element.ts';
import { seen } from '../page-sight.ts';
import { spaced, squash } from './snapshot-text.ts';

/** The end of a run of text. */
export const BREAK = Symbol('break');

export interface SnapshotNode {
  readonly line: string;
  readonly value: string | null;
  readonly children: readonly SnapshotItem[];
}

/** A text, one that nobody sees but that may name its element, the end of a run, or an element. */
export type SnapshotItem = string | { readonly whisper: string } | typeof BREAK | SnapshotNode;

/**
 * What an element takes over from those around it. A context is copied for each level, never
 * changed, so siblings can't affect each other.
 */
export interface WalkContext {
  /** Stands before the numbers of a frame's elements. */
  readonly framePrefix: string;
  readonly parentCursor: string | null;
  /** The worst of the element and all around it. */
  readonly verdict: Verdict;
  /** The part of the page that is told, in pixels of the viewport; null: all of it. */
  readonly band: Reach | null;
  /** The digits of a code are drawn here one by one. */
  readonly isCode: boolean;
  readonly seen: SeenState;
}

/** An element that is drawn, and how. */
export interface Visit {
  readonly element: Element;
  readonly style: CSSStyleDeclaration;
  /** Around the element. */
  readonly context: WalkContext;
  /** For what it holds. */
  readonly inner: WalkContext;
  readonly isInvisible: boolean;
  /** Its own text can't be read. */
  readonly isSilent: boolean;
  readonly texts: TextHandling;
  readonly depth: number;
}

/**
 * `show` tells the text, `whisper` keeps it only as a possible name, and `drop` leaves it out.
 */
type TextHandling = 'show' | 'whisper' | 'drop';

export interface WalkOptions {
  readonly mostNodes: number;
  /** Line breaks of the page stay. */
  readonly keepsLines: boolean;
  readonly write: (visit: Visit) => SnapshotItem[];
}

export interface SnapshotWalk {
  /**
   * `below` counts blocks past the lower edge of the band, `hidden` the outermost elements hidden
   * from view.
   */
  readonly counts: { visited: number; below: number; hidden: number };
  visit(element: Element, context: WalkContext, depth: number): SnapshotItem[];
  children(parent: Element, context: WalkContext, depth: number, texts?: TextHandling): SnapshotItem[];
  /** What surrounds an element; null: something that leaves it out. */
  contextOf(element: Element, framePrefix: string, band: Reach | null): WalkContext | null;
}

const LEFT_OUT = new Set('script style noscript template meta link title head base param source track'.split(' '));
const NAMESPACES = new Set([
  'http://www.w3.org/1999/xhtml',
  'http://www.w3.org/2000/svg',
  'http://www.w3.org/1998/Math/MathML',
]);
/**
 * The search for pinned elements has a limit of its own, apart from mostNodes.
 */
const MOST_SEARCHED = 50_000;
/**
 * The order matters: `worse` compares places in this list, so of shown and clipped it gives
 * clipped.
 */
const VERDICTS: readonly Verdict[] = ['shown', 'clipped', 'hidden'];

const worse = (one: Verdict, other: Verdict) => (VERDICTS.indexOf(one) > VERDICTS.indexOf(other) ? one : other);

export const topContext = (document: Document, band: Reach | null): WalkContext => ({
  framePrefix: '',
  parentCursor: null,
  verdict: 'shown',
  band,
  isCode: false,
  seen: seen.page(document),
});

/** Sites hide these and draw something of their own in their place. */
export const survivesHiding = (element: Element) => element.localName === 'select' || isTickable(element);

/** Goes through what a page draws, in the order in which it stands there. */
export function createWalk({ mostNodes, keepsLines, write }: WalkOptions): SnapshotWalk {
  const counts = { visited: 0, below: 0, hidden: 0 };
  let searched = 0;
  const codes = new Set<Element>();
  const knownTrees = new Set<Node>();
  const holdsCode = (element: Element) => {
    const tree = element.getRootNode() as Document | ShadowRoot;
    // Codes are looked up once for each tree. A shadow root is a tree of its own and needs its own
    // search.
    if (!knownTrees.has(tree)) for (const code of codesIn(tree)) codes.add(code);
    knownTrees.add(tree);
    return codes.has(element);
  };

  const children = (parent: Element, context: WalkContext, depth: number, texts: TextHandling = 'show') => {
    const items: SnapshotItem[] = [];
    for (const child of childrenOf(parent)) {
      // The count spans the whole walk, so once the limit is reached, all levels stop and what has
      // been gathered is returned.
      if (counts.visited >= mostNodes) break;
      counts.visited += 1;
      if (child.nodeType === Node.TEXT_NODE) items.push(...textItems(child as Text, context, texts));
      else if (child.nodeType === Node.ELEMENT_NODE) items.push(...visit(child as Element, context, depth));
    }
    return items;
  };

  const textItems = (node: Text, context: WalkContext, texts: TextHandling): SnapshotItem[] => {
    // Within a code, single characters are dropped, as in `<b>4</b><b>8</b>`; longer texts such as
    // a label stay. Spreading the string counts whole characters, not UTF-16 units.
    if (texts === 'drop' || (context.isCode && [...squash(node.data)].length <= 1)) return [];
    // Whispered text is taken as it stands in the page, since by definition it isn't plainly seen.
    const text = texts === 'show' ? seen.part(node, context.seen) : node.data;
    const lines = keepsLines && text.includes('\n') && keepsBreaks(node) ? text.split('\n') : [text];
    return lines.flatMap((line, index): SnapshotItem[] => {
      // With line breaks kept, blanks at the ends stay too, because the caller joins the pieces
      // without adding any.
      const clean = keepsLines ? spaced(line) : squash(line);
      const item = clean && (texts === 'show' ? clean : { whisper: clean });
      // "a\nb" becomes "a", BREAK, "b"; an empty line still gives its break.
      return [...(index > 0 ? [BREAK] : []), ...(item ? [item] : [])] as SnapshotItem[];
    });
  };

  const visit = (element: Element, context: WalkContext, depth: number): SnapshotItem[] => {
    if (isLeftOut(element)) return [];
    const style = styleOf(element);
    const { display, visibility } = style;
    // An element with `display: contents` has no box, so checkVisibility would refuse it although
    // its children are drawn.
    if (display === 'none' || (display !== 'contents' && !element.checkVisibility())) return [];
    // The block itself is left out, but something fixed within it may still be on the screen.
    if (display !== 'contents' && !isInBand(element.getBoundingClientRect(), context.band))
      return pinnedWithin(element, context, depth);
    // checkVisibility looks for this on ancestors only; the element that carries it still has a
    // box and would pass.
    if (style.getPropertyValue('content-visibility') === 'hidden') return [];

    const step = seen.step(element, context.seen, style);
    // Counts only where hiding begins: ten paragraphs in one transparent block count as 1. Hidden
    // selects and tick boxes aren't counted, as they can still be told.
    if (step.verdict === 'hidden' && context.verdict !== 'hidden' && !survivesHiding(element)) counts.hidden += 1;
    const verdict = worse(context.verdict, step.verdict);
    // Taken from the element's own style and not passed down, since a child can be visible again
    // within an invisible parent.
    const isInvisible = visibility !== 'visible';
    const isSilent = isInvisible || step.mute;
    const isWhispered = verdict === 'clipped' || step.far;
    // Below a clipped element the reaches are lifted, while the verdict stays clipped for all that
    // it holds.
    const inner: WalkContext = {
      ...context,
      parentCursor: style.cursor,
      verdict,
      isCode: context.isCode || holdsCode(element),
      seen: verdict === 'clipped' ? { ...step.next, reaches: UNBOUNDED } : step.next,
    };
    // Hidden or mute outweighs clipped or far, so such text doesn't even serve as a name.
    const texts = verdict === 'hidden' || isSilent ? 'drop' : isWhispered ? 'whisper' : 'show';
    return write({ element, style, context, inner, isInvisible, isSilent: isSilent || step.far, texts, depth });
  };

  const isInBand = ({ width, height, top, bottom, left, right }: DOMRect, band: Reach | null) => {
    // A box without a size says nothing about its children, which may be drawn outside it, so it
    // is let through.
    if (!band || width === 0 || height === 0) return true;
    // Only what lies below is counted; blocks above or beside the band are left out silently.
    if (top > band.bottom) {
      counts.below += 1;
      return false;
    }
    return bottom >= band.top && right >= band.left && left <= band.right;
  };

  /** What stays on the screen although the element around it has been scrolled away. */
  const pinnedWithin = (element: Element, context: WalkContext, depth: number): SnapshotItem[] => {
    const items: SnapshotItem[] = [];
    for (const child of childrenOf(element)) {
      if (child.nodeType !== Node.ELEMENT_NODE || searched >= MOST_SEARCHED) continue;
      const inside = child as Element;
      searched += 1;
      if (isLeftOut(inside)) continue;
      const { display, position } = styleOf(inside);
      if (display === 'none') continue;
      // The elements between were never stepped through, so the context is built anew from the
      // fixed element's own ancestors. If one of them leaves it out, nothing is told.
      const around = position === 'fixed' && contextOf(inside, context.framePrefix, context.band);
      // `visit` tests the band again, so a fixed element outside the screen isn't told either.
      if (around) items.push(...visit(inside, around, depth + 1));
      else if (position !== 'fixed') items.push(...pinnedWithin(inside, context, depth));
    }
    return items;
  };

  const contextOf = (element: Element, framePrefix: string, band: Reach | null): WalkContext | null => {
    const chain = ancestorsOf(element);
    // The parent cursor stays null here, so the starting element can count as the outermost one to
    // be pressed.
    let context: WalkContext = { ...topContext((chain[0] ?? element).ownerDocument, band), framePrefix };
    for (const [index, ancestor] of chain.entries()) {
      const style = styleOf(ancestor);
      // Either of these on any ancestor leaves out all that it holds, just as `visit` would have
      // done on the way down.
      if (ancestor.getAttribute('aria-hidden') === 'true' || style.display === 'none') return null;
      const { verdict: own, next } = seen.step(ancestor, context.seen, style);
      const verdict = worse(context.verdict, own);
      const inside = (chain[index + 1] ?? element).ownerDocument;
      // Where the chain enters a frame, the reaches start afresh from the frame's page, since
      // boxes in there are measured from the frame's own viewport.
      const { reaches } =
        inside !== ancestor.ownerDocument ? seen.page(inside) : verdict === 'clipped' ? { reaches: UNBOUNDED } : next;
      context = {
        ...context,
        verdict,
        isCode: context.isCode || holdsCode(ancestor),
        seen: { ...next, reaches },
      };
    }
    return context;
  };

  return { counts, visit, children, contextOf };
}

/**
 * None of these is drawn as content of the page, or the page asks for it to be passed over. The
 * subtree goes with it, and nothing is counted.
 */
function isLeftOut(element: Element): boolean {
  return (
    !NAMESPACES.has(element.namespaceURI ?? '') ||
    LEFT_OUT.has(element.localName) ||
    element.getAttribute('aria-hidden') === 'true' ||
    (element.localName === 'input' && (element as HTMLInputElement).type === 'hidden') ||
    isOwnLayer(element)
  );
}

function keepsBreaks({ parentElement }: Text): boolean {
  // `pre` and `pre-line` give values other than `collapse`, so their breaks count. In a browser
  // without this property the value is empty, and breaks are read as blanks.
  const collapse = parentElement && styleOf(parentElement).getPropertyValue('white-space-collapse');
  return !!collapse && collapse !== 'collapse';
}

/** Also out of shadow roots and frames; the outermost first. */
function ancestorsOf(element: Element): Element[] {
  const ancestors: Element[] = [];
  // At the top of a frame's document the way goes on to the frame element. It is null for the
  // outermost page and for a frame of another origin, and the chain ends there.
  const above = (at: Element) => parentOf(at) ?? at.ownerDocument.defaultView?.frameElement ?? null;
  for (let at = above(element); at; at = above(at)) ancestors.unshift(at);
  return ancestors;
}
