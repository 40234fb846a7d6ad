import { type XmlElement, xml } from '../files/xml-tree.ts';
import type { WordPackage } from './word-package.ts';

export type ListKind = 'bulletList' | 'numberedList';

const LEVELS: Readonly<Record<ListKind, { readonly format: string; readonly text: string }>> = {
  bulletList: { format: 'bullet', text: '•' },
  numberedList: { format: 'decimal', text: '%1.' },
};

/** How a list numbers its items at one level: the level's element, or null. */
export function listLevel(document: WordPackage, numbering: XmlElement | null): XmlElement | null {
  const parts = document.related('numbering')?.elements ?? [];
  const numberId = numbering?.child('w:numId')?.get('w:val') ?? '0';
  const level = numbering?.child('w:ilvl')?.get('w:val') ?? '0';
  const list = parts.find((part) => part.name === 'w:num' && part.get('w:numId') === numberId);
  const abstractId = list?.child('w:abstractNumId')?.get('w:val');
  const abstract = parts.find((part) => part.name === 'w:abstractNum' && part.get('w:abstractNumId') === abstractId);
  return abstract?.elements.find((one) => one.name === 'w:lvl' && one.get('w:ilvl') === level) ?? null;
}

/** An item of such a list: for a numbered one it is a neighbour, whose numbers go on. */
export function sisterItem(document: WordPackage, paragraph: XmlElement, kind: ListKind): XmlElement | null {
  const isItem = (other: XmlElement | null) => {
    const numbering = other?.child('w:pPr')?.child('w:numPr') ?? null;
    return numbering && listLevel(document, numbering)?.child('w:numFmt')?.get('w:val') === LEVELS[kind].format;
  };
  const beside = [paragraph.sibling(-1), paragraph.sibling(1)].find(isItem);
  if (beside || kind === 'numberedList') return beside ?? null;
  for (const other of document.root.descendants('w:p')) if (other !== paragraph && isItem(other)) return other;
  return null;
}

/** Begins a list of its own; answers with the property that makes a paragraph its item. */
export function newList(document: WordPackage, kind: ListKind): XmlElement {
  const part = document.ensure('numbering');
  const freeId = (name: string, attribute: string) =>
    Math.max(0, ...part.elements.filter((one) => one.name === name).map((one) => Number(one.get(attribute)))) + 1;
  const { format, text } = LEVELS[kind];
  const abstractId = freeId('w:abstractNum', 'w:abstractNumId');
  const numberId = freeId('w:num', 'w:numId');
  const abstract = xml(
    `<w:abstractNum w:abstractNumId="${abstractId}"><w:multiLevelType w:val="singleLevel"/><w:lvl w:ilvl="0"><w:start w:val="1"/><w:numFmt w:val="${format}"/><w:lvlText w:val="${text}"/><w:lvlJc w:val="left"/><w:pPr><w:ind w:left="720" w:hanging="360"/></w:pPr></w:lvl></w:abstractNum>`,
  );
  // All abstract lists come before the first one that is used.
  const firstUsed = part.child('w:num');
  if (firstUsed) firstUsed.before(abstract);
  else part.append(abstract);
  const list = xml(`<w:num w:numId="${numberId}"><w:abstractNumId w:val="${abstractId}"/></w:num>`);
  const lastUsed = part.elements.findLast(({ name }) => name === 'w:num') ?? abstract;
  lastUsed.after(list);
  return xml(`<w:numPr><w:ilvl w:val="0"/><w:numId w:val="${numberId}"/></w:numPr>`);
}
