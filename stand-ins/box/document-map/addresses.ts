/*
 * Turns the addresses that a model writes into spans of places and rows of a DocumentMap. findSpan
 * splits a range at its two dots and has findPart resolve each side, which in turn relies on
 * findSection. Whatever leads nowhere comes back as a BadAddress value, not as a throw, so callers
 * test the result with instanceof before they use it.
 */
import type { DocumentMap, Section } from './document-map.ts';

/** Where reading begins or ends. */
export interface Point {
  /** Among the places of the map. */
  readonly place: number;
  /** Of a table, numbered from 1; everything else is one row. */
  readonly row: number;
}

/** A part of a document, its last row included. */
export interface Span {
  readonly from: Point;
  /** How many characters of the first row are left out. */
  readonly skipped: number;
  readonly to: Point;
  /** The address of what it ends with. */
  readonly end: string;
}

/** Why an address leads nowhere, told to the model. */
export class BadAddress {
  readonly message: string;
  constructor(message: string) {
    this.message = message;
  }
}

const ADDRESS =
  /^(?<section>s\d+(?:\.\d+)*)(?:(?<block>\/[pt]\d+)(?::r(?<first>\d+)(?:-r?(?<last>\d+))?)?)?(?:@(?<skipped>\d+))?$/;
const FORMS =
  'An address is a section (s3.2), a block (s3.2/p5), rows of a table (s3.2/t6:r10-30) or a range (s3.2/p5..s3.4).';
const START: Point = { place: 0, row: 1 };

export function findSection({ sections }: DocumentMap, address: string): Section | BadAddress {
  const section = sections.find((candidate) => candidate.address === address.trim());
  return (
    section ??
    new BadAddress(`There is no section "${address}" in this document. files_outline shows those that there are.`)
  );
}

/** Without an address the whole document. */
export function findSpan(map: DocumentMap, address: string | undefined): Span | BadAddress {
  if (address === undefined) {
    // The span is named after the last top section, whose places run to the end of the document.
    const end = map.sections.findLast(({ depth }) => depth === 1)?.address ?? '';
    return { from: START, skipped: 0, to: { place: map.places.length - 1, row: Infinity }, end };
  }
  // A lone address is a range from itself to itself; a third part, as in s1..s2..s3, lands in more
  // and is refused.
  const [start = '', end = start, ...more] = address.split('..').map((part) => part.trim());
  if (more.length > 0) return new BadAddress(`"${address}" is not an address. ${FORMS}`);
  const first = findPart(map, start);
  if (first instanceof BadAddress) return first;
  const last = findPart(map, end);
  if (last instanceof BadAddress) return last;
  const isBackwards =
    last.to.place < first.from.place || (last.to.place === first.from.place && last.to.row < first.from.row);
  // Only the first part's skipped characters count; an @ in the last part has no effect.
  return isBackwards
    ? new BadAddress(`${end} stands before ${start}: turn the range round.`)
    : { ...first, to: last.to, end: last.end };
}

function findPart(map: DocumentMap, address: string): Span | BadAddress {
  const groups = ADDRESS.exec(address)?.groups;
  if (!groups) return new BadAddress(`"${address}" is not an address. ${FORMS}`);
  // Without a second number the range is one row: r7 reads as r7-7.
  const { section = '', block, first, last = first } = groups;
  const found = findSection(map, section);
  if (found instanceof BadAddress) return found;
  const skipped = Number(groups.skipped ?? 0);
  if (!block) {
    // A section's to is the place after its last, while a Span includes its end. Infinity stands
    // for the last row, however many the block has.
    return { from: { place: found.from, row: 1 }, skipped, to: { place: found.to - 1, row: Infinity }, end: section };
  }

  const place = map.places.findIndex((candidate) => candidate.address === section + block);
  if (place === -1) {
    return new BadAddress(`There is no block ${section}${block} in this document. ${blocksIn(map, found)}`);
  }
  const end = section + block;
  if (!first) return { from: { place, row: 1 }, skipped, to: { place, row: Infinity }, end };
  const table = map.places[place]!.block;
  if (table.kind !== 'table') return new BadAddress(`${end} is no table and has no rows: read it whole.`);
  // An end beyond the table is cut to it: r30-99 of 40 rows gives 30 to 40. A start beyond it, as
  // r50, leaves to at 40, below from, and is refused.
  const [from, to] = [Number(first), Math.min(Number(last), table.rows.length)];
  if (from < 1 || to < from) {
    return new BadAddress(
      `${end} has no such rows: they are numbered from 1 to ${table.rows.length}, without the header.`,
    );
  }
  return { from: { place, row: from }, skipped, to: { place, row: to }, end: `${end}:r${to}` };
}

function blocksIn({ places }: DocumentMap, { address, from, to }: Section): string {
  // The slash leaves out the section's own heading and the blocks of subsections, such as
  // s3.2.1/p1 for s3.2.
  const own = places.slice(from, to).filter((place) => place.address.startsWith(`${address}/`));
  if (own.length === 0) return `${address} has only subsections.`;
  return `Those of ${address} go from ${own[0]!.address} to ${own.at(-1)!.address}.`;
}
