import type { ParagraphLook, TextLook } from '../../../src/contract/word-driver.ts';
import { changeBetween } from '../../../src/shared/text-change.ts';
import { escapeXml, XmlElement, xml } from '../files/xml-tree.ts';
import type { Piece } from './document-text.ts';
import { newList, sisterItem } from './lists.ts';
import { StyleSheet, styleIdFor } from './styles.ts';
import type { WordPackage } from './word-package.ts';

/** Word takes a paragraph's properties in this order only. */
const PARAGRAPH_ORDER =
  'pStyle keepNext keepLines pageBreakBefore framePr widowControl numPr suppressLineNumbers pBdr shd tabs suppressAutoHyphens kinsoku wordWrap overflowPunct topLinePunct autoSpaceDE autoSpaceDN bidi adjustRightInd snapToGrid spacing ind contextualSpacing mirrorIndents suppressOverlap jc textDirection textAlignment textboxTightWrap outlineLvl divId cnfStyle rPr sectPr pPrChange'
    .split(' ')
    .map((name) => `w:${name}`);

/** What says nothing about the look: the end's own look, the section that ends here, and pending changes. */
const NO_LOOK = ['w:rPr', 'w:sectPr', 'w:pPrChange'];
const TRACKED = ['w:ins', 'w:del', 'w:moveFrom', 'w:moveTo', 'w:rPrChange'];

const TWIPS_PER_CM = 567;
const TWIPS_PER_POINT = 20;
const SINGLE_SPACING = 240;

/** The element that holds the properties of a paragraph or a run; it stands first. */
export function propertiesOf(element: XmlElement): XmlElement {
  const name = element.name === 'w:p' ? 'w:pPr' : 'w:rPr';
  const known = element.child(name);
  if (known) return known;
  const made = new XmlElement(name);
  element.prepend(made);
  return made;
}

/** Puts a property where it belongs among a paragraph's, in the place of the one that was there. */
function setProperty(properties: XmlElement, property: XmlElement): XmlElement {
  properties.child(property.name)?.remove();
  return properties.appendInOrder(property, PARAGRAPH_ORDER);
}

const ensureProperty = (properties: XmlElement, name: string) =>
  properties.child(name) ?? setProperty(properties, new XmlElement(name));

/** The look of a paragraph's end: of what will be typed there. */
export const endProperties = (paragraph: XmlElement) => ensureProperty(propertiesOf(paragraph), 'w:rPr');

/** A paragraph's look alone. */
export function paragraphLookOf(paragraph: XmlElement): XmlElement {
  const look = paragraph.child('w:pPr')?.clone() ?? new XmlElement('w:pPr');
  for (const property of look.elements) if (NO_LOOK.includes(property.name)) property.remove();
  return look;
}

/** A text's look alone. */
export function textLookOf(properties: XmlElement | null): XmlElement {
  const look = properties?.clone() ?? new XmlElement('w:rPr');
  for (const property of look.elements) if (TRACKED.includes(property.name)) property.remove();
  return look;
}

/** Gives a paragraph or a text the look that it had: all properties that `isLook` picks are replaced. */
export function restoreLook(properties: XmlElement, look: XmlElement | null): void {
  const kept = properties.name === 'w:pPr' ? NO_LOOK : TRACKED;
  for (const property of properties.elements) if (!kept.includes(property.name)) property.remove();
  const old = look?.clone().elements ?? [];
  if (properties.name === 'w:pPr') for (const property of old) setProperty(properties, property);
  else properties.append(...old);
}

export function setTextLook(properties: XmlElement, { bold, italic, underline }: TextLook): void {
  const wanted = {
    'w:b': bold === undefined ? null : bold ? '<w:b/>' : '<w:b w:val="0"/>',
    'w:i': italic === undefined ? null : italic ? '<w:i/>' : '<w:i w:val="0"/>',
    'w:u': underline === undefined ? null : `<w:u w:val="${underline ? 'single' : 'none'}"/>`,
  };
  for (const [name, markup] of Object.entries(wanted)) {
    const old = properties.child(name);
    if (markup === null || String(old) === markup) continue;
    old?.remove();
    const change = properties.child('w:rPrChange');
    if (change) change.before(xml(markup));
    else properties.append(xml(markup));
  }
}

export function setParagraphLook(document: WordPackage, paragraph: XmlElement, look: ParagraphLook): void {
  const properties = propertiesOf(paragraph);
  if (look.style) {
    const kind = look.style === 'bulletList' || look.style === 'numberedList' ? look.style : null;
    const sister = kind && sisterItem(document, paragraph, kind);
    const id = sister ? null : styleIdFor(document, look.style);
    const hasStyle = !kind && new StyleSheet(document).ofParagraph(paragraph).at(-1)?.get('w:styleId') === id;
    // What was set by hand for another style would spoil the new one.
    if (!hasStyle) restoreLook(properties, sister && paragraphLookOf(sister));
    if (id !== null && !hasStyle) ensureProperty(properties, 'w:pStyle').set('w:val', id);
    if (kind && !sister) setProperty(properties, newList(document, kind));
  }
  const { alignment, firstLineIndent, leftIndent, spaceBefore, spaceAfter, lineSpacing } = look;
  if (alignment) ensureProperty(properties, 'w:jc').set('w:val', alignment === 'justify' ? 'both' : alignment);
  const indent = () => ensureProperty(properties, 'w:ind');
  if (firstLineIndent !== undefined) {
    indent().set('w:hanging', null).set('w:firstLineChars', null).set('w:hangingChars', null);
    indent().set('w:firstLine', Math.round(firstLineIndent * TWIPS_PER_CM));
  }
  if (leftIndent !== undefined) {
    indent().set('w:start', null).set('w:leftChars', null).set('w:startChars', null);
    indent().set('w:left', Math.round(leftIndent * TWIPS_PER_CM));
  }
  const spacing = () => ensureProperty(properties, 'w:spacing');
  for (const [name, points] of Object.entries({ before: spaceBefore, after: spaceAfter })) {
    if (points === undefined) continue;
    spacing().set(`w:${name}Autospacing`, null).set(`w:${name}Lines`, null);
    spacing().set(`w:${name}`, Math.round(points * TWIPS_PER_POINT));
  }
  if (lineSpacing !== undefined) {
    spacing()
      .set('w:line', Math.round(lineSpacing * SINGLE_SPACING))
      .set('w:lineRule', 'auto');
  }
}

const CONTROLS: Readonly<Record<string, string>> = {
  '\t': '<w:tab/>',
  '\v': '<w:br/>',
  '\u001e': '<w:noBreakHyphen/>',
  '\u001f': '<w:softHyphen/>',
};

export function newRun(text: string, look: XmlElement): XmlElement {
  const run = new XmlElement('w:r').append(look);
  // Odd parts are the control characters between the texts.
  for (const part of text.split(/(\p{Cc})/u)) {
    const control = CONTROLS[part];
    if (control) run.append(xml(control));
    else if (part) run.append(new XmlElement('w:t').set('xml:space', 'preserve').append(escapeXml(part)));
  }
  return run;
}

/** What differs between two texts, in whole words: a word that only ends like the old one is a new word. */
function changedWords(old: string, text: string) {
  const change = changeBetween({ name: null, text: old }, { name: null, text });
  let { start, end } = change;
  const grown = text.length - old.length;
  const isInWord = (written: string, at: number) => /^\p{L}{2}$/u.test(written.slice(at - 1, at + 1));
  while (start > 0 && (isInWord(old, start) || isInWord(text, start))) start -= 1;
  while (end < old.length && (isInWord(old, end) || isInWord(text, end + grown))) end += 1;
  return { start, end, fresh: text.slice(start, end + grown) };
}

/** New text in place of old: the words that both have in common keep their look, and the rest takes that of most of what it replaces. */
export function newRuns(text: string, replaced: readonly Piece[]): XmlElement[] {
  const old = replaced.map((piece) => piece.text).join('');
  const { start, end, fresh } = changedWords(old, text);
  let offset = 0;
  const places = replaced.map((piece) => {
    const from = offset;
    offset += piece.text.length;
    return { piece, from, to: offset };
  });
  const overlap = ({ from, to }: { from: number; to: number }) => Math.min(to, end) - Math.max(from, start);
  const usual = places.reduce((best, place) => (overlap(place) > overlap(best) ? place : best), places[0]!).piece;
  const pieceAt = (at: number) => places.find(({ from, to }) => at >= from && at < to)?.piece ?? usual;

  const parts: { text: string; readonly piece: Piece; readonly look: XmlElement }[] = [];
  let at = 0;
  for (const character of text) {
    const behind = at - fresh.length - start;
    const piece = at < start ? pieceAt(at) : behind < 0 ? usual : pieceAt(end + behind);
    const last = parts.at(-1);
    if (last?.piece === piece) last.text += character;
    else parts.push({ text: character, piece, look: textLookOf(piece.run.child('w:rPr')) });
    at += character.length;
  }
  return parts.map((part) => newRun(part.text, part.look));
}
