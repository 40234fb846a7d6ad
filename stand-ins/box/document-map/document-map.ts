import { type Block, rowLine } from '../documents/document-blocks.ts';
import { countTokens } from '../language-model/count-tokens.ts';
import { type MapTable, readTable } from './map-table.ts';

/** A heading with all that stands under it, and what stands before the first one. */
export interface Section {
  readonly address: string;
  readonly title: string;
  /** 1 for those that are in no other. */
  readonly depth: number;
  /** Those directly in it. */
  readonly subsections: number;
  /** Where its places begin and end, with those of its subsections. */
  readonly from: number;
  readonly to: number;
}

/** A block and where it stands. That of a heading has the address of its section. */
export interface Place {
  readonly address: string;
  readonly block: Exclude<Block, { kind: 'table' }> | MapTable;
  /** How large the document is up to here. */
  readonly tokensBefore: number;
}

export interface DocumentMap {
  /** In the order in which they are read, as are the places. */
  readonly sections: readonly Section[];
  readonly places: readonly Place[];
  readonly tokens: number;
}

type OpenSection = { -readonly [Key in keyof Section]: Section[Key] } & { readonly level: number; blocks: number };

const BLOCKS_A_STEP = 500;

/** Depends on nothing but the blocks: the addresses of a file stay what they are. */
export function* mapDocument(blocks: readonly Block[]): Generator<undefined, DocumentMap> {
  const sections: OpenSection[] = [];
  const places: Place[] = [];
  const open: OpenSection[] = [];
  let topSections = 0;
  let tokens = 0;

  const begin = (title: string, level: number) => {
    while ((open.at(-1)?.level ?? 0) >= level) open.pop()!.to = places.length;
    const parent = open.at(-1);
    const address = parent ? `${parent.address}.${++parent.subsections}` : `s${++topSections}`;
    const depth = open.length + 1;
    const section = { address, title, depth, level, from: places.length, to: 0, subsections: 0, blocks: 0 };
    sections.push(section);
    open.push(section);
    return section;
  };

  const isTitled = blocks.some(({ kind }) => kind === 'heading');
  for (const given of blocks) {
    const block = given.kind === 'table' ? readTable(given) : isTitled ? given : headingByLook(given);
    const isHeading = block.kind === 'heading';
    // Nothing stands under text that has no heading: the first heading begins another section.
    const section = isHeading ? begin(block.text, block.level) : (open.at(-1) ?? begin('', Infinity));
    const address = isHeading
      ? section.address
      : `${section.address}/${block.kind === 'table' ? 't' : 'p'}${++section.blocks}`;
    places.push({ address, block, tokensBefore: tokens });
    tokens += yield* tokensOf(block);
    if (places.length % BLOCKS_A_STEP === 0) yield;
  }
  for (const section of open) section.to = places.length;
  return { sections, places, tokens };
}

const BOLD_LINE = /^(?:\d+(?:\.\d+)*[.)]? )?\*\*[^*\n]{1,120}\*\*$/;

/** Many people make headings of nothing but bold letters. */
const headingByLook = (block: Exclude<Block, { kind: 'table' }>): typeof block =>
  block.kind === 'text' && BOLD_LINE.test(block.markdown) ? { kind: 'heading', level: 1, text: block.text } : block;

function* tokensOf(block: Place['block']): Generator<undefined, number> {
  if (block.kind !== 'table') return countTokens(block.kind === 'text' ? block.markdown : block.text);
  let tokens = countTokens(rowLine(block.columns));
  for (const [place, row] of block.rows.entries()) {
    tokens += countTokens(rowLine(row));
    if (place % BLOCKS_A_STEP === 0) yield;
  }
  return tokens;
}

/** The size of what stands between two places, without the second. */
export const tokensBetween = ({ places, tokens }: DocumentMap, from: number, to: number) =>
  (places[to]?.tokensBefore ?? tokens) - (places[from]?.tokensBefore ?? tokens);

/** How a section is called; one without a heading by its first words. */
export function titleOf({ places }: DocumentMap, { title, from }: Section): string {
  if (title.trim() !== '') return shortened(title);
  const first = places[from]?.block;
  const words = first?.kind === 'table' ? first.caption : first?.text;
  return words ? `(no heading) ${shortened(words)}` : '(no heading)';
}

const TITLE_LENGTH = 120;

function shortened(text: string): string {
  const line = text
    .slice(0, 2 * TITLE_LENGTH)
    .replace(/\s+/g, ' ')
    .trim();
  return line.length > TITLE_LENGTH ? `${line.slice(0, TITLE_LENGTH)}…` : line;
}
