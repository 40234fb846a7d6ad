import type { ThemeColor } from '../../../src/contract/presentation-driver.ts';
import { escapeXml, type XmlElement, xml } from '../files/xml-tree.ts';
import { OperationFailure } from '../operation-failure.ts';

/** The theme's colours under their names in files. */
export const SCHEME_NAMES: Readonly<Record<ThemeColor, string>> = {
  dark1: 'dk1',
  light1: 'lt1',
  dark2: 'dk2',
  light2: 'lt2',
  accent1: 'accent1',
  accent2: 'accent2',
  accent3: 'accent3',
  accent4: 'accent4',
  accent5: 'accent5',
  accent6: 'accent6',
  hyperlink: 'hlink',
  followed_hyperlink: 'folHlink',
};
/** Slides name the first four by what they are for, and their master says which is which. */
const SLIDE_COLORS: Readonly<Record<string, string>> = { dk1: 'tx1', lt1: 'bg1', dk2: 'tx2', lt2: 'bg2' };

export function solidFill(color: ThemeColor): XmlElement {
  const name = SCHEME_NAMES[color];
  return xml(`<a:solidFill><a:schemeClr val="${SLIDE_COLORS[name] ?? name}"/></a:solidFill>`);
}

export interface Look {
  readonly bold?: boolean | undefined;
  /** In points. */
  readonly size?: number | undefined;
  readonly color?: ThemeColor | undefined;
}

const FILLS = ['a:noFill', 'a:solidFill', 'a:gradFill', 'a:blipFill', 'a:pattFill', 'a:grpFill'];

/** What can be drawn in a paragraph: everything else in it tells how. */
const isPiece = ({ name }: XmlElement) => name === 'a:r' || name === 'a:br' || name === 'a:fld';
const paragraphsOf = (body: XmlElement) => body.elements.filter(({ name }) => name === 'a:p');
const piecesOf = (paragraph: XmlElement) => paragraph.elements.filter(isPiece);
const pieceText = (piece: XmlElement) => (piece.name === 'a:br' ? '\n' : (piece.child('a:t')?.text ?? ''));
const paragraphText = (paragraph: XmlElement) => piecesOf(paragraph).map(pieceText).join('');

/** Paragraphs and lines end alike. */
export function readText(body: XmlElement): string {
  return paragraphsOf(body).map(paragraphText).join('\n');
}

/** Rewrites the whole text; each line keeps the look of the paragraph that stood there. */
export function writeText(body: XmlElement, text: string, look: Look = {}): void {
  const old = paragraphsOf(body);
  const lines = text.split(/\r\n?|\n|\v/).map((line, index) => {
    const model = old[Math.min(index, old.length - 1)];
    const paragraph = xml('<a:p></a:p>');
    const properties = model?.child('a:pPr');
    if (properties) paragraph.append(properties.clone());
    const runLook = styled(lookOf(model), look);
    // A link belongs to the text that it stood on.
    for (const link of [...runLook.descendants('a:hlinkClick', 'a:hlinkMouseOver')]) link.remove();
    if (line === '') return paragraph.append(runLook.renamed('a:endParaRPr'));
    return paragraph.append(run(line, runLook));
  });
  for (const paragraph of old) paragraph.remove();
  body.append(...lines);
}

/** Replaces one passage; all that stands around it keeps its look. */
export function replaceText(body: XmlElement, expected: string, replacement: string): void {
  const text = readText(body);
  const start = text.indexOf(expected);
  if (start === -1) throw new OperationFailure('text_mismatch', `The text is «${text}».`);
  if (text.includes(expected, start + 1)) {
    throw new OperationFailure('text_mismatch', 'The text holds this more than once: quote more of it.');
  }
  const first = splitAt(body, start);
  const last = splitAt(body, start + expected.length);
  const look = lookOf(first.paragraph, first.at);
  const kept = piecesOf(last.paragraph).slice(last.at);
  const covered = piecesOf(first.paragraph).slice(first.at);
  const passed = paragraphsOf(body).slice(
    paragraphsOf(body).indexOf(first.paragraph) + 1,
    paragraphsOf(body).indexOf(last.paragraph) + 1,
  );
  for (const piece of covered) if (!kept.includes(piece)) piece.remove();

  const lines = replacement.split(/\r\n?|\n|\v/);
  let paragraph = first.paragraph;
  for (const [index, line] of lines.entries()) {
    if (index > 0) {
      const next = xml('<a:p></a:p>');
      // A line that stood there keeps its level.
      const model = (index === lines.length - 1 ? null : passed[index - 1]) ?? passed.at(-1) ?? paragraph;
      const properties = model.child('a:pPr');
      if (properties) next.append(properties.clone());
      paragraph.after(next);
      paragraph = next;
    }
    if (line !== '') addPieces(paragraph, [run(line, look)]);
  }
  addPieces(paragraph, kept);
  for (const gone of passed) gone.remove();
}

/** The end of a paragraph says how the next letter would look, and stays last. */
function addPieces(paragraph: XmlElement, pieces: readonly XmlElement[]): void {
  const end = paragraph.child('a:endParaRPr');
  if (end) end.before(...pieces);
  else paragraph.append(...pieces);
}

/** The paragraph of a place in the text, and how many of its pieces come before; one that holds the place is cut in two. */
function splitAt(body: XmlElement, offset: number): { readonly paragraph: XmlElement; readonly at: number } {
  let left = offset;
  for (const paragraph of paragraphsOf(body)) {
    const { length } = paragraphText(paragraph);
    if (left > length) {
      left -= length + 1;
      continue;
    }
    for (const [at, piece] of piecesOf(paragraph).entries()) {
      if (left === 0) return { paragraph, at };
      const text = pieceText(piece);
      if (left >= text.length) {
        left -= text.length;
        continue;
      }
      if (piece.name !== 'a:r') {
        throw new OperationFailure('invalid_operation', 'The passage cuts through a field, such as a date.');
      }
      piece.before(run(text.slice(0, left), piece.child('a:rPr')));
      piece.child('a:t')?.remove();
      piece.append(textElement(text.slice(left)));
      return { paragraph, at: at + 1 };
    }
    return { paragraph, at: piecesOf(paragraph).length };
  }
  throw new Error('The place lies behind the text');
}

const textElement = (text: string) => xml(`<a:t>${escapeXml(text)}</a:t>`);

function run(text: string, look: XmlElement | null): XmlElement {
  return xml('<a:r></a:r>').append(...(look ? [look.clone()] : []), textElement(text));
}

/** How the text of a paragraph looks from one of its pieces on. */
function lookOf(paragraph: XmlElement | undefined, at = 0): XmlElement {
  const pieces = paragraph ? piecesOf(paragraph) : [];
  const piece = pieces[at] ?? pieces.at(-1);
  const own = piece ? piece.child('a:rPr') : paragraph?.child('a:endParaRPr');
  return own?.renamed('a:rPr') ?? xml('<a:rPr lang="ru-RU"/>');
}

function styled(runLook: XmlElement, { bold, size, color }: Look): XmlElement {
  if (bold !== undefined) runLook.set('b', bold ? 1 : 0);
  if (size !== undefined) runLook.set('sz', Math.round(size * 100));
  if (color !== undefined) {
    for (const fill of runLook.elements.filter(({ name }) => FILLS.includes(name))) fill.remove();
    const outline = runLook.child('a:ln');
    if (outline) outline.after(solidFill(color));
    else runLook.prepend(solidFill(color));
  }
  return runLook;
}
