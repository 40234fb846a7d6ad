/*
 * Answers the read requests about a document: its paragraphs, its headings, its pending changes
 * and its comments. Each reader builds its full list first, then upTo keeps the beginning that
 * fits the caller's number of characters and tells whether items were left out. Paragraphs are
 * measured by their text, the other items by their JSON.
 */
import {
  MAX_REVISION_TEXT,
  type ReadCommentsReply,
  type ReadOutlineReply,
  type ReadOwnReply,
  type ReadRevisionsReply,
} from '../../../src/contract/word-driver.ts';
import { cutText } from '../../../src/shared/cut-text.ts';
import { type DocumentText, isOwn, type LayerParagraph, readLayer } from './document-text.ts';
import { pendingChanges } from './pending-changes.ts';
import { StyleSheet } from './styles.ts';
import type { WordPackage } from './word-package.ts';

/** As much as the hub asked for: the list ends with the item that fills it. */
function upTo<Item>(items: Iterable<Item>, maxChars: number, lengthOf: (item: Item) => number) {
  const kept: Item[] = [];
  let spent = 0;
  for (const item of items) {
    // Checked before an item is added, so the one that goes over is still kept: with a limit of 10
    // and lengths 6, 5 and 3, two are kept and the list isn't whole. Exactly 10 spent still lets
    // one more in.
    if (spent > maxChars) return { kept, isWhole: false };
    kept.push(item);
    spent += lengthOf(item);
  }
  return { kept, isWhole: true };
}

const jsonLength = (item: unknown) => JSON.stringify(item).length;

export function readText(text: DocumentText, layer: 'approved' | 'own', maxChars: number): ReadOwnReply {
  const { kept, isWhole } = upTo(readLayer(text, layer), maxChars, (paragraph) => paragraph.text.length);
  const paragraphs = kept.map((paragraph) => ({
    start: paragraph.start,
    // Two more than asked for tell the hub that there is more.
    text: cutText(paragraph.text, maxChars + 2),
    ...(layer === 'own' && holdsOwnChange(paragraph) && { own: true }),
  }));
  // Complete means that no paragraph was left out; the text of a long one may still have been cut.
  return { paragraphs, complete: isWhole };
}

function holdsOwnChange({ members }: LayerParagraph): boolean {
  return members.some(
    ({ element, pieces }) =>
      isOwn(element.child('w:pPr')?.child('w:pPrChange') ?? null) ||
      pieces.some((piece) =>
        [piece.inserted, piece.deleted, piece.run.child('w:rPr')?.child('w:rPrChange') ?? null].some(isOwn),
      ),
  );
}

export function readOutline(document: WordPackage, text: DocumentText, maxChars: number): ReadOutlineReply {
  const styles = new StyleSheet(document);
  // Where several paragraphs of the file make up one, the last member decides the level.
  const headings = readLayer(text, 'approved').flatMap(({ start, text: heading, members }) => {
    const element = members.at(-1)?.element;
    const level = element ? styles.headingLevel(element) : null;
    return level === null || !heading.trim() ? [] : [{ level, text: heading, start }];
  });
  const { kept, isWhole } = upTo(headings, maxChars, jsonLength);
  return { headings: kept, truncated: !isWhole };
}

export function readRevisions(text: DocumentText, maxChars: number): ReadRevisionsReply {
  const { kept, isWhole } = upTo(pendingChanges(text), maxChars, jsonLength);
  // The id has counted towards the limit but isn't part of the reply.
  return { revisions: kept.map(({ id: _, ...revision }) => revision), truncated: !isWhole };
}

export function readComments(document: WordPackage, text: DocumentText, maxChars: number): ReadCommentsReply {
  const comments = [...(document.related('comments')?.elements ?? [])].flatMap((comment) => {
    const id = comment.get('w:id') ?? '';
    const anchor = text.anchors.get(id);
    if (!anchor) return [];
    return {
      id: isOwn(comment) ? id : null,
      author: cutText(comment.get('w:author') ?? '', 256),
      text: cutText(comment.elements.map((paragraph) => paragraph.text).join('\n'), MAX_REVISION_TEXT),
      scope: cutText(textBetween(text, anchor), MAX_REVISION_TEXT),
      ...anchor,
    };
  });
  // Sorted before the limit applies, so that the comments left out are the last by their place in
  // the text, not by their order in the comments part.
  comments.sort((one, other) => one.start - other.start);
  const { kept, isWhole } = upTo(comments, maxChars, jsonLength);
  return { comments: kept, truncated: !isWhole };
}

/** Everything that stands there, pending changes included. */
export function textBetween({ paragraphs }: DocumentText, { start, end }: { start: number; end: number }): string {
  return paragraphs
    .filter((paragraph) => paragraph.end >= start && paragraph.start < end)
    .map(({ pieces, end: mark }) => {
      // Math.max keeps a piece after the range empty, as slice would count a negative index from
      // the end. For 2 to 5 over "abc" at 0 and "de" at 4, the result is "c", a line break and
      // "d".
      const parts = pieces.map((piece) =>
        piece.text.slice(Math.max(0, start - piece.start), Math.max(0, end - piece.start)),
      );
      return parts.join('') + (mark < end ? '\n' : '');
    })
    .join('');
}
