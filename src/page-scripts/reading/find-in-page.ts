/*
 * Searches one scan of the page for words and answers with a numbered list in document order.
 * Elements are searched by name first, then the texts, which skip whatever lies inside a link or
 * button already found. A hit carries a function that writes its line, so elements get numbers
 * only when their hit is among those listed. A field that matches but has no description gives no
 * hit; `needFields` reports it instead, so that the caller can ask again with `fields`.
 */
import { groupBy } from '../../shared/group-by.ts';
import { searchKey } from '../../shared/search-key.ts';
import type { PageField, ReadingCommands } from '../commands/reading-commands.ts';
import { cleanText, normalText } from '../seeing/clean-text.ts';
import { kindOf } from './element-kinds.ts';
import { nameOf } from './element-names.ts';
import { peekRef, refOf } from './element-numbers.ts';
import { letterOf, tokenOf } from './element-token.ts';
import { hiddenNote } from './hidden-blocks.ts';
import { areaLabel } from './page-links.ts';
import { type PageScan, type ScannedText, scanPage } from './page-scan.ts';
import { isOnScreen } from './shown-elements.ts';
import { blockOf } from './text-blocks.ts';

export interface FindOptions {
  readonly text?: string;
  /** "l", "b", "f" or "text". */
  readonly kind?: string;
  readonly fields?: readonly PageField[];
}

interface Hit {
  readonly node: Node;
  readonly line: () => string;
}

const HITS = 20;
const CONTEXT_CHARS = 40;

/** Looks for words in all of the page, also in what is hidden or off the screen. */
export function findInPage({ text = '', kind = '', fields }: FindOptions): ReadingCommands['find']['answer'] {
  const wanted = normalText(text);
  // An empty string is included in every name, so a blank request has to end here.
  if (!wanted) return { text: '✗ find: нужен text', needFields: false };
  const scan = scanPage({ texts: !kind || kind === 'text', fields: fields ?? [] });
  const elements = kind === 'text' ? { hits: [], needFields: false } : elementsWith(scan, wanted, kind);
  const found = new Set(elements.hits.map(({ node }) => node));
  // Hits in the same text node compare as equal, and the stable sort leaves them in the order of
  // their occurrence.
  const hits = [...elements.hits, ...textsWith(scan, wanted, found)].toSorted(({ node: one }, { node: other }) =>
    one === other ? 0 : one.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_PRECEDING ? 1 : -1,
  );
  const lines = [
    `find «${text}»${kind && ` (${kind})`}: ${hits.length > 0 ? `совпадений ${hits.length}` : 'нет совпадений'}`,
    ...hits.slice(0, HITS).map(({ line }, index) => `${index + 1}. ${line()}`),
  ];
  if (hits.length > HITS) lines.push(`ещё ${hits.length - HITS}`);
  // An empty list of fields counts the same as none.
  return { text: lines.join('\n'), needFields: elements.needFields && !fields?.length };
}

function elementsWith({ elements }: PageScan, wanted: string, kind: string): { hits: Hit[]; needFields: boolean } {
  const hits: Hit[] = [];
  let needFields = false;
  for (const entry of elements) {
    const { element, field, context } = entry;
    const letter = letterOf(entry.kind);
    if (kind && kind !== letter) continue;
    const name = nameOf(element, context.hidden !== null);
    // A described field is searched by its tag, because that is what its line will show in place
    // of the name.
    if (!normalText(field?.tag ?? name).includes(wanted)) continue;
    if (letter === 'f' && !field) needFields = true;
    else
      hits.push({
        node: element,
        line: () => `${tokenOf(entry, name)} · ${placeOf(element, context.hidden)} · ${areaLabel(entry)}`,
      });
  }
  return { hits, needFields };
}

const placeOf = (element: Element, hidden: Element | null) =>
  hidden ? hiddenNote(hidden) : isOnScreen(element) ? 'видно' : 'вне экрана';

function textsWith({ texts }: PageScan, wanted: string, found: ReadonlySet<Node>): Hit[] {
  // The page's source may break a phrase over several lines.
  const pattern = new RegExp(wanted.split(' ').map(escaped).join('\\s+'), 'g');
  // Pieces of one block are joined before the search, so a phrase is also found when a part of it
  // stands in a `<b>`.
  return Array.from(groupBy(texts, ({ node }) => blockOf(node, true))).flatMap(([block, pieces]) => {
    const text = pieces.map(({ data }) => data).join('');
    const hits: Hit[] = [];
    // Each character keeps its place in the key.
    for (const { index: at, 0: match } of searchKey(text).matchAll(pattern)) {
      const piece = pieceAt(pieces, at);
      const parent = piece?.node.parentElement;
      if (!piece || !parent) continue;
      const around = parent.closest('a[href], button, [role="button"], [role="link"], summary');
      if (around && found.has(around)) continue;
      // The nearest thing to act on: the control around the text, else its table row, else the
      // first control in the block.
      const near = around ?? parent.closest('tr, [role="row"]') ?? block?.querySelector(NEAR) ?? null;
      hits.push({
        node: piece.node,
        line: () => {
          const ref = near && nearRef(near);
          const place = placeOf(parent, piece.context.hidden);
          return `текст · ${place} · ${areaLabel(piece)}${ref ? ` · рядом ${ref}` : ''} · «${contextOf(text, at, match.length)}»`;
        },
      });
    }
    return hits;
  });
}

const escaped = (word: string) => word.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');

const NEAR = 'a[href], button, [role="button"], [role="link"], input, select, textarea';

/**
 * With pieces of 14 and 10 characters, position 13 is in the first and 14 in the second; from 24
 * on there is none.
 */
function pieceAt(pieces: readonly ScannedText[], position: number): ScannedText | undefined {
  let end = 0;
  return pieces.find(({ data }) => {
    end += data.length;
    return position < end;
  });
}

function nearRef(near: Element): string | undefined {
  if (near.matches('tr, [role="row"]')) return refOf(near, 'r');
  const kind = kindOf(near);
  // A field is mentioned only if it already has a number; other elements get one here.
  return kind === 'f' ? peekRef(near) : refOf(near, kind ?? 'b');
}

/** What stands around an occurrence, in whole words. */
function contextOf(text: string, at: number, length: number): string {
  const end = at + length;
  // What one side can't use goes to the other. For 4 characters at position 10 of 200, `before` is
  // 10 and `after` is 40 + 30 = 70.
  const before = Math.min(at, CONTEXT_CHARS + Math.max(0, CONTEXT_CHARS - (text.length - end)));
  const after = Math.min(text.length - end, CONTEXT_CHARS + Math.max(0, CONTEXT_CHARS - at));
  const isWord = (position: number) => /[\w\u0400-\u04FF]/.test(text[position] ?? '');
  let from = at - before;
  let to = end + after;
  // Both ends move outwards until they no longer cut through a word.
  while (from > 0 && isWord(from - 1) && isWord(from)) from -= 1;
  while (to < text.length && isWord(to) && isWord(to - 1)) to += 1;
  return `${from > 0 ? '…' : ''}${cleanText(text.slice(from, to))}${to < text.length ? '…' : ''}`;
}
