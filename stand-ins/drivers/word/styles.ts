/*
 * Reads the paragraph styles of a document and adds a missing one on demand. StyleSheet indexes
 * the styles once, when it is built; from a paragraph it goes to a style id, along w:basedOn to a
 * chain of styles, and from that chain to a heading level or a title. styleIdFor looks a known
 * style up by name and appends a definition only if none is there. A sheet built earlier doesn't
 * know of a style added later.
 */
import type { ParagraphStyle } from '../../../src/contract/word-driver.ts';
import { type XmlElement, xml } from '../files/xml-tree.ts';
import type { WordPackage } from './word-package.ts';

interface KnownStyle {
  /** In every language of Word. */
  readonly name: string;
  /** Its look in documents that don't have it yet. */
  readonly look: string;
}

/**
 * Outline levels in the file count from 0, so heading 2 gets w:outlineLvl 1; its size of 28
 * half-points is 14 points.
 */
const heading = (level: number, halfPoints: number): KnownStyle => ({
  name: `heading ${level}`,
  look: `<w:pPr><w:keepNext/><w:spacing w:before="240" w:after="120"/><w:outlineLvl w:val="${level - 1}"/></w:pPr><w:rPr><w:b/><w:sz w:val="${halfPoints}"/></w:rPr>`,
});

const KNOWN_STYLES: Readonly<Record<ParagraphStyle, KnownStyle>> = {
  normal: { name: 'Normal', look: '' },
  heading1: heading(1, 32),
  heading2: heading(2, 28),
  heading3: heading(3, 26),
  title: {
    name: 'Title',
    look: '<w:pPr><w:spacing w:after="240"/><w:jc w:val="center"/></w:pPr><w:rPr><w:b/><w:sz w:val="36"/></w:rPr>',
  },
  bulletList: { name: 'List Bullet', look: '<w:pPr><w:contextualSpacing/></w:pPr>' },
  numberedList: { name: 'List Number', look: '<w:pPr><w:contextualSpacing/></w:pPr>' },
  quote: { name: 'Quote', look: '<w:pPr><w:ind w:left="567" w:right="567"/></w:pPr><w:rPr><w:i/></w:rPr>' },
};

/** The styles of a document by their ids. */
export class StyleSheet {
  readonly #root: XmlElement | null;
  readonly #byId: ReadonlyMap<string, XmlElement>;
  readonly #standard: XmlElement | null;

  constructor(document: WordPackage) {
    this.#root = document.related('styles');
    const styles = this.#root?.elements.filter(({ name }) => name === 'w:style') ?? [];
    this.#byId = new Map(styles.map((style) => [style.get('w:styleId') ?? '', style]));
    const ofParagraphs = styles.filter((style) => style.get('w:type') === 'paragraph');
    // A style marked as default wins; one that is named normal stands in when no such mark is
    // there.
    this.#standard =
      ofParagraphs.find((style) => ['1', 'true', 'on'].includes(style.get('w:default') ?? '')) ??
      ofParagraphs.find((style) => nameOf(style) === 'normal') ??
      null;
  }

  /** What every text begins with: the properties of paragraphs or of runs. */
  defaults(kind: 'w:pPr' | 'w:rPr'): XmlElement | null {
    return this.#root?.child('w:docDefaults')?.child(`${kind}Default`)?.child(kind) ?? null;
  }

  /** The style and those that it rests on, from the most general to its own. */
  chain(id: string | null): XmlElement[] {
    const chain: XmlElement[] = [];
    let style = id === null ? null : this.#byId.get(id);
    // Styles that rest on each other in a circle would loop forever without the includes check. An
    // id that the document lacks ends the chain.
    while (style && !chain.includes(style)) {
      chain.unshift(style);
      style = this.#byId.get(style.child('w:basedOn')?.get('w:val') ?? '');
    }
    return chain;
  }

  ofParagraph(paragraph: XmlElement): XmlElement[] {
    const id = paragraph.child('w:pPr')?.child('w:pStyle')?.get('w:val');
    // The default style serves only paragraphs that name none. An id that the document lacks gives
    // an empty chain instead.
    return this.chain(id ?? this.#standard?.get('w:styleId') ?? null);
  }

  /** From 1; null for ordinary text. */
  headingLevel(paragraph: XmlElement): number | null {
    const chain = this.ofParagraph(paragraph);
    // From the paragraph itself to its most general style: the nearest outline level wins, and
    // style names count only if there is none.
    const levels = [paragraph, ...chain.toReversed()].map((holder) =>
      holder.child('w:pPr')?.child('w:outlineLvl')?.get('w:val'),
    );
    const named = chain.flatMap((style) => /^heading ([1-9])$/.exec(nameOf(style))?.[1] ?? []).at(-1);
    // A style named heading 3 gives 2, then 3. Without a level or such a name, 10 becomes 9, then
    // 10 again, which is out of range and so null.
    const level = Number(levels.find((value) => value) ?? Number(named ?? 10) - 1) + 1;
    return level >= 1 && level <= 9 ? level : null;
  }

  isTitle(paragraph: XmlElement): boolean {
    return this.ofParagraph(paragraph).some((style) => nameOf(style) === 'title');
  }

  find(style: ParagraphStyle): string | null {
    if (style === 'normal') return this.#standard?.get('w:styleId') ?? null;
    const { name } = KNOWN_STYLES[style];
    for (const [id, element] of this.#byId) {
      if (element.get('w:type') === 'paragraph' && nameOf(element) === name.toLowerCase()) return id;
    }
    return null;
  }
}

const nameOf = (style: XmlElement) => (style.child('w:name')?.get('w:val') ?? '').toLowerCase();

/** The id of a style, which the document gets where it has none such. Null for the look that needs no style. */
export function styleIdFor(document: WordPackage, style: ParagraphStyle): string | null {
  const sheet = new StyleSheet(document);
  const known = sheet.find(style);
  if (known !== null || style === 'normal') return known;
  const { name, look } = KNOWN_STYLES[style];
  const id = `Orvanta${name.replace(/ /g, '')}`;
  const element = xml(`<w:style w:type="paragraph"><w:name w:val="${name}"/><w:qFormat/>${look}</w:style>`);
  element.set('w:styleId', id);
  const standard = sheet.find('normal');
  // Goes right after w:name, as the schema of WordprocessingML fixes the order of a style's
  // children.
  if (standard !== null) element.child('w:name')?.after(xml('<w:basedOn/>').set('w:val', standard));
  document.ensure('styles').append(element);
  return id;
}
