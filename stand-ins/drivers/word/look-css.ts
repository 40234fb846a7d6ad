/*
 * Turns the formatting of Word text, paragraphs and table cells into inline CSS. Each of the three
 * CSS functions gathers layers of properties, from the document's defaults or a table style up to
 * what is set on the element itself, and searches them from the last one back. The values found
 * are converted to CSS units, and css joins them, leaving out the rules that have none.
 */
import type { XmlElement } from '../files/xml-tree.ts';
import { isOn } from './document-text.ts';
import { listLevel } from './lists.ts';
import type { StyleSheet } from './styles.ts';
import type { WordPackage } from './word-package.ts';

const TWIPS_PER_POINT = 20;
const SINGLE_SPACING = 240;
/** Of most fonts, as a part of their size. */
const LINE_HEIGHT = 1.15;
const RAISED_SIZE = 0.65;
/**
 * In twips: 108 / 20 gives 5.4pt at the left and right of a cell whose table sets no margin.
 */
const CELL_MARGIN = 108;

/**
 * 360 twips give 18pt; a missing value gives 0pt.
 */
export const points = (twips: string | number | null | undefined) => `${Number(twips ?? 0) / TWIPS_PER_POINT}pt`;

const HIGHLIGHTS: Readonly<Record<string, string>> = { darkYellow: '#808000', lightGray: '#c0c0c0' };
const ALIGNMENTS: Readonly<Record<string, string>> = {
  both: 'justify',
  distribute: 'justify',
  end: 'right',
  start: 'left',
};

/** Properties from the most general to those set by hand. */
type Layers = readonly (XmlElement | null | undefined)[];

/**
 * The nearest layer that has the property wins with its whole element; attributes missing there
 * are not looked up in the layers below.
 */
const last = (layers: Layers, name: string) => layers.findLast((layer) => layer?.child(name))?.child(name) ?? null;
/**
 * Searches by attribute instead, so a left indent set by hand doesn't hide a right indent from the
 * style. Within one layer the attributes are tried in the order given. A "0" counts as a value and
 * overrides the layers below.
 */
const lastValue = (layers: Layers, name: string, ...attributes: readonly string[]) => {
  for (const layer of layers.toReversed()) {
    const property = layer?.child(name);
    for (const attribute of attributes) {
      const value = property?.get(attribute);
      if (value) return { attribute, value };
    }
  }
  return null;
};

/** Only plain values reach the page: a file must not write rules of its own into it. */
const plain = (value: string | null | undefined) => (value && /^[\w #.,()%-]+$/u.test(value) ? value : null);
/**
 * Word's "auto" isn't six hex digits, so it gives null and the rule is left out.
 */
const colour = (value: string | null | undefined) => (value && /^[\da-f]{6}$/i.test(value) ? `#${value}` : null);

const css = (rules: Readonly<Record<string, string | null | undefined>>) =>
  Object.entries(rules)
    .flatMap(([name, value]) => (value ? [`${name}:${value}`] : []))
    .join(';');

/**
 * The paragraph's style comes before the character style, which comes before the run's own
 * properties, so the more specific one wins.
 */
export function textCss(styles: StyleSheet, paragraph: XmlElement, direct: XmlElement | null): string {
  const layers: Layers = [
    styles.defaults('w:rPr'),
    ...styles.ofParagraph(paragraph).map((style) => style.child('w:rPr')),
    ...styles.chain(direct?.child('w:rStyle')?.get('w:val') ?? null).map((style) => style.child('w:rPr')),
    direct,
  ];
  const value = (name: string, attribute = 'w:val') => last(layers, name)?.get(attribute);
  const lines = [isOn(last(layers, 'w:u')) && 'underline', isOn(last(layers, 'w:strike')) && 'line-through'];
  const highlight = value('w:highlight');
  const raised = value('w:vertAlign');
  const isRaised = raised === 'superscript' || raised === 'subscript';
  // Sizes are in half points: 24 gives 12pt, or 12 * 0.65 = 7.8pt when raised or lowered, and 20
  // is taken when no layer has a size. A highlight other than "none" hides the shading.
  return css({
    'font-family': plain(value('w:rFonts', 'w:ascii'))?.replace(/.+/, "'$&', serif"),
    'font-size': `${(Number(value('w:sz') ?? 20) / 2) * (isRaised ? RAISED_SIZE : 1)}pt`,
    'font-weight': isOn(last(layers, 'w:b')) ? 'bold' : 'normal',
    'font-style': isOn(last(layers, 'w:i')) ? 'italic' : 'normal',
    'text-decoration': lines.filter(Boolean).join(' '),
    color: colour(value('w:color')),
    background:
      highlight && highlight !== 'none'
        ? (HIGHLIGHTS[highlight] ?? plain(highlight))
        : colour(value('w:shd', 'w:fill')),
    'vertical-align': raised === 'superscript' ? 'super' : raised === 'subscript' ? 'sub' : null,
    'text-transform': isOn(last(layers, 'w:caps')) ? 'uppercase' : null,
    'font-variant': isOn(last(layers, 'w:smallCaps')) ? 'small-caps' : null,
  });
}

/** The property that makes a paragraph an item of a list, its style's included. */
export function numberingOf(styles: StyleSheet, paragraph: XmlElement): XmlElement | null {
  // The paragraph stands last, so its own numbering wins over that of its styles.
  return last(
    [...styles.ofParagraph(paragraph), paragraph].map((holder) => holder.child('w:pPr')),
    'w:numPr',
  );
}

export function paragraphCss(document: WordPackage, styles: StyleSheet, paragraph: XmlElement): string {
  const direct = paragraph.child('w:pPr');
  const chain = styles.ofParagraph(paragraph).map((style) => style.child('w:pPr'));
  const level = listLevel(document, numberingOf(styles, paragraph))?.child('w:pPr');
  // The list level's indents override those of the styles, but give way to what the paragraph sets
  // itself.
  const layers: Layers = [styles.defaults('w:pPr'), ...chain, level, direct];
  const indent = (...attributes: string[]) => lastValue(layers, 'w:ind', ...attributes);
  // The two exclude each other, so they are looked up together: the nearest layer with either
  // decides, and w:firstLine wins when one layer has both.
  const first = indent('w:firstLine', 'w:hanging');
  const line = lastValue(layers, 'w:spacing', 'w:line')?.value;
  const isMultiple = (lastValue(layers, 'w:spacing', 'w:lineRule')?.value ?? 'auto') === 'auto';
  const alignment = last(layers, 'w:jc')?.get('w:val') ?? '';
  // A hanging indent of 360 becomes a text-indent of -18pt. With the rule "auto", a line of 360 is
  // 360 / 240 = 1.5 times the single height of 1.15, about 1.725; with another rule, 360 is a
  // fixed 18pt.
  return css({
    'margin-top': points(lastValue(layers, 'w:spacing', 'w:before')?.value),
    'margin-bottom': points(lastValue(layers, 'w:spacing', 'w:after')?.value),
    'margin-left': points(indent('w:left', 'w:start')?.value),
    'margin-right': points(indent('w:right', 'w:end')?.value),
    'text-indent': points(first?.attribute === 'w:hanging' ? -Number(first.value) : first?.value),
    'line-height':
      line && !isMultiple ? points(line) : String((Number(line ?? SINGLE_SPACING) / SINGLE_SPACING) * LINE_HEIGHT),
    'text-align': ALIGNMENTS[alignment] ?? plain(alignment),
    'break-before': isOn(last(layers, 'w:pageBreakBefore')) ? 'page' : null,
    'break-after': isOn(last(layers, 'w:keepNext')) ? 'avoid' : null,
  });
}

const BORDERS: Readonly<Record<string, string>> = { dashed: 'dashed', dotted: 'dotted', double: 'double' };

/** Of a table's cell; what it doesn't say, its table does. */
export function cellCss(styles: StyleSheet, table: XmlElement, cell: XmlElement): string {
  const properties = table.child('w:tblPr');
  const chain = styles.chain(properties?.child('w:tblStyle')?.get('w:val') ?? null);
  const layers = [...chain.map((style) => style.child('w:tblPr')), properties];
  const tables = layers.map((one) => one?.child('w:tblBorders'));
  const own = cell.child('w:tcPr');
  const margins = layers.map((one) => one?.child('w:tblCellMar'));
  const padding = (name: string) => points(lastValue(margins, name, 'w:w')?.value ?? CELL_MARGIN);
  const side = (name: string, between: string) => {
    // The cell's own border is found first. If its kind is nil, the search ends there and the side
    // stays bare, even when the table draws one.
    const border = last([...tables, own?.child('w:tcBorders')], `w:${name}`) ?? last(tables, `w:${between}`);
    const kind = border?.get('w:val') ?? 'nil';
    if (!border || kind === 'nil' || kind === 'none') return null;
    // Border widths are in eighths of a point: 4 gives 0.5pt. A colour that isn't six hex digits
    // becomes black.
    return `${Number(border.get('w:sz') ?? 4) / 8}pt ${BORDERS[kind] ?? 'solid'} ${colour(border.get('w:color')) ?? '#000'}`;
  };
  return css({
    'border-top': side('top', 'insideH'),
    'border-bottom': side('bottom', 'insideH'),
    'border-left': side('left', 'insideV'),
    'border-right': side('right', 'insideV'),
    'padding-left': padding('w:left'),
    'padding-right': padding('w:right'),
    background: colour(own?.child('w:shd')?.get('w:fill')),
    'vertical-align': own?.child('w:vAlign')?.get('w:val') === 'center' ? 'middle' : 'top',
  });
}
