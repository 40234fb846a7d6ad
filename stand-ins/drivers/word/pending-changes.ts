/*
 * Turns the tracked changes of a document that was already read into one flat list, ordered by
 * where each begins. A paragraph offers its pieces first, then its mark, then the change of its
 * own properties; the layout changes come last. All go through add, which extends an earlier entry
 * of the shared list or starts a new one.
 */
import { MAX_REVISION_TEXT, type Revision } from '../../../src/contract/word-driver.ts';
import { cutText } from '../../../src/shared/cut-text.ts';
import type { XmlElement } from '../files/xml-tree.ts';
import type { DocumentText } from './document-text.ts';

const TYPES: Readonly<Record<string, Revision['type']>> = {
  'w:ins': 'insert',
  'w:del': 'delete',
  'w:moveFrom': 'move_from',
  'w:moveTo': 'move_to',
  'w:rPrChange': 'format',
  'w:pPrChange': 'format',
};

export interface PendingChange extends Revision {
  /** As its element is numbered in the file. */
  readonly id: number;
}

/** Everybody's changes that wait for a decision, in the document's order. What belongs together is one. */
export function pendingChanges({ paragraphs, layoutChanges }: DocumentText): PendingChange[] {
  const changes: PendingChange[] = [];
  const add = (change: XmlElement | null | undefined, { text, start, end }: Omit<Revision, 'type' | 'author'>) => {
    if (!change) return;
    const type = TYPES[change.name] ?? 'other';
    const author = cutText(change.get('w:author') ?? '', 256);
    const id = Number(change.get('w:id'));
    // Looks for the last entry of the same type, not the last of all, so a change of another type
    // in between splits nothing: insertions by one author at 0 to 2 and 2 to 5 become one from 0
    // to 5.
    const before = changes.findLastIndex((one) => one.type === type);
    const last = changes[before];
    if (last?.author === author && last.end === start) {
      changes[before] = { ...last, id: Math.max(id, last.id), text: last.text + text, end };
    } else changes.push({ id, type, author, text, start, end });
  };
  for (const { element, pieces, inserted, deleted, start, end } of paragraphs) {
    for (const piece of pieces) {
      if (!piece.text) continue;
      add(piece.inserted, piece);
      add(piece.deleted, piece);
      add(piece.run.child('w:rPr')?.child('w:rPrChange'), piece);
    }
    const mark = { text: '\n', start: end, end: end + 1 };
    add(inserted, mark);
    add(deleted, mark);
    const text = pieces.map((piece) => piece.text).join('');
    add(element.child('w:pPr')?.child('w:pPrChange'), { text, start, end });
  }
  for (const { change, position } of layoutChanges) add(change, { text: '', start: position, end: position });
  // Cut only now, as merging appends to the whole text. The sort moves a paragraph's property
  // change, added after its pieces, back to the paragraph's start.
  return changes
    .map((change) => ({ ...change, text: cutText(change.text, MAX_REVISION_TEXT) }))
    .sort((one, other) => one.start - other.start);
}
