import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { continues } from './markdown/growing-text.ts';

interface Sample {
  readonly at: number;
  readonly length: number;
}

export const WORD_FADE_MS = 150;

/** How long a growing text was a moment ago: what has come since is fresh. `history` is kept between the calls. */
export function settledLength(history: Sample[], length: number, now: number): number {
  const last = history.at(-1);
  if (!last || length < last.length) history.splice(0, history.length, { at: now, length: 0 });
  if (history.at(-1)?.length !== length) history.push({ at: now, length });
  const cutoff = now - WORD_FADE_MS;
  while (history[1] && history[1].at <= cutoff) history.shift();
  const [oldest] = history;
  return oldest && oldest.at <= cutoff ? oldest.length : 0;
}

interface GrowingTextProps {
  readonly text: string;
  /** Words from here on fade in. */
  readonly freshFrom: number;
}

/** A text that only ever gets what is new: whoever selects some of it keeps that while more comes. */
export function GrowingText({ text, freshFrom }: GrowingTextProps) {
  const place = useRef<HTMLSpanElement>(null);
  useLayoutEffect(() => {
    if (place.current) drawText(place.current, text, freshFrom);
  }, [text, freshFrom]);
  return <span ref={place} />;
}

/** What has settled stands in the first node, and after it each fresh word in an element of its own. */
function drawText(place: HTMLElement, text: string, freshFrom: number): void {
  const settled = place.firstChild instanceof Text ? place.firstChild : new Text();
  if (!place.firstChild) place.append(settled);
  const drawn = place.textContent;
  const kept = continues(text, drawn) ? drawn.length : sharedLength(text, drawn);
  if (kept < drawn.length) cutAfter(place, kept);
  settleWords(place, settled, freshFrom);
  if (freshFrom >= text.length && place.lastChild === settled) settled.appendData(text.slice(kept));
  else for (const [piece] of text.slice(kept).matchAll(/\s+|\S+/g)) addPiece(place, piece);
}

function sharedLength(text: string, other: string): number {
  let length = 0;
  while (length < text.length && text[length] === other[length]) length += 1;
  return length;
}

function cutAfter(place: HTMLElement, length: number): void {
  let start = 0;
  for (const node of [...place.childNodes]) {
    const inner = node instanceof Text ? node : node.firstChild;
    if (!(inner instanceof Text)) continue;
    const kept = Math.max(0, length - start);
    start += inner.length;
    if (kept === 0 && node !== place.firstChild) node.remove();
    else if (kept < inner.length) inner.deleteData(kept, inner.length - kept);
  }
}

function settleWords(place: HTMLElement, settled: Text, freshFrom: number): void {
  const first = settled.nextSibling;
  if (!first || settled.length + (first.textContent?.length ?? 0) > freshFrom) return;
  const inUse = selectionEnds().some((node) => place.contains(node));
  let end = settled.length;
  let joined = '';
  for (let node: ChildNode | null = first; node; ) {
    const { textContent, nextSibling }: ChildNode = node;
    end += textContent?.length ?? 0;
    if (end > freshFrom) break;
    if (node instanceof HTMLElement) delete node.dataset.answerWord;
    if (!inUse) {
      joined += textContent;
      node.remove();
    }
    node = nextSibling;
  }
  if (joined) settled.appendData(joined);
}

let knownEnds: readonly Node[] | null = null;

/** Where the selection begins and ends. Asked again while the page changes, the browser would lay it out each time. */
function selectionEnds(): readonly Node[] {
  if (!knownEnds) {
    const { anchorNode = null, focusNode = null } = document.getSelection() ?? {};
    knownEnds = [anchorNode, focusNode].filter((node) => node !== null);
    queueMicrotask(() => {
      knownEnds = null;
    });
  }
  return knownEnds;
}

function addPiece(place: HTMLElement, piece: string): void {
  const last = place.lastChild;
  const isWord = piece.trim() !== '';
  if (last instanceof HTMLElement && last.dataset.answerWord !== undefined && isWord) {
    (last.firstChild as Text).appendData(piece);
    return;
  }
  if (!isWord) {
    place.append(piece);
    return;
  }
  const word = document.createElement('span');
  word.dataset.answerWord = '';
  word.append(piece);
  place.append(word);
}

/** Stays true for a while after `on` has ended. */
export function useLingering(on: boolean, ms: number): boolean {
  const [lingers, setLingers] = useState(on);
  if (on && !lingers) setLingers(true);
  useEffect(() => {
    if (on || !lingers) return;
    const timer = setTimeout(() => setLingers(false), ms);
    return () => clearTimeout(timer);
  }, [on, lingers, ms]);
  return on || lingers;
}
