/*
 * Picks the element that holds the page's main text and reads it through the shared walk, a line a
 * block. Candidates are ranked by their rendered length, which is cheaper than a full reading, and
 * the longest few are then read properly. If none gives enough text, the whole body is read
 * instead. Secret fields and card numbers are replaced before anything is returned.
 */
import { scrubCards } from '../../../shared/card-numbers.ts';
import { cutText } from '../../../shared/cut-text.ts';
import { renderedText } from '../../seeing/clean-text.ts';
import { isSecretField } from '../../seeing/secret-fields.ts';
import { isEditor } from './snapshot-roles.ts';
import { squash } from './snapshot-text.ts';
import { BREAK, createWalk, type SnapshotItem, type Visit } from './snapshot-walk.ts';

export interface PageText {
  readonly text: string;
  /** The selector of the element that it was taken from. */
  readonly source: string;
}

const MAIN = ['article', 'main', '[role=main]', '#content'];
const MOST_TRIES = 5;
const SHORTEST_MAIN = 200;
const MOST_NODES = 300_000;
const MOST_DEPTH = 400;

/** The text of the page's main content, or else of the whole page, a line a block. */
export function readPageText(maxChars: number, redacted: string): PageText {
  const candidates = new Map<Element, string>();
  // An element that fits several selectors keeps the first: `<main id="content">` is told as
  // `main`.
  for (const source of MAIN)
    for (const element of document.querySelectorAll(source))
      if (!candidates.has(element)) candidates.set(element, source);
  const longest = Array.from(candidates, ([element, source]) => ({
    element,
    source,
    length: renderedText(element).length,
  }))
    .toSorted((one, other) => other.length - one.length)
    .slice(0, MOST_TRIES);
  let best = { text: '', notes: '', source: 'body' };
  for (const { element, source, length } of longest) {
    // The list is sorted, so once a candidate's rendered length is no more than the best text
    // read, the later ones can't pass this test either.
    if (length <= best.text.length) break;
    const read = readRoot(element, redacted);
    if (read.text.length > best.text.length) best = { ...read, source };
  }
  if (best.text.length < SHORTEST_MAIN)
    best = { ...readRoot(document.body ?? document.documentElement, redacted), source: 'body' };
  // Notes are added after the cut, so they survive it and the result may be longer than maxChars.
  return { text: cutText(best.text, maxChars) + best.notes, source: best.source };
}

function readRoot(root: Element, redacted: string): { text: string; notes: string } {
  let deep = 0;
  const write = ({ element, style, inner, texts, depth }: Visit): SnapshotItem[] => {
    // What stands in fields and frames isn't part of the main text.
    if (/^(?:input|select|textarea|i?frame)$/.test(element.localName)) return [];
    if (element.localName === 'br') return [BREAK];
    if (depth >= MOST_DEPTH) {
      deep += 1;
      return [];
    }
    const items = walk.children(element, inner, depth + 1, texts);
    // Blanks alone don't count, so an empty secret editor leaves no mark.
    const isWritten = items.some((item) => typeof item === 'string' && squash(item));
    if (isWritten && inner.verdict !== 'hidden' && isEditor(element) && isSecretField(element, { cautious: true }))
      return [BREAK, redacted, BREAK];
    // Text that is dropped but takes up room still parts the words around it.
    if (texts === 'drop' && element.getBoundingClientRect().width >= 1) return [' ', ...items, ' '];
    return /^(?:inline|contents)/.test(style.display) ? items : [BREAK, ...items, BREAK];
  };
  const walk = createWalk({ mostNodes: MOST_NODES, keepsLines: true, write });
  const context = walk.contextOf(root, '', null);
  // No context means that something around the root leaves it out; the text is then empty.
  const items = context ? walk.visit(root, context, 0) : [];
  // Cards are looked for in joined lines, so a number spread over several inline elements is seen
  // whole.
  return {
    text: linesOf(items)
      .map((line) => scrubCards(line, redacted))
      .join('\n'),
    notes:
      (deep > 0 ? `\n[${deep} subtrees deeper than ${MOST_DEPTH} levels left out]` : '') +
      (walk.counts.visited >= MOST_NODES ? `\n[stopped after ${MOST_NODES} nodes]` : ''),
  };
}

function linesOf(items: readonly SnapshotItem[]): string[] {
  const runs = [''];
  for (const item of items)
    if (item === BREAK) runs.push('');
    else if (typeof item === 'string') runs[runs.length - 1] += item;
  // Blanks are squashed only now: "Улун", " " and "и" must first join to "Улун и".
  return runs.map(squash).filter(Boolean);
}
