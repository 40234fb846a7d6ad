/*
 * Plays a person's edits straight on the XML tree: typing new words over old ones without
 * tracking, and accepting the assistant's tracked changes. Both alter the tree they are given.
 */
import type { XmlElement } from '../files/xml-tree.ts';
import { isOwn, readDocumentText, readLayer } from './document-text.ts';
import { newRun, textLookOf } from './looks.ts';
import { isolate, placeOf, runsOf } from './quote.ts';

/** The person types over a text, which leaves no mark. */
export function typeOver(root: XmlElement, command: string): string {
  const [old = '', text] = command.split(/\s*=>\s*/);
  if (old === '' || text === undefined) throw new Error('Write: change OLD => NEW');
  for (const paragraph of readLayer(readDocumentText(root), 'own')) {
    const at = paragraph.text.indexOf(old);
    if (at < 0) continue;
    // The words are found in the layer's text, yet their range in the document may also cover the
    // assistant's own deletions; those stay as they are.
    const pieces = isolate(root, placeOf(paragraph, at, at + old.length)).filter(({ deleted }) => !isOwn(deleted));
    const [first] = pieces;
    if (text) first?.run.before(newRun(text, textLookOf(first.run.child('w:rPr'))));
    for (const run of runsOf(pieces)) run.remove();
    return `Typed at ${first?.start}.`;
  }
  throw new Error('The document has no such text.');
}

/** The person accepts all changes of the assistant. Answers how many there were. */
export function acceptAssistant(root: XmlElement): number {
  const changes = [...root.descendants('w:ins', 'w:del', 'w:rPrChange', 'w:pPrChange')].filter(isOwn);
  for (const change of changes) {
    // An insertion inside w:rPr belongs to a paragraph's mark and wraps no text, so it is removed,
    // not unwrapped.
    if (change.name === 'w:ins' && change.parent?.name !== 'w:rPr') change.unwrap();
    else change.remove();
  }
  return changes.length;
}
