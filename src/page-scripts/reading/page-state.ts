/*
 * Takes a snapshot of the page: its address and selection, what can be pressed or filled in, and
 * the notices, counters, texts and grids on it. readState scans first, because scanPage makes the
 * shared sight and the kept text lengths start anew, and the counters read afterwards depend on
 * both. Most results are keyed by the live element or text node, so an entry belongs to that very
 * node and not to its wording. isLoading stands apart and asks the document directly, without a
 * scan.
 */
import { cleanText, renderedText } from '../seeing/clean-text.ts';
import { isInOwnLayer } from '../seeing/own-layer.ts';
import { codesIn, isSecretField } from '../seeing/secret-fields.ts';
import { isEditable } from './element-kinds.ts';
import { shownText } from './element-names.ts';
import { elementNumbers } from './element-numbers.ts';
import { lookOf } from './grid-picture.ts';
import { findGrids, type IconGrid } from './icon-grids.ts';
import { type PageScan, scanPage } from './page-scan.ts';
import { pageSelection } from './page-selection.ts';
import { keptWhileStill, seen } from './page-sight.ts';
import { selectedItems } from './selected-items.ts';
import { isVisible } from './shown-elements.ts';

/** What a page shows at one moment. */
export interface PageState {
  /** Of the page's numbers. */
  readonly doc: string;
  readonly url: string;
  readonly title: string;
  readonly selection: string;
  /** All that could be pressed or filled in. */
  readonly shown: ReadonlySet<Element>;
  readonly values: ReadonlyMap<Element, string>;
  readonly notices: ReadonlyMap<Element, string>;
  /**
   * Taken from the scan's windows, so those that leave the page free are here too.
   */
  readonly dialogs: readonly Element[];
  readonly counters: ReadonlyMap<Element, string>;
  /** All that may be seen, as it stands in the document. */
  readonly texts: ReadonlyMap<Text, string>;
  /** What else tells pressable elements apart for people, where a page says it. */
  readonly labels: ReadonlyMap<Element, string>;
  /**
   * Counts the raw text of the body, with what is hidden and what stands in scripts.
   */
  readonly textLength: number;
  readonly scan: PageScan;
  readonly selected: readonly Element[];
  readonly grids: readonly IconGrid[];
  /** Of the cells of all grids. */
  readonly looks: ReadonlyMap<Element, string>;
}

const NOTICES =
  '[role="alert"], [role="status"], [aria-live="assertive"], [aria-live="polite"], output, [class*="toast"], [class*="notif"], [class*="snackbar"]';
const FIELDS = 'input, select, textarea';

export function readState(): PageState {
  const texts = new Map<Text, string>();
  const scan = scanPage({
    // Called also for texts inside links and buttons, but not for those under a hidden element.
    // Blank ones are dropped here.
    onText(node) {
      const text = node.data.trim();
      if (text) texts.set(node, text);
    },
  });
  const shown = scan.elements.filter(({ context }) => !context.hidden);
  const grids = findGrids(scan);
  const values = new Map<Element, string>();
  // The scan also enters shadow roots and the frames it can read, where the query below doesn't
  // reach. That query adds visible fields the scan didn't list, such as one inside another listed
  // element.
  for (const { element, kind } of shown)
    if (kind === 'f' || element.matches(FIELDS) || isEditable(element)) values.set(element, fieldValue(element));
  for (const element of document.querySelectorAll(FIELDS))
    if (!values.has(element) && isVisible(element)) values.set(element, fieldValue(element));
  return {
    doc: elementNumbers().doc,
    url: location.href,
    title: document.title,
    selection: pageSelection().text,
    shown: new Set(shown.map(({ element }) => element)),
    values,
    notices: noticesOf(),
    dialogs: scan.windows,
    counters: countersOf(),
    texts,
    labels: new Map(shown.flatMap(({ element, kind }) => (kind === 'f' ? [] : [[element, labelOn(element)]]))),
    textLength: document.body?.textContent.length ?? 0,
    scan,
    selected: selectedItems(),
    grids,
    looks: new Map(grids.flatMap(({ cells }) => cells.map(({ element }) => [element, lookOf(element).key]))),
  };
}

export const SECRET_VALUE = '•••';

function fieldValue(element: Element): string {
  const { type = '', checked, value, selectedOptions } = element as Partial<HTMLInputElement & HTMLSelectElement>;
  // Comes before the value is looked at, as ticking a box changes its checked state and leaves its
  // value alone.
  if (element.localName === 'input' && /^(?:checkbox|radio)$/.test(type)) return checked ? '✓' : '✗';
  // Must stay above the lines that return contents. Any filled secret gives the same dots, so one
  // value replaced by another looks unchanged; only empty against filled can be told.
  if (isSecretField(element)) return value || (isEditable(element) && renderedText(element)) ? SECRET_VALUE : '';
  if (selectedOptions) return Array.from(selectedOptions, ({ text }) => cleanText(text)).join(', ');
  return isEditable(element) ? renderedText(element) : String(value ?? '');
}

/** A sign in the place of a name may be all that changes of a button. */
function labelOn(element: Element): string {
  const isPressed = element.getAttribute('aria-pressed') ?? element.getAttribute('aria-checked') ?? '';
  const written = element.localName === 'input' ? (element as HTMLInputElement).value : '';
  // A button with aria-pressed "true" and the title "Mute" gives "true Mute". The title counts
  // only if aria-label is absent, not if it is empty.
  return `${isPressed} ${element.getAttribute('aria-label') ?? element.getAttribute('title') ?? ''}${written}`;
}

function noticesOf(): Map<Element, string> {
  const notices = new Map<Element, string>();
  for (const notice of document.querySelectorAll(NOTICES)) {
    const text = !isInOwnLayer(notice) && isVisible(notice) && shownText(notice);
    if (text) notices.set(notice, text);
  }
  return notices;
}

const MOST_COUNTERS = 600;
const COUNTER_CHARS = 40;
const LABELLED_CHARS = 60;
const NO_COUNTERS = 'script, style, a, button, option, select, textarea, label, th, td, [role="button"]';

/** Short texts on the screen whose numbers tell something: badges, totals. */
function countersOf(): Map<Element, string> {
  const counters = new Map<Element, string>();
  if (!document.body) return counters;
  const codes = [...codesIn(document)];
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  // The limit is on counters found, not on texts visited. Checks on the text alone come before
  // those that need layout or styles, which cost more on a long page.
  while (counters.size < MOST_COUNTERS && texts.nextNode()) {
    const text = cleanText(texts.currentNode.nodeValue);
    const parent = texts.currentNode.parentElement;
    if (!text || !parent || text.length > COUNTER_CHARS) continue;
    // Text without a digit passes only if its parent has no child elements and is short as a
    // whole.
    if (!/\d/.test(text) && (parent.firstElementChild || !isShorter(parent, COUNTER_CHARS))) continue;
    // A bare number says little, so the element around its parent is taken if short enough: for
    // "3" in a span within "Cart 3", the counter is the whole "Cart 3", 6 characters against a
    // limit of 60.
    const around = /^[\d\s.,:%+−-]+$/.test(text) ? parent.parentElement : null;
    const counter = around && isShorter(around, LABELLED_CHARS) ? around : parent;
    // Two numbers under one short element lead to the same counter, which is read once.
    if (counters.has(counter)) continue;
    const { top, bottom, width } = counter.getBoundingClientRect();
    if (bottom <= 0 || top >= innerHeight || width <= 0) continue;
    if (parent.closest(NO_COUNTERS) || isEditable(parent) || isInOwnLayer(parent)) continue;
    // Checked both ways: a counter may be a single digit of a code, or a wrapper that holds the
    // code.
    if (codes.some((code) => code.contains(counter) || counter.contains(code))) continue;
    const shown = cleanText(seen.read(counter).text);
    if (shown) counters.set(counter, shown);
  }
  return counters;
}

const isShorter = (element: Element, length: number) => textLengthOf(element) <= length;

/** Kept, as all the numbers in one long list ask for the length of that list. */
const textLengthOf = keptWhileStill((element: Element) => cleanText(element.textContent).length);

/** One with a value shows how far something has come, a course or a delivery, and may stay for ever. */
export const ENDLESS_PROGRESS = '[role="progressbar"]:not([aria-valuenow])';
const LOADERS = '.loader, .loading, .spinner, .skeleton, [class*="spinner"]';

export function isLoading(): boolean {
  // A busy mark or endless progress counts by its presence alone. Elements known only by class
  // must be visible, since a page may keep its spinner in the document while nothing loads.
  return (
    document.querySelector(`[aria-busy="true"], ${ENDLESS_PROGRESS}`) !== null ||
    Array.from(document.querySelectorAll(LOADERS)).some(isVisible)
  );
}
