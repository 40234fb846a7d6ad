import { type BoxStyle, contentReach, EVERYWHERE, intersect, isOutside, paintedArea, type Reach } from './reach.ts';

/** What an element hands on to its children. */
export interface SeenState {
  readonly opacity: number;
  readonly scale: number;
  readonly reaches: Reaches;
}

/** By the position of the content: in the flow, absolute, fixed. */
interface Reaches {
  readonly flow: Reach;
  readonly placed: Reach;
  readonly pinned: Reach;
}

/** For content that nobody sees but that names something: all of it counts. */
export const UNBOUNDED: Reaches = { flow: EVERYWHERE, placed: EVERYWHERE, pinned: EVERYWHERE };

/** "clipped": hidden from the eye and kept for screen readers. */
export type Verdict = 'shown' | 'clipped' | 'hidden';

export interface Step {
  readonly verdict: Verdict;
  /** Where it stands; null for an element without a box of its own. */
  readonly box: DOMRect | null;
  /** For the element's children. */
  readonly next: SeenState;
  /** It stands apart from the text before and after it. */
  readonly apart: boolean;
  /** Its own text can't be read: tiny, or drawn in no colour. */
  readonly mute: boolean;
  /** Its own text is parked off the screen. */
  readonly far: boolean;
}

/** An alpha, an opacity or a scale below it can't be seen. */
const FAINT = 0.1;
const FONT_FLOOR_PX = 3;
const FAR_INDENT_PX = -999;

export function styleOf(element: Element): CSSStyleDeclaration {
  return (element.ownerDocument.defaultView ?? window).getComputedStyle(element);
}

/** Also out of a shadow root; frames aren't left. */
export function parentOf(element: Element | Text): Element | null {
  return element.parentElement ?? (element.getRootNode() as Partial<ShadowRoot>).host ?? null;
}

/** As they are drawn: those of a component, and in its slots what the page has put there. */
export function childrenOf(parent: Element): Iterable<Node> {
  if (parent.localName === 'slot') {
    const assigned = (parent as HTMLSlotElement).assignedNodes({ flatten: true });
    if (assigned.length > 0) return assigned;
  }
  return (parent.shadowRoot ?? parent).childNodes;
}

/** The elements that an attribute lists by their ids. */
export function namedBy(element: Element, attribute: string): Element[] {
  const ids = element.getAttribute(attribute)?.match(/\S+/g) ?? [];
  const root = element.getRootNode() as Partial<Document>;
  return ids.flatMap((id) => root.getElementById?.(id) ?? element.ownerDocument.getElementById(id) ?? []);
}

/** The state at the top of a document. */
export function pageState(document: Document): SeenState {
  const { defaultView: view, documentElement: root, body } = document;
  const { scrollX = 0, scrollY = 0, innerWidth = 0, innerHeight = 0 } = view ?? {};
  const isCut = (element: Element | null) => !!element && /^(?:hidden|clip)$/.test(styleOf(element).overflowX);
  const width = isCut(root) || isCut(body) ? innerWidth : Math.max(root?.scrollWidth ?? 0, innerWidth);
  // Where the window doesn't scroll, the body may do so by itself.
  const top = -scrollY - (body && body !== document.scrollingElement ? body.scrollTop : 0);
  const flow =
    root && styleOf(root).direction === 'rtl'
      ? { top, bottom: Infinity, left: -Infinity, right: innerWidth - scrollX }
      : { top, bottom: Infinity, left: -scrollX, right: width - scrollX };
  const pinned = innerWidth > 0 && innerHeight > 0 ? { top: 0, bottom: innerHeight, left: 0, right: innerWidth } : flow;
  return { opacity: 1, scale: 1, reaches: { flow, placed: flow, pinned } };
}

/** What becomes of an element in the state of its parent. `computed`: its style, where the caller has it. */
export function step(element: Element, parent: SeenState, computed = styleOf(element)): Step {
  const { display } = computed;
  if (display === 'none') return { verdict: 'shown', box: null, next: parent, apart: false, mute: false, far: false };
  const style = new ElementStyle(computed, display);
  const opacity = parent.opacity * opacityOf(style);
  const scale = parent.scale * scaleOf(style);
  const { reaches } = parent;
  const own =
    style.position === 'fixed' ? reaches.pinned : style.position === 'absolute' ? reaches.placed : reaches.flow;
  const box = display === 'contents' ? null : element.getBoundingClientRect();
  const verdict = verdictOf(style, opacity, scale, box, own);
  const narrows = box && verdict === 'shown' && (element.firstChild || element.shadowRoot);
  const inside = narrows ? reachesInside(element, style, box, own, reaches) : reaches;
  const isSame = opacity === parent.opacity && scale === parent.scale && inside === reaches;
  const next = isSame ? parent : { opacity, scale, reaches: inside };
  return new TakenStep(element, computed, verdict, box, next, !/^(?:inline|contents|ruby)/.test(display));
}

// Classes, as thousands of them are made for a page: an object's own getters are made anew with each.

class TakenStep implements Step {
  readonly #element: Element;
  readonly #style: CSSStyleDeclaration;
  readonly verdict: Verdict;
  readonly box: DOMRect | null;
  readonly next: SeenState;
  readonly apart: boolean;

  constructor(
    element: Element,
    style: CSSStyleDeclaration,
    verdict: Verdict,
    box: DOMRect | null,
    next: SeenState,
    apart: boolean,
  ) {
    this.#element = element;
    this.#style = style;
    this.verdict = verdict;
    this.box = box;
    this.next = next;
    this.apart = apart;
  }

  /** Asked of elements with a text only. */
  get mute(): boolean {
    return Number.parseFloat(this.#style.fontSize) < FONT_FLOOR_PX || isInvisibleInk(this.#element, this.#style);
  }

  get far(): boolean {
    return Number.parseFloat(this.#style.textIndent) < FAR_INDENT_PX;
  }
}

/** Each look into a computed style takes time: what few elements need is read for them only. */
class ElementStyle implements BoxStyle {
  readonly #computed: CSSStyleDeclaration;
  readonly display: string;
  readonly position: string;
  readonly opacity: string;
  readonly filter: string;
  readonly scale: string;
  readonly transform: string;
  readonly clipPath: string;
  readonly clip: string;

  constructor(computed: CSSStyleDeclaration, display: string) {
    this.#computed = computed;
    this.display = display;
    this.position = computed.position;
    this.opacity = computed.opacity;
    this.filter = computed.filter;
    this.scale = computed.scale;
    this.transform = computed.transform;
    this.clipPath = computed.clipPath;
    // It works on these alone.
    this.clip = this.position === 'absolute' || this.position === 'fixed' ? computed.clip : 'auto';
  }

  get perspective(): string {
    return this.#computed.perspective;
  }

  get overflowX(): string {
    return this.#computed.overflowX;
  }

  get overflowY(): string {
    return this.#computed.overflowY;
  }

  get contain(): string {
    return this.#computed.contain;
  }
}

function verdictOf(style: BoxStyle, opacity: number, scale: number, box: DOMRect | null, reach: Reach): Verdict {
  if (opacity < FAINT || scale < FAINT) return 'hidden';
  const { clipPath, clip } = style;
  if (
    clipPath !== 'none' &&
    /^(?:inset\((?:50|100)%\)|circle\(0(?:px)?(?: at .*)?\)|polygon\((\S+ \S+)(?:, \1)+\))$/.test(clipPath)
  )
    return 'clipped';
  if (clip !== 'auto' && /^rect\(0(?:px)?(?:[\s,]+0(?:px)?){3}\)$/.test(clip)) return 'clipped';
  if (!box) return 'shown';
  if (
    (box.width <= 1 || box.height <= 1) &&
    style.display !== 'inline' &&
    (style.overflowX !== 'visible' || style.overflowY !== 'visible')
  )
    return 'clipped';
  return isOutside(box, reach) ? 'hidden' : 'shown';
}

function reachesInside(element: Element, style: BoxStyle, box: DOMRect, own: Reach, parent: Reaches): Reaches {
  const paint = paintedArea(style, box);
  const flow = contentReach(element, style, box, intersect(own, paint));
  if (!element.firstElementChild && !element.shadowRoot)
    return flow === parent.flow ? parent : { flow, placed: flow, pinned: flow };
  const holdsFixed =
    style.transform !== 'none' ||
    style.filter !== 'none' ||
    style.perspective !== 'none' ||
    /paint|layout|strict|content/.test(style.contain);
  const placed = holdsFixed || style.position !== 'static' ? flow : intersect(parent.placed, paint);
  const pinned = holdsFixed ? flow : intersect(parent.pinned, paint);
  const isSame = flow === parent.flow && placed === parent.placed && pinned === parent.pinned;
  return isSame ? parent : { flow, placed, pinned };
}

function opacityOf({ opacity, filter }: BoxStyle): number {
  let product = Number(opacity);
  if (filter !== 'none')
    for (const [, amount = '', percent] of filter.matchAll(/opacity\(([\d.e+-]+)(%?)\)/g))
      product *= Number(amount) / (percent ? 100 : 1);
  return Number.isNaN(product) ? 1 : product;
}

function scaleOf({ scale, transform }: BoxStyle): number {
  if (scale === 'none' && transform === 'none') return 1;
  const factors = scale === 'none' ? [] : scale.split(/\s+/).filter(Boolean).map(Number);
  const [a, b, c, d, e, f, ...more] = /^matrix\((.*)\)$/.exec(transform)?.[1]?.split(',').map(Number) ?? [];
  if (a !== undefined && b !== undefined && c !== undefined && d !== undefined && e !== undefined && f !== undefined)
    if (more.length === 0) factors.push(Math.hypot(a, b), Math.hypot(c, d));
  return Math.min(1, ...factors.filter(Number.isFinite).map(Math.abs));
}

function isInvisibleInk(element: Element, style: CSSStyleDeclaration): boolean {
  if (!isFaint(style.webkitTextFillColor || style.color)) return false;
  if (Number.parseFloat(style.webkitTextStrokeWidth) > 0) return false;
  for (let painter: Element | null = element; painter; painter = painter.parentElement) {
    const { backgroundClip, backgroundImage, backgroundColor } = styleOf(painter);
    if (backgroundClip.includes('text') && (backgroundImage !== 'none' || !isFaint(backgroundColor))) return false;
  }
  return true;
}

function isFaint(colour: string): boolean {
  if (colour === 'transparent') return true;
  const [, alpha, percent] = /(?:^rgba\(.*,|\/)\s*([\d.e+-]+)(%?)\s*\)$/.exec(colour) ?? [];
  return alpha !== undefined && Number(alpha) / (percent ? 100 : 1) < FAINT;
}
