import type { XmlElement } from '../files/xml-tree.ts';
import { OperationFailure } from '../operation-failure.ts';
import { isOwn, type Paragraph, type Piece, readDocumentText } from './document-text.ts';
import { endProperties, paragraphLookOf, propertiesOf, restoreLook } from './looks.ts';
import type { Quote } from './quote.ts';

/** Takes the assistant's pending changes back that the quote touches, each of them whole. */
export function revokeOwn(root: XmlElement, quote: Quote): void {
  const { member, paragraph } = quote;
  // A deletion at the paragraph's edge has words on one side only.
  const start = quote.start === paragraph.pieces[0]?.start ? (paragraph.members[0]?.start ?? 0) : quote.start;
  const end = quote.end === paragraph.pieces.at(-1)?.end ? (paragraph.members.at(-1)?.end ?? 0) : quote.end;
  const isMeant = (piece: Piece) => start === end || (piece.start < end && piece.end > start);
  const pieces = paragraph.members.flatMap((one) => one.pieces).filter(({ text }) => text);
  const isChange = (piece: Piece | undefined) => piece !== undefined && isOurs(piece);
  let first = pieces.findIndex((piece) => isChange(piece) && isMeant(piece));
  let last = pieces.findLastIndex((piece) => isChange(piece) && isMeant(piece));
  if (first >= 0) {
    // What was deleted and what came in its place stand side by side.
    while (isChange(pieces[first - 1])) first -= 1;
    while (isChange(pieces[last + 1])) last += 1;
    takeBack(pieces.slice(first, last + 1).filter(isOurs));
    removeIfNew(root, member.element);
    return;
  }
  const runs = pieces.filter(isMeant).map(({ run }) => run.child('w:rPr'));
  const looks = [...new Set(runs), member.element.child('w:pPr')].filter((look) => look && isOwn(changeOf(look)));
  // The look of the words goes first: that of their paragraph is a change of its own.
  const [nearest] = looks;
  if (!nearest) throw new OperationFailure('not_own_edit', 'The quoted text holds no pending change of the assistant.');
  for (const look of looks) if (look?.name === nearest.name) restoreOldLook(look);
}

const changeOf = (properties: XmlElement) => properties.child(`${properties.name}Change`);

function restoreOldLook(properties: XmlElement): void {
  const change = changeOf(properties);
  change?.remove();
  restoreLook(properties, change?.child(properties.name) ?? null);
}

/** Changed by the assistant and by nobody else. */
function isOurs({ inserted, deleted }: Piece): boolean {
  const changes = [inserted, deleted].filter((change) => change !== null);
  return changes.length > 0 && changes.every(isOwn);
}

function takeBack(pieces: readonly Piece[]): void {
  for (const { inserted, run } of pieces) if (inserted) run.remove();
  for (const change of new Set(pieces.map(({ inserted, deleted }) => inserted ?? deleted))) {
    if (change?.name === 'w:ins') {
      // Bookmarks and other people's marks in it stay.
      if (change.descendants('w:t', 'w:delText').next().done) change.unwrap();
    } else if (change) restoreDeleted(change);
  }
}

function restoreDeleted(deletion: XmlElement): void {
  for (const node of [...deletion.descendants('w:delText')]) {
    node.before(node.renamed('w:t'));
    node.remove();
  }
  deletion.unwrap();
}

/** Removes a paragraph that the assistant has inserted, once its text is gone. */
function removeIfNew(root: XmlElement, element: XmlElement): void {
  const { paragraphs } = readDocumentText(root);
  const at = paragraphs.findIndex((paragraph) => paragraph.element === element);
  const emptied = paragraphs[at];
  if (!emptied || emptied.pieces.length > 0) return;
  const next = paragraphs[at + 1]?.element;
  if (isOwn(emptied.inserted)) {
    if (emptied.runsOn && next) propertiesOf(next).after(...inlineOf(element));
    else if (inlineOf(element).length > 0) return;
    element.remove();
    return;
  }
  // At the end of a document, a new paragraph has taken over the end of the one before it, whose own is new instead.
  let heir = at - 1;
  while (endsNew(paragraphs[heir]) && isWhollyNew(paragraphs[heir])) heir -= 1;
  const before = paragraphs[at - 1]?.element;
  if (!before || !endsNew(paragraphs[heir])) return;
  if (heir === at - 1) {
    const end = endProperties(before);
    for (const mark of end.elements) if (isOwn(mark)) mark.remove();
    end.prepend(...endProperties(element).elements.filter(({ name }) => name === 'w:ins' || name === 'w:del'));
    const section = propertiesOf(element).child('w:sectPr');
    if (section) propertiesOf(before).append(section);
    before.append(...inlineOf(element));
    element.remove();
  } else {
    restoreLook(propertiesOf(element), paragraphLookOf(before));
    propertiesOf(element).after(...inlineOf(before));
    before.remove();
  }
}

const endsNew = (paragraph: Paragraph | undefined) => paragraph?.runsOn && isOwn(paragraph.inserted);
const isWhollyNew = (paragraph: Paragraph | undefined) =>
  paragraph !== undefined && paragraph.pieces.length > 0 && paragraph.pieces.every(({ inserted }) => isOwn(inserted));
const inlineOf = (paragraph: XmlElement) => paragraph.elements.filter(({ name }) => name !== 'w:pPr');
