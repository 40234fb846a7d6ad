/*
 * Searches the maps of one or more documents and words the matches as a text cut to a token
 * budget. Each text from textsOf, be it a paragraph, heading, table header or row, goes through
 * matchesIn, and excerpt shows the hits in bold. Matches are numbered across the documents in
 * their given order; offset goes on from there, and the snapshot ties that numbering to the same
 * documents. As a generator it yields now and then, so that its caller can let other work in
 * between.
 */
import { createHash } from 'node:crypto';
import { countTokens } from '../language-model/count-tokens.ts';
import { BadAddress, findSection } from './addresses.ts';
import type { DocumentMap } from './document-map.ts';
import { type SearchTerm, searchTerms } from './search-terms.ts';

export interface SearchedDocument {
  readonly map: DocumentMap;
  /** Changes with what the document says. */
  readonly state: string;
  /** Stands above what is found in it. */
  readonly title?: string;
}

interface FindQuestion {
  readonly query: string;
  readonly exact?: boolean | undefined;
  readonly offset?: number | undefined;
  readonly snapshot?: string | undefined;
  readonly under?: string | undefined;
  readonly budget: number;
}

interface Hit {
  readonly term: SearchTerm;
  readonly start: number;
  readonly end: number;
}

const SNAPSHOT_LENGTH = 16;
const AROUND_LENGTH = 80;
const ROWS_A_STEP = 200;

/** Every place that holds all the words, with what stands around them. */
export function* findInDocuments(
  documents: readonly SearchedDocument[],
  { query, exact = false, offset = 0, snapshot, under, budget }: FindQuestion,
): Generator<undefined, string | BadAddress> {
  // The order of the documents counts, too, since it decides the numbers of the matches. JSON
  // keeps the states apart: a, bc and ab, c give different hashes.
  const state = createHash('sha256').update(JSON.stringify(documents.map((document) => document.state)));
  const current = state.digest('hex').slice(0, SNAPSHOT_LENGTH);
  if (snapshot !== undefined && snapshot !== current) {
    return 'The documents have changed since that answer. Search again from offset 0, without snapshot.';
  }
  const terms = searchTerms(query.normalize('NFC'), exact);
  const counts = new Map(terms.map((term) => [term, 0]));
  const lines: string[] = [];
  let matches = 0;
  let shown = 0;
  let left = budget;

  for (const { map, title } of documents) {
    const section = under === undefined ? null : findSection(map, under);
    if (section instanceof BadAddress) return section;
    let isNamed = title === undefined;
    let searched = 0;
    for (const { address, text } of textsOf(map, section?.from, section?.to)) {
      if (++searched % ROWS_A_STEP === 0) yield;
      for (const match of matchesIn(text, terms, counts)) {
        matches++;
        // Goes on counting when nothing more is shown, since the answer gives the total.
        if (matches <= offset || left <= 0) continue;
        const line = `${isNamed ? '' : `${title}\n`}${address}: ${excerpt(text, match)}`;
        // left falls even for a line that is then dropped, which keeps later, shorter ones out:
        // what is shown has no gaps, as offset plus shown requires. With a budget of 100, a first
        // line of 150 is still shown and leaves -50.
        left -= countTokens(line);
        // At least one: the next answer has to come further.
        if (left < 0 && shown > 0) continue;
        lines.push(line);
        isNamed = true;
        shown++;
      }
    }
  }

  const end = offset + shown;
  if (matches === 0) return nothingFound(terms, counts, exact);
  if (shown === 0) return `There are ${matches} matches: none is left after offset ${offset}.`;
  const next =
    end < matches
      ? ` See the next ones with offset ${end} and snapshot "${current}", or search for less: under one section of one document, with one more word, or a phrase in quotes.`
      : '';
  return `${lines.join('\n')}\n\n[Matches: ${matches}, shown: ${offset + 1} to ${end}.${next}]`;
}

function nothingFound(terms: readonly SearchTerm[], counts: ReadonlyMap<SearchTerm, number>, isExact: boolean): string {
  const sought = terms.map(({ text }) => `«${text}»`);
  if (terms.length > 1) {
    const single = terms.map((term, place) => `${sought[place]}: ${counts.get(term)}`).join(', ');
    return `[Matches: 0. No paragraph and no row of a table holds ${sought.join(' and ')} together. By themselves: ${single}.]`;
  }
  return `[Matches: 0. ${sought[0]} is not there${isExact ? ' as it is written: without exact its other forms are found, too' : ''}.]`;
}

/**
 * The defaults also stand in for the undefined bounds of a search without a section.
 */
function* textsOf({ places }: DocumentMap, from = 0, to = places.length) {
  // The query is normalised the same way, so letters written with separate accents match, too.
  const textOf = (cells: readonly string[]) => cells.join(' | ').normalize('NFC');
  let heading: string | null = null;
  for (const { address, block } of places.slice(from, to)) {
    if (block.kind === 'heading') heading = block.text;
    if (block.kind !== 'table') {
      yield { address, text: textOf([block.text]) };
      continue;
    }
    // A sheet is a section and its table, both of one name.
    const caption = block.caption === heading ? null : block.caption;
    yield { address, text: textOf([...(caption ? [caption] : []), ...block.columns]) };
    for (const [place, row] of block.rows.entries()) yield { address: `${address}:r${place + 1}`, text: textOf(row) };
  }
}

/** Where all the terms stand, as close to each other as they come; each word belongs to one match. */
function* matchesIn(text: string, terms: readonly SearchTerm[], counts: Map<SearchTerm, number>): Generator<Hit[]> {
  const hits = terms.flatMap((term) => {
    const found = [...text.matchAll(term.pattern)].filter(([words]) => term.fits(words));
    if (found.length > 0) counts.set(term, counts.get(term)! + found.length);
    return found.map(({ 0: words, index }): Hit => ({ term, start: index, end: index + words.length }));
  });
  const latest = new Map<SearchTerm, Hit>();
  for (const hit of inOrder(hits)) {
    // A later hit of the same term replaces the earlier: for a and b in "a a b" the match takes
    // the second a. After a match all terms are sought anew.
    latest.set(hit.term, hit);
    if (latest.size < terms.length) continue;
    // Setting a key again doesn't move it in a Map, so the hits have to be sorted by their start.
    yield inOrder([...latest.values()]);
    latest.clear();
  }
}

const inOrder = (hits: readonly Hit[]) => hits.toSorted((a, b) => a.start - b.start);

function excerpt(text: string, hits: readonly Hit[]): string {
  let shown = '';
  let end = 0;
  for (const hit of hits) {
    // A word may belong to a phrase that was sought, too.
    if (hit.start < end) continue;
    const before = text.slice(end, hit.start);
    const isShort = before.length <= 2 * AROUND_LENGTH;
    // A gap of up to 160 characters between hits stays whole; a longer one shows up to 80 on
    // either side. Before the first hit only the end of the text is shown.
    shown += isShort && end > 0 ? before : `${end > 0 ? beginningOf(before) : ''}${endOf(before)}`;
    shown += `**${text.slice(hit.start, hit.end)}**`;
    end = hit.end;
  }
  return (shown + beginningOf(text.slice(end))).replace(/\s+/g, ' ').trim();
}

/**
 * Drops the word that the cut may have split, along with the space after it.
 */
const endOf = (text: string) =>
  text.length > AROUND_LENGTH ? `…${text.slice(-AROUND_LENGTH).replace(/^\S*\s+/, '')}` : text;

const beginningOf = (text: string) =>
  text.length > AROUND_LENGTH ? `${text.slice(0, AROUND_LENGTH).replace(/\s+\S*$/, '')}…` : text;
