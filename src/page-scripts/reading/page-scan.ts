import { isTickable } from '../../cursor/choreography/field-kinds.ts';
import { boxOf } from '../../cursor/spirit/box-of.ts';
import type { PageField } from '../commands/reading-commands.ts';
import { shortText } from '../seeing/clean-text.ts';
import { isOwnLayer } from '../seeing/own-layer.ts';
import { codesIn } from '../seeing/secret-fields.ts';
import { type SeenState, type Step, styleOf } from '../seeing/seen-element.ts';
import { isStruck, STRUCK } from '../seeing/seen-text.ts';
import { type ElementKind, isPlainClickable, kindOf } from './element-kinds.ts';
import { firstHeading, shownText, titleOf } from './element-names.ts';
import { lookAnew, seen } from './page-sight.ts';
import { windowKindOf } from './page-windows.ts';
import { firstLabel, isDrawn, isDrawnOtherwise, isRendered, isTextOnScreen } from './shown-elements.ts';
import { cellsIn, rowsIn } from './table-rows.ts';
import { BLOCK_TAGS, TABLES } from './text-blocks.ts';

/** A part of the page by its purpose. */
export interface PageArea {
  readonly kind: 'main' | 'окно' | 'крошки' | 'шапка' | 'подвал' | 'меню' | 'блок';
  readonly name: string;
  /** A window that leaves the page free. */
  readonly isBeside?: boolean;
}

/** Where in the page something stands. */
export interface ScanContext {
  readonly area: PageArea;
  /** The outermost element that hides it. */
  readonly hidden: Element | null;
  /** The listed element that it is part of. */
  readonly inside: Element | null;
  readonly dialog: Element | null;
  readonly seen: SeenState;
  /** How the element around a text is drawn; null: a frame. */
  readonly step: Step | null;
  /** Of the element, or of the one around a text, in the viewport of the page. Old for what is hidden. */
  readonly box: DOMRect;
  /** The digits of a code are drawn here one by one. */
  readonly code: boolean;
}

interface Scanned {
  readonly context: ScanContext;
  /** The heading above it, or the name of its area. */
  readonly section: string;
}

/** Something to press or fill in. */
export interface ScannedElement extends Scanned {
  readonly type: 'element';
  readonly element: Element;
  /** Capital letters: it looks like one, but has no role. */
  readonly kind: ElementKind | 'L' | 'B';
  readonly field: PageField | null;
}

export interface ScannedText extends Scanned {
  readonly type: 'text';
  readonly node: Text;
  /** As much of it as is seen; a `LINE_BREAK` before it where the page begins a new line. */
  readonly data: string;
}

export interface ScannedHeading {
  readonly type: 'heading';
  readonly element: Element;
  readonly level: number;
  readonly context: ScanContext;
}

export interface ScannedImage {
  readonly type: 'image';
  readonly element: Element;
  readonly context: ScanContext;
}

export interface ScannedTable {
  readonly element: Element;
  readonly rows: number;
  readonly cols: number;
  readonly context: ScanContext;
}

/** All that the agent can be told of a page, in the order of the document. */
export interface PageScan {
  readonly elements: readonly ScannedElement[];
  readonly texts: readonly ScannedText[];
  /** Texts, elements, headings and images as they follow each other; empty unless texts were asked for. */
  readonly stream: readonly (ScannedText | ScannedElement | ScannedHeading | ScannedImage)[];
  readonly tables: readonly ScannedTable[];
  /** Frames of other sites. */
  readonly foreign: readonly { readonly element: Element; readonly host: string; readonly context: ScanContext }[];
  /** The largest one. */
  readonly canvas: { readonly element: Element; readonly width: number; readonly height: number } | null;
  /** Those that take the page's place. */
  readonly dialogs: readonly Element[];
  /** Also those that leave it free. */
  readonly windows: readonly Element[];
  readonly hidden: readonly Element[];
  readonly headings: readonly ScannedHeading[];
  readonly images: readonly ScannedImage[];
}

export interface ScanOptions {
  /** "screen": only those that are on the screen or in a dialog. */
  readonly texts?: boolean | 'screen';
  /** Also what stands inside of links and buttons, and blanks. */
  readonly allText?: boolean;
  readonly fields?: readonly PageField[];
  /** Called for each text that may be seen, wherever it stands: quicker than `texts`, which leaves out what is clipped. */
  readonly onText?: (node: Text) => void;
}

/** A blank like others to whoever doesn't ask for it: what the page's source has between two words is none. */
export const LINE_BREAK = '\u2028';

const SKIPPED = new Set(['script', 'style', 'noscript', 'template', 'head', 'meta', 'link', 'br', 'wbr']);
/** Text before and after them stands in lines of its own. */
const LINES = new Set([...BLOCK_TAGS, 'hr', 'tr']);
/** Text before and after them isn't one word. */
const BREAKING = new Set(['td', 'th', 'img', 'button', 'input', 'select', 'textarea']);
const AREA_CHARS = 40;
const SECTION_CHARS = 50;
const CANVAS_PX = 100;
const FRAME_PX = 40;

export function scanPage(options: ScanOptions = {}): PageScan {
  lookAnew();
  const { texts: withTexts = false, allText = false, onText } = options;
  const owners = new Map((options.fields ?? []).flatMap((field) => field.paxes.map((mark) => [mark, field] as const)));
  const elements: ScannedElement[] = [];
  const texts: ScannedText[] = [];
  const stream: PageScan['stream'][number][] = [];
  const tables: ScannedTable[] = [];
  const foreign: PageScan['foreign'][number][] = [];
  const dialogs: Element[] = [];
  const windows: Element[] = [];
  const hidden: Element[] = [];
  const headings: ScannedHeading[] = [];
  const images: ScannedImage[] = [];
  let canvas: PageScan['canvas'] = null;
  let section = { name: 'начало', level: 9 };

  const sectionIn = ({ area }: ScanContext) => (area.kind === 'main' ? section.name : area.name);

  const codes = new Set<Element>();
  const noteCodes = (tree: ParentNode) => {
    if (withTexts) for (const code of codesIn(tree)) codes.add(code);
  };
  /** Of a component: what the page puts there is part of the component's button. */
  const slots = new Map<Element | null, Element>();

  const walk = (parent: ParentNode, context: ScanContext) => {
    for (let node = parent.firstChild; node; node = node.nextSibling) {
      const button = slots.size > 0 && !context.inside && slots.get((node as Element | Text).assignedSlot);
      const around = button ? { ...context, inside: button } : context;
      if (node.nodeType === Node.ELEMENT_NODE) tryVisit(node as Element, around);
      else if (node.nodeType !== Node.TEXT_NODE) continue;
      else if (withTexts) hear(node as Text, around);
      else if (!around.hidden) onText?.(node as Text);
    }
  };

  /** A form answers with its field in place of its own method where both have one name: then only what it holds is read. */
  const tryVisit = (element: Element, context: ScanContext) => {
    try {
      visit(element, context);
    } catch (error) {
      if (element.localName !== 'form') throw error;
      seen.note(element, context.seen);
      for (const child of element.querySelectorAll(':scope > *')) tryVisit(child, context);
    }
  };

  /** Since the last text: an inline element's neighbour would otherwise be read as one word with it. */
  let gap = '';
  const part = (tag: string) => {
    if (LINES.has(tag)) gap = gap.includes(LINE_BREAK) ? gap : LINE_BREAK;
    else if (BREAKING.has(tag)) gap ||= ' ';
  };

  /** `spoken`: what is read in place of the text. */
  const hear = (node: Text, context: ScanContext, spoken?: string) => {
    if (!allText && !/\S/.test(node.data)) {
      gap ||= ' ';
      return;
    }
    if (context.inside && !allText) return;
    if (withTexts === 'screen' && (context.hidden || !(context.dialog || isTextOnScreen(node, context.box)))) return;
    if (!spoken && (context.step?.mute || context.step?.far)) return;
    const shown = spoken ?? (context.hidden ? node.data : seen.part(node, context.seen));
    if (allText ? !shown : !/\S/.test(shown)) return;
    if (context.code && [...shown.trim()].length === 1) return;
    const data = gap + shown + struckNote(node);
    const text: ScannedText = { type: 'text', node, data, context, section: sectionIn(context) };
    gap = '';
    texts.push(text);
    stream.push(text);
  };

  const visit = (element: Element, above: ScanContext) => {
    const tag = element.localName;
    if (tag === 'br') gap += LINE_BREAK;
    else part(tag);
    if (SKIPPED.has(tag) || isOwnLayer(element)) return;
    if (tag === 'input' && (element as HTMLInputElement).type === 'hidden') return;
    let context = above;
    let isApart = false;
    if (!above.hidden) {
      const step = seen.step(element, above.seen);
      isApart = step.apart;
      if (isApart) gap ||= ' ';
      const isShown = step.verdict === 'shown';
      if (element.firstElementChild) seen.note(element, isShown ? step.next : null);
      const labelled = tag === 'input' && isDrawnOtherwise(element);
      if (!isShown && !labelled && tag !== 'select' && !isTickable(element)) return;
      const isHidden =
        !labelled &&
        (element.getAttribute('aria-hidden') === 'true' ||
          !(isShown ? isDrawn(element, step.box ?? undefined) : isRendered(element)));
      const spoken = isHidden && isShown && seen.spoken(element);
      if (isHidden && !spoken) hidden.push(element);
      const { area, inside, dialog, code } = above;
      const isTiny = labelled && element.getBoundingClientRect().width <= 1;
      const own = isTiny ? firstLabel(element)?.getBoundingClientRect() : step.box;
      const box = element.ownerDocument === document ? (own ?? above.box) : boxOf(element);
      const state = isShown ? step.next : above.seen;
      context = { area, hidden: isHidden ? element : null, inside, dialog, seen: state, step, box, code };
      if (spoken) {
        const node = firstText(element);
        if (withTexts && node) hear(node, { ...context, hidden: null }, spoken);
        return;
      }
    }
    const outside = section;
    enter(element, tag, context);
    part(tag);
    if (isApart) gap ||= ' ';
    // A heading that nobody sees names only what is hidden with it.
    if (context.hidden === element) section = outside;
  };

  const enter = (element: Element, tag: string, around: ScanContext) => {
    let context = codes.has(element) ? { ...around, code: true } : around;
    const area = areaOf(element, tag, context);
    if (area) {
      const isWindow = area.kind === 'окно' && !context.hidden;
      const isDialog = isWindow && area.isBeside !== true;
      if (isWindow) windows.push(element);
      if (isDialog) dialogs.push(element);
      context = { ...context, area, dialog: isDialog ? element : context.dialog };
    }
    const level = headingLevel(element, tag);
    if (level) noteHeading(element, level, context);
    if (tag === 'img' && !context.hidden) {
      const image: ScannedImage = { type: 'image', element, context };
      if (withTexts) stream.push(image);
      if (!context.inside) images.push(image);
    }
    if (context.inside) {
      if (tag === 'slot') slots.set(element, context.inside);
    } else {
      const listed = listedAs(element, context);
      if (listed) {
        elements.push(listed);
        if (withTexts) stream.push(listed);
        if (tag !== 'select') context = { ...context, inside: element };
      }
      if (tag === 'select' || tag === 'textarea' || tag === 'svg') return;
      if (tag === 'table' || (element.hasAttribute('role') && element.matches(TABLES))) noteTable(element, context);
      else if (tag === 'canvas') noteCanvas(element, context);
      else if (tag === 'iframe' || tag === 'frame') return enterFrame(element as HTMLIFrameElement, context);
    }
    if (element.shadowRoot) {
      noteCodes(element.shadowRoot);
      walk(element.shadowRoot, context);
    }
    walk(element, context);
  };

  const noteHeading = (element: Element, level: number, context: ScanContext) => {
    if (!context.hidden) {
      const heading: ScannedHeading = { type: 'heading', element, level, context };
      headings.push(heading);
      if (withTexts) stream.push(heading);
    }
    // The page's own name ends what stood before it, such as an advertisement.
    const begins = level === 2 || (level === 3 && section.level > 2) || (level === 1 && section.level < 9);
    if (context.area.kind !== 'main' || !begins) return;
    const name = shortText(context.hidden ? element.textContent : shownText(element), SECTION_CHARS);
    section = { name, level: level === 1 ? 8 : level };
  };

  const listedAs = (element: Element, context: ScanContext): ScannedElement | null => {
    const mark = owners.size > 0 && element.getAttribute('data-pax');
    const field = (mark && owners.get(mark)) || null;
    let kind: ScannedElement['kind'] | null = field ? 'f' : kindOf(element);
    if (!kind && !context.hidden && isPlainClickable(element))
      kind = /^(?:шапка|меню|крошки)$/.test(context.area.kind) ? 'L' : 'B';
    return kind && { type: 'element', element, kind, field, context, section: sectionIn(context) };
  };

  const noteTable = (element: Element, context: ScanContext) => {
    if (context.hidden || element.getAttribute('role') === 'presentation') return;
    const rows = rowsIn(element);
    const cols = Math.max(0, ...rows.slice(0, 3).map((row) => cellsIn(row).length));
    if (rows.length >= 2 && cols >= 2) tables.push({ element, rows: rows.length, cols, context });
  };

  const noteCanvas = (element: Element, context: ScanContext) => {
    const { width, height } = element.getBoundingClientRect();
    if (context.hidden || width < CANVAS_PX || height < CANVAS_PX) return;
    if (!canvas || width * height > canvas.width * canvas.height)
      canvas = { element, width: Math.round(width), height: Math.round(height) };
  };

  const enterFrame = (element: HTMLIFrameElement, context: ScanContext) => {
    const inner = element.contentDocument;
    if (inner?.body) {
      const state = seen.page(inner);
      seen.note(inner.body, state);
      noteCodes(inner.body);
      // An editor's text is often the body of a frame.
      enter(inner.body, 'body', { ...context, seen: state, step: null });
    } else if (!context.hidden && element.getBoundingClientRect().height > FRAME_PX)
      foreign.push({ element, host: hostOf(element.src), context });
  };

  const top = seen.page(document);
  const main: PageArea = { kind: 'main', name: '' };
  // A picture shown as a page of its own has no body.
  const body = document.body ?? document.documentElement;
  if (body) {
    noteCodes(body);
    const box = body.getBoundingClientRect();
    const nothing = { hidden: null, inside: null, dialog: null, step: null };
    walk(body, { ...nothing, area: main, seen: top, box, code: false });
  }
  return { elements, texts, stream, tables, foreign, canvas, dialogs, windows, hidden, headings, images };
}

/** Behind the last text of what is struck through. */
function struckNote(text: Text): string {
  let last: Node = text;
  for (let at = text.parentElement; at; at = at.parentElement) {
    if (last.nextSibling && /\S/.test(last.nextSibling.textContent ?? '')) return '';
    const style = styleOf(at);
    if (isStruck(style)) return STRUCK;
    if (style.display !== 'inline') return '';
    last = at;
  }
  return '';
}

function firstText(element: Element): Text | null {
  const texts = element.ownerDocument.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) if (/\S/.test(texts.currentNode.nodeValue ?? '')) return texts.currentNode as Text;
  return null;
}

function hostOf(address: string): string {
  return (URL.canParse(address, location.href) && new URL(address, location.href).host) || '?';
}

function headingLevel(element: Element, tag: string): number {
  if (/^h[1-6]$/.test(tag)) return Number(tag[1]);
  if (element.getAttribute('role') !== 'heading') return 0;
  const level = Number.parseInt(element.getAttribute('aria-level') ?? '', 10);
  return level > 0 ? level : 2;
}

function areaOf(element: Element, tag: string, { dialog, area }: ScanContext): PageArea | null {
  const role = element.getAttribute('role');
  const window = windowKindOf(element, tag, role);
  if (window) {
    const name = `окно «${shortText(titleOf(element), AREA_CHARS)}»`;
    return { kind: 'окно', name, isBeside: window === 'beside' };
  }
  const names = `${element.getAttribute('aria-label') ?? ''} ${element.getAttribute('class') ?? ''}`;
  if (/breadcrumb|цепочк|крошк/i.test(names) && !firstHeading(element)) return { kind: 'крошки', name: 'крошки' };
  if (dialog || area.kind === 'окно') return null;
  const isOfPage = () => !element.closest('article, main, section');
  if (role === 'banner' || (tag === 'header' && isOfPage())) return { kind: 'шапка', name: 'шапка' };
  if (role === 'contentinfo' || (tag === 'footer' && isOfPage())) return { kind: 'подвал', name: 'подвал' };
  const named = (otherwise: string) => shortText(titleOf(element) || otherwise, AREA_CHARS);
  if (tag === 'nav' || (role && /^(?:navigation|menubar|menu|tablist)$/.test(role)))
    return { kind: 'меню', name: named('меню') };
  if (tag === 'aside' || role === 'complementary') return { kind: 'блок', name: named('боковой блок') };
  return null;
}
