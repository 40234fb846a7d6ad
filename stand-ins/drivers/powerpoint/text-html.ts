/*
 * Turns the paragraphs of a DrawingML text body into HTML with inline styles. `textHtml` works out
 * the shrink factor and passes it to each paragraph together with one map of list counters.
 * Paragraphs have to be handled in document order, because automatic numbers run on from one to
 * the next. A paragraph looks a setting up in its own properties first and then in the inherited
 * lists; a run asks its own look before those defaults, so the nearest value wins.
 */
import { escapeHtml } from '../../../src/shared/escape-html.ts';
import type { XmlElement } from '../files/xml-tree.ts';
import { EMU_PER_POINT } from './shapes.ts';
import { type ColorOf, fillOf } from './slide-colors.ts';

export interface TextStyles {
  /** Lists of paragraph styles by level, the nearest first. */
  readonly lists: readonly (XmlElement | null | undefined)[];
  readonly colorOf: ColorOf;
  /** The fonts that files name by their part in the theme. */
  readonly themeFonts: { readonly major: string; readonly minor: string };
  /** What the shape's own style gives its text. */
  readonly color: string | null;
  /**
   * Counts only where no look mentions bold: an explicit 0 in a run beats it.
   */
  readonly bold?: boolean;
}

const DEFAULT_SIZE = 1800;
const ALIGNMENTS: Readonly<Record<string, string>> = { ctr: 'center', r: 'right', just: 'justify' };

/** The paragraphs of a shape or cell as they look, the sizes in points. */
export function textHtml(body: XmlElement, styles: TextStyles): string {
  // The shrink factor is stored in thousandths of a percent: 90000 gives 0.9, and a run with `sz`
  // 2000 then comes out at 18 points.
  const scale = Number(body.child('a:bodyPr')?.child('a:normAutofit')?.get('fontScale') ?? 100_000) / 100_000;
  const count = new Map<number, number>();
  return body.elements
    .filter(({ name }) => name === 'a:p')
    .map((paragraph) => paragraphHtml(paragraph, styles, scale, count))
    .join('');
}

function paragraphHtml(paragraph: XmlElement, styles: TextStyles, scale: number, count: Map<number, number>): string {
  const own = paragraph.child('a:pPr');
  const level = Number(own?.get('lvl') ?? 0);
  // `lvl` counts from 0 but the style names from 1, so level 0 reads `a:lvl1pPr`. Lists that are
  // null or lack the level add nothing.
  const inherited = styles.lists.flatMap((list) => list?.child(`a:lvl${level + 1}pPr`) ?? []);
  const properties = own ? [own, ...inherited] : inherited;
  const find = (read: (properties: XmlElement) => string | null | undefined) =>
    properties.map(read).find((value) => (value ?? null) !== null) ?? null;
  const length = (attribute: string) => Number(find((one) => one.get(attribute)) ?? 0) / EMU_PER_POINT;
  const looks = properties.flatMap((one) => one.child('a:defRPr') ?? []);
  const spaceBefore = Number(find((one) => one.child('a:spcBef')?.child('a:spcPts')?.get('val')) ?? 0) / 100;
  const lineHeight = Number(find((one) => one.child('a:lnSpc')?.child('a:spcPct')?.get('val')) ?? 100_000) / 100_000;

  const pieces = paragraph.elements.flatMap((piece) => {
    if (piece.name === 'a:br') return ['<br>'];
    const text = piece.child('a:t')?.text;
    if (text === undefined) return [];
    const runLooks = [...(piece.child('a:rPr') ? [piece.child('a:rPr')!] : []), ...looks];
    return [`<span style="${runStyle(runLooks, styles, scale)}">${escapeHtml(text)}</span>`];
  });
  const end = [...(paragraph.child('a:endParaRPr') ? [paragraph.child('a:endParaRPr')!] : []), ...looks];
  // An empty paragraph gets no mark and leaves the counters alone, so numbering goes on past it.
  const bullet = pieces.length > 0 ? bulletOf(properties, level, count) : null;
  const align = ALIGNMENTS[find((one) => one.get('algn')) ?? ''] ?? 'left';
  const style = `margin:${spaceBefore * scale}pt 0 0 ${length('marL')}pt;text-indent:${length('indent')}pt;text-align:${align};line-height:${lineHeight * 1.2}`;
  const firstLook = runStyle(
    [...paragraph.elements.flatMap((piece) => piece.child('a:rPr') ?? []).slice(0, 1), ...looks],
    styles,
    scale,
  );
  // A hanging indent is negative, so its opposite is the mark's width: -27 points reserve 27 for
  // the mark, and the text begins at the margin. `text-indent` is inherited in CSS; without the 0
  // it would shift the mark inside its own box.
  const mark =
    bullet === null
      ? ''
      : `<span style="${firstLook};display:inline-block;text-indent:0;min-width:${-length('indent')}pt">${escapeHtml(bullet)}</span>`;
  // The blank gives an empty paragraph its height, in the look that its end asks for.
  return `<p style="${style}">${mark}${pieces.join('') || `<span style="${runStyle(end, styles, scale)}">&nbsp;</span>`}</p>`;
}

function bulletOf(properties: readonly XmlElement[], level: number, count: Map<number, number>): string | null {
  const kinds = ['a:buNone', 'a:buChar', 'a:buAutoNum', 'a:buBlip'];
  const bullet = properties.flatMap(({ elements }) => elements.filter(({ name }) => kinds.includes(name)))[0];
  // Any other bullet, or none, ends the numbering of this level: the next number there starts
  // afresh.
  if (bullet?.name !== 'a:buAutoNum') count.delete(level);
  if (!bullet || bullet.name === 'a:buNone') return null;
  if (bullet.name === 'a:buAutoNum') {
    // With `startAt` 3 and no count yet, this gives 3 - 1 + 1 = 3, and the next paragraph of the
    // level gets 4.
    const number = (count.get(level) ?? Number(bullet.get('startAt') ?? 1) - 1) + 1;
    count.set(level, number);
    return `${number}.`;
  }
  // Fonts of symbols have places of their own, which no other font fills.
  const character = bullet.get('char') ?? '•';
  return /[\uE000-\uF8FF]/.test(character) ? '•' : character;
}

function runStyle(looks: readonly XmlElement[], styles: TextStyles, scale: number): string {
  const find = (attribute: string) => looks.map((look) => look.get(attribute)).find((value) => value !== null) ?? null;
  const size = (Number(find('sz') ?? DEFAULT_SIZE) / 100) * scale;
  const color = looks.map((look) => fillOf(look, styles.colorOf)).find((one) => one !== null) ?? styles.color;
  const font = looks.map((look) => look.child('a:latin')?.get('typeface')).find(Boolean) ?? '+mn-lt';
  // Names that begin with `+mj` or `+mn` point to the theme's major or minor font; the rest are
  // font names themselves.
  const family = font.startsWith('+mj')
    ? styles.themeFonts.major
    : font.startsWith('+mn')
      ? styles.themeFonts.minor
      : font;
  const isOn = (value: string | null) => value === '1' || value === 'true';
  const isBold = find('b') === null ? styles.bold : isOn(find('b'));
  const isUnderlined = !['none', null].includes(find('u'));
  const isStruck = !['noStrike', null].includes(find('strike'));
  const line = [isUnderlined && 'underline', isStruck && 'line-through'].filter(Boolean).join(' ');
  return [
    `font:${isOn(find('i')) ? 'italic ' : ''}${isBold ? 'bold ' : ''}${size}pt '${family.replace(/[^\p{L}\p{N} -]/gu, '')}',sans-serif`,
    'line-height:inherit',
    ...(color ? [`color:${color}`] : []),
    ...(line ? [`text-decoration:${line}`] : []),
  ].join(';');
}
