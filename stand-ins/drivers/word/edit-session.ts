/*
 * Carries out a batch of edits on a Word document as tracked changes under the assistant's name,
 * so that each can be accepted or refused. `apply` sends an operation to its method, which reads
 * the text anew, finds the quoted passage, checks what stands in the way, and only then changes
 * the XML tree. Later operations therefore see what earlier ones did. The session holds one
 * running number and one date, which `#sign` puts on each change. `checkTracking` stands apart: it
 * decides from the document's settings whether tracked editing is possible at all.
 */
import { ASSISTANT_AUTHOR, type EditOperation, type ParagraphStyle } from '../../../src/contract/word-driver.ts';
import { XmlElement } from '../files/xml-tree.ts';
import { OperationFailure } from '../operation-failure.ts';
import {
  type DocumentText,
  isOn,
  isOwn,
  type Obstacle,
  type Paragraph,
  type Piece,
  readDocumentText,
} from './document-text.ts';
import {
  endProperties,
  newRun,
  newRuns,
  paragraphLookOf,
  propertiesOf,
  restoreLook,
  setParagraphLook,
  setTextLook,
  textLookOf,
} from './looks.ts';
import { checkWay, findQuote, isolate, runsOf } from './quote.ts';
import { revokeOwn } from './revoke-own.ts';
import { StyleSheet } from './styles.ts';
import type { WordPackage } from './word-package.ts';

/**
 * Replacing and rewriting pass all of these to `checkWay`; comments and looks pass only `locked`,
 * since they leave the text itself as it is.
 */
const EVERYTHING: readonly Obstacle[] = ['field', 'hidden', 'object', 'note', 'locked', 'comment'];
/** Higher numbers can't be counted on from. */
const MAX_COUNTED_ID = 1_000_000_000;

type Of<Name extends EditOperation['op']> = Extract<EditOperation, { op: Name }>;
/** The operations that change the document. */
export type DocumentChange = Exclude<EditOperation, { op: 'export_pdf' }>;

/** The assistant's changes of one batch, in a copy of the document that nobody else sees yet. */
export class EditSession {
  readonly document: WordPackage;
  /** Changes from this number on are the batch's. */
  readonly firstId: number;
  /**
   * Pairs an operation's index in the batch with the id its comment was given.
   */
  readonly comments: { index: number; id: string }[] = [];
  readonly #date: string;
  #nextId: number;

  constructor(document: WordPackage, now: Date) {
    this.document = document;
    // Searches the whole main part as a string, so ids of all kinds of elements count. With 4, 17
    // and 2000000000 in the file, the first free number is 18; with none it is 1.
    const ids = Array.from(document.root.toString().matchAll(/ w:id=["'](\d+)/g), ([, id]) => Number(id));
    this.firstId = ids.reduce((highest, id) => (id < MAX_COUNTED_ID ? Math.max(highest, id) : highest), 0) + 1;
    this.#nextId = this.firstId;
    // Word shows it as it stands, so it is the time on the person's clock.
    this.#date = new Date(now.getTime() - now.getTimezoneOffset() * 60_000).toISOString().replace(/\.\d+/, '');
  }

  /**
   * Read again from the tree at each access, because positions and pieces go stale with every
   * change. Don't keep the result across an edit.
   */
  get text(): DocumentText {
    return readDocumentText(this.document.root);
  }

  apply(operation: DocumentChange): void {
    if (operation.op === 'replace_text') this.#replaceText(operation);
    else if (operation.op === 'insert_paragraph') this.#insertParagraph(operation);
    else if (operation.op === 'add_comment') this.#addComment(operation);
    else if (operation.op === 'format_paragraph') this.#formatParagraph(operation);
    else if (operation.op === 'format_text') this.#formatText(operation);
    else if (operation.op === 'rewrite_own') this.#rewriteOwn(operation);
    else revokeOwn(this.document.root, findQuote(this.text, ['own'], operation));
  }

  /**
   * Also used on changes that exist already: a fresh number moves them to `firstId` or above, and
   * so into this batch.
   */
  #sign(element: XmlElement): XmlElement {
    element.set('w:id', this.#nextId).set('w:author', ASSISTANT_AUTHOR).set('w:date', this.#date);
    this.#nextId += 1;
    return element;
  }

  #replaceText(operation: Of<'replace_text'>): void {
    const quote = findQuote(this.text, ['approved'], operation);
    checkWay(quote, EVERYTHING);
    const pieces = isolate(this.document.root, quote);
    const { element } = quote.member;
    // Without pieces there is no run to copy a look from, so the new text takes that of the
    // paragraph's end.
    const fresh =
      pieces.length > 0
        ? newRuns(operation.replacement, pieces)
        : [newRun(operation.replacement, textLookOf(element.child('w:pPr')?.child('w:rPr') ?? null))];
    this.#putInPlace(runsOf(pieces), fresh, element);
  }

  /** Strikes runs out and puts new ones behind them; where there are none to strike, they end the paragraph. */
  #putInPlace(runs: readonly XmlElement[], fresh: readonly XmlElement[], paragraph: XmlElement): void {
    const struck = this.#strikeOut(runs);
    // An empty replacement is a plain deletion: no empty insertion is left behind.
    if (fresh.length === 0) return;
    const insertion = this.#sign(new XmlElement('w:ins')).append(...fresh);
    // A passage can begin in the paragraph and end inside a link, say. The new text goes behind
    // the last deletion that shares a parent with the first one, so it stays on the level where
    // the passage began.
    const last = struck.findLast(({ parent }) => parent === struck[0]?.parent);
    if (last) last.after(insertion);
    else paragraph.append(insertion);
  }

  /**
   * Wraps runs in `w:del` and returns the wrappers in order. Text inside a deletion has to be
   * `w:delText`, so each `w:t` is exchanged; tabs and breaks keep their names.
   */
  #strikeOut(runs: readonly XmlElement[]): readonly XmlElement[] {
    const deletions: XmlElement[] = [];
    for (const run of runs) {
      for (const node of run.elements) {
        if (node.name !== 'w:t') continue;
        node.before(node.renamed('w:delText'));
        node.remove();
      }
      // Neighbouring runs share one deletion, so that a passage of three runs is one change to
      // accept, not three. A run with something between it and the last deletion starts a new one.
      const last = deletions.at(-1);
      if (last && last.sibling(1) === run) last.append(run);
      else {
        const deletion = this.#sign(new XmlElement('w:del'));
        run.before(deletion);
        deletions.push(deletion.append(run));
      }
    }
    return deletions;
  }

  #addComment(operation: Of<'add_comment'>): void {
    const quote = findQuote(this.text, ['approved'], operation);
    checkWay(quote, ['locked']);
    const runs = runsOf(isolate(this.document.root, quote));
    const comments = this.document.ensure('comments');
    // Comments count by themselves, from 0: ids 0 and 3 lead to 4. This id replaces the number
    // that `#sign` has just set, and must be the same in the comment, both ends of its range and
    // the reference.
    const id = String(Math.max(-1, ...comments.elements.map((comment) => Number(comment.get('w:id')))) + 1);
    const comment = this.#sign(new XmlElement('w:comment')).set('w:id', id).set('w:initials', 'ИИ');
    const mark = new XmlElement('w:r').append(new XmlElement('w:annotationRef'));
    const run = newRun(operation.text, new XmlElement('w:rPr'));
    comments.append(comment.append(new XmlElement('w:p').append(mark, run)));
    runs[0]?.before(new XmlElement('w:commentRangeStart').set('w:id', id));
    runs
      .at(-1)
      ?.after(
        new XmlElement('w:commentRangeEnd').set('w:id', id),
        new XmlElement('w:r').append(new XmlElement('w:commentReference').set('w:id', id)),
      );
    this.comments.push({ index: operation.index, id });
  }

  #formatText(operation: Of<'format_text'>): void {
    const quote = findQuote(this.text, ['approved', 'own'], operation);
    checkWay(quote, ['locked']);
    // Text that is already struck out keeps its look.
    const pieces = isolate(this.document.root, quote).filter(({ deleted }) => !deleted);
    for (const run of runsOf(pieces)) {
      const isNew = pieces.some((piece) => piece.run === run && isOwn(piece.inserted));
      this.#changeLook(propertiesOf(run), isNew, (look) => setTextLook(look, operation));
    }
    // An empty quote has no runs to format, so the look goes to the paragraph's end, where later
    // typing picks it up.
    if (operation.expected !== '') return;
    const { element, inserted } = quote.member;
    this.#changeLook(endProperties(element), isOwn(inserted), (look) => setTextLook(look, operation));
  }

  /**
   * The quote only serves to find the paragraph: the look changes for the whole of it, however
   * short the quote.
   */
  #formatParagraph(operation: Of<'format_paragraph'>): void {
    const { member } = findQuote(this.text, ['approved', 'own'], operation, true);
    checkEditable(member);
    this.#changeLook(propertiesOf(member.element), isOwn(member.inserted), () =>
      setParagraphLook(this.document, member.element, operation),
    );
  }

  /** Changes properties so that the old ones can come back; those of new text never were different. */
  #changeLook(properties: XmlElement, isNew: boolean, change: (properties: XmlElement) => void): void {
    const { name } = properties;
    const lookNow = () =>
      name === 'w:pPr' && properties.parent ? paragraphLookOf(properties.parent) : textLookOf(properties);
    const pending = properties.child(`${name}Change`);
    // Checked before `change` runs, so that a refusal leaves the properties untouched.
    if (pending && !isOwn(pending)) {
      throw new OperationFailure('revision_in_the_way', 'Somebody else has changed the look of that place.');
    }
    const before = lookNow();
    change(properties);
    // Text inserted by the assistant needs no record, as refusing it removes it altogether. Nor
    // does a change without effect, such as bold on bold.
    if (isNew || String(lookNow()) === String(before)) return;
    // Two changes in a row are one, with the oldest look behind it.
    properties.append(this.#sign(pending ?? new XmlElement(`${name}Change`).append(before)));
  }

  #rewriteOwn(operation: Of<'rewrite_own'>): void {
    const quote = findQuote(this.text, ['own'], operation);
    checkWay(quote, EVERYTHING);
    const pieces = isolate(this.document.root, quote);
    // The `own` layer also shows text that was there all along; a passage of nothing else is a
    // matter for `replace_text`.
    if (!pieces.some(isOwnPiece)) {
      throw new OperationFailure('not_own_edit', 'The quoted text holds no pending change of the assistant.');
    }
    const shown = pieces.filter(({ deleted }) => !deleted);
    const own = shown.filter(({ inserted }) => inserted);
    const others = runsOf(shown.filter(({ inserted }) => !inserted));
    // Built before anything is removed, since the looks come from the runs that are about to go.
    const fresh = newRuns(operation.replacement, shown);
    const [first] = own;
    // Reuses the insertion that is there: a pending "red" rewritten to "blue" becomes one
    // insertion of "blue", with nothing struck out. `splice(0)` empties `fresh`, so the call of
    // `#putInPlace` below only strikes out the older text and doesn't insert the new text twice.
    if (first?.inserted) {
      first.run.before(...fresh.splice(0));
      this.#sign(first.inserted);
    }
    this.#putInPlace(others, fresh, quote.member.element);
    // Own pending text is simply removed, not struck out, because the approved text never held it.
    // An insertion left without content goes too.
    for (const { run, inserted } of own) {
      run.remove();
      if (inserted?.elements.length === 0) inserted.remove();
    }
  }

  #insertParagraph(operation: Of<'insert_paragraph'>): void {
    const { position, text, style } = operation;
    const { member } = findQuote(this.text, ['approved', 'own'], operation, true);
    const { element } = member;
    const isAfter = position === 'after';
    checkEditable(member);
    // Behind a paragraph the question is whether a field is still open at its end, before it
    // whether one was open at its start.
    if (isAfter ? member.endsInField : member.startsInField) {
      throw new OperationFailure(
        'unsupported_paragraph',
        'That place belongs to a field, such as a table of contents.',
      );
    }
    // Can throw, and so comes before the tree is changed.
    const model = this.#modelFor(element, isAfter, style);
    const paragraph = new XmlElement('w:p').append(model ? paragraphLookOf(model) : new XmlElement('w:pPr'));
    const look = textLookOf(model && usualLookIn(this.text, model));
    setTextLook(look, operation);
    paragraph.append(this.#sign(new XmlElement('w:ins')).append(newRun(text, look)));
    if (isAfter) element.after(paragraph);
    else element.before(paragraph);
    setParagraphLook(this.document, paragraph, operation);
    // A page break copied from the model would push the new paragraph onto a page of its own.
    propertiesOf(paragraph).child('w:pageBreakBefore')?.remove();

    const end = endProperties(paragraph);
    restoreLook(end, look);
    const section = element.child('w:pPr')?.child('w:sectPr');
    // The simple case: the new paragraph's own end is marked as inserted. Refusing it removes text
    // and end, and nothing remains of the paragraph. This needs a block behind it to merge with,
    // and no section break in the old paragraph.
    if (!isAfter || (!section && nextBlock(paragraph))) {
      end.prepend(this.#sign(new XmlElement('w:ins')));
      return;
    }
    // Nothing follows into which a refused paragraph could vanish: so the new one takes over the end that was there.
    // Where this end has a pending look of ours, a refusal of everything has to lead to the one before.
    const pending = propertiesOf(element).child('w:pPrChange');
    const before = (isOwn(pending) ? pending?.child('w:pPr')?.clone() : null) ?? paragraphLookOf(element);
    const oldEnd = endProperties(element);
    // Takes "A" as the last paragraph, with "B" put after it. A's end becomes the inserted one,
    // while B gets A's old end along with any pending change on it. Refusing both insertions joins
    // "A" to that old end again.
    end.prepend(...oldEnd.elements.filter(({ name }) => name === 'w:ins' || name === 'w:del'));
    oldEnd.prepend(this.#sign(new XmlElement('w:ins')));
    const properties = propertiesOf(paragraph);
    // Section properties sit in the last paragraph of their section, which is now the new one.
    if (section) properties.append(section);
    // After a refusal the joined paragraph has the new one's properties, so the old look is
    // recorded there as the one to go back to. Equal looks need no record.
    if (String(paragraphLookOf(paragraph)) !== String(before)) {
      properties.append(this.#sign(new XmlElement('w:pPrChange')).append(before));
    }
  }

  /** The paragraph whose look a new one takes: no heading, unless the new one gets a style of its own. */
  #modelFor(element: XmlElement, isAfter: boolean, style: ParagraphStyle | undefined): XmlElement | null {
    const styles = new StyleSheet(this.document);
    const isHeading = (one: XmlElement) => styles.headingLevel(one) !== null || styles.isTitle(one);
    if (!isHeading(element)) return element;
    // Null means starting from blank properties: the requested style says it all, and a heading's
    // look would only get in its way.
    if (style && style !== 'normal') return null;
    const siblings = element.parent?.elements ?? [];
    const at = siblings.indexOf(element);
    // Reversed so that the nearest paragraph comes first. The search starts on the side where the
    // new one will stand and tries the other side afterwards.
    const above = siblings.slice(0, at).toReversed();
    const below = siblings.slice(at + 1);
    const isText = (one: XmlElement) =>
      one.name === 'w:p' && !isHeading(one) && !one.child('w:pPr')?.child('w:numPr') && one.text.trim() !== '';
    const model = (isAfter ? [...below, ...above] : [...above, ...below]).find(isText);
    // Only `normal` or no style gets this far. With `normal`, blank properties will do; without a
    // style, the new paragraph could only copy the heading, and that is refused.
    if (model || style) return model ?? null;
    const what = styles.isTitle(element) ? 'a title' : 'a heading';
    throw new OperationFailure('unsupported_paragraph', `A new paragraph there would have to be ${what}.`);
  }
}

/** Refuses documents in which the assistant's changes couldn't be told from the person's, or none are allowed. */
export function checkTracking(document: WordPackage): void {
  const settings = document.related('settings');
  if (isOn(settings?.child('w:removePersonalInformation') ?? null)) {
    throw new OperationFailure('author_hidden', 'The document is set to remove the names of authors when it is saved.');
  }
  const protection = settings?.child('w:documentProtection');
  const isProtected = ['1', 'true', 'on'].includes(protection?.get('w:enforcement') ?? '');
  // Protection that allows tracked changes is no hindrance, as the session makes no others.
  // Settings that are absent, or protection that isn't enforced, pass as well.
  if (isProtected && protection?.get('w:edit') !== 'trackedChanges') {
    throw new OperationFailure('bracket_failed', 'The document is protected against changes.');
  }
}

function checkEditable({ isLocked }: Paragraph): void {
  if (isLocked) throw new OperationFailure('unsupported_paragraph', 'That place is locked against changes.');
}

/**
 * A pending change of look counts as well as inserted or struck text.
 */
const isOwnPiece = ({ inserted, deleted, run }: Piece) =>
  [inserted, deleted, run.child('w:rPr')?.child('w:rPrChange') ?? null].some(isOwn);

/** The look of most of a paragraph's text, so that one bold word at its edge doesn't count. */
function usualLookIn({ paragraphs }: DocumentText, element: XmlElement): XmlElement | null {
  const pieces = paragraphs.find((paragraph) => paragraph.element === element)?.pieces ?? [];
  const plain = pieces.filter(({ obstacle }) => obstacle === null);
  // Compares single pieces, not sums: of pieces with 4, 20 and 9 characters the second wins, and
  // of equal ones the first. Pieces without text never win, so an empty paragraph falls back on
  // the look of its end.
  const longest = plain.reduce<Piece | null>(
    (best, piece) => (piece.text.length > (best?.text.length ?? 0) ? piece : best),
    null,
  );
  return longest ? longest.run.child('w:rPr') : (element.child('w:pPr')?.child('w:rPr') ?? null);
}

/**
 * Skips what is no block, such as bookmarks or the body's closing `w:sectPr`. Null means that the
 * paragraph is the last block of its body, cell or other holder.
 */
function nextBlock(paragraph: XmlElement): XmlElement | null {
  const siblings = paragraph.parent?.elements ?? [];
  const after = siblings.slice(siblings.indexOf(paragraph) + 1);
  return after.find(({ name }) => ['w:p', 'w:tbl', 'w:sdt', 'w:customXml'].includes(name)) ?? null;
}
