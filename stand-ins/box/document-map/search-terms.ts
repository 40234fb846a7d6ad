/*
 * Turns a query into terms to search for. Quoted phrases, and words with digits or signs in them,
 * are sought as written; plain words are sought in any form, by comparing stems. A term works in
 * two steps: its pattern finds candidates, then `fits` decides whether a candidate counts.
 */
import { newStemmer } from 'snowball-stemmers';
import { plainLetters } from '../../find-by-words.ts';

/** A word in any of its forms, or words as they are written. */
export interface SearchTerm {
  readonly text: string;
  readonly pattern: RegExp;
  /** Whether what the pattern has found is meant. */
  fits(found: string): boolean;
}

const LETTER = String.raw`[\p{L}\p{M}\p{N}]`;
const QUOTED = /[«"“„]([^«»"“”„]+)[»"“”]/g;
const OUTER_MARKS = /^[^\p{L}\p{N}]+|[^\p{L}\p{N}]+$/gu;
const WORDS_ONLY = /^[\p{L}\p{M}-]+$/u;
/** They stand nearly everywhere, and another one may stand in the same place. */
const SMALL_WORDS = /^(в|во|на|с|со|и|о|об|по|к|ко|у|из|за|от|до|для|при|или|the|of|a|an|in|on|to|and|for|or)$/i;
/** «поставок» and «поставка», «продавец» and «продавца». */
const FLEETING_VOWEL = /[ое](?=[кц]$)/;

const russian = newStemmer('russian');
const english = newStemmer('english');

export function searchTerms(query: string, isExact: boolean): SearchTerm[] {
  if (isExact) return [asWritten(query.trim().replace(/^[«"“„]([^«»"“”„]+)[»"“”]$/, '$1'))];
  const phrases = Array.from(query.matchAll(QUOTED), ([, phrase = '']) => phrase).filter((phrase) => phrase.trim());
  // Only words of letters are split at hyphens: "sign-off" becomes two words, while "A-12" stays
  // one and is sought as written.
  const others = query
    .replace(QUOTED, ' ')
    .split(/\s+/)
    .map((word) => word.replace(OUTER_MARKS, ''))
    .flatMap((word) => (WORDS_ONLY.test(word) ? word.split('-') : word))
    .filter(Boolean);
  const telling = others.filter((word) => !SMALL_WORDS.test(word));
  // Small words are left out only if something else remains to search for: "to the" still looks
  // for both.
  const words = telling.length > 0 || phrases.length > 0 ? telling : others;
  const terms = [
    ...phrases.map(asWritten),
    ...words.map((word) => (WORDS_ONLY.test(word) ? inAnyForm(word) : asWritten(word))),
  ];
  return terms.length > 0 ? terms : [asWritten(query)];
}

function asWritten(text: string): SearchTerm {
  const words = text.trim();
  // Signs are escaped first, because the later steps put in brackets and backslashes that must
  // keep their meaning.
  const source = words
    .replace(/[\\^$.*+?()[\]{}|/]/g, String.raw`\$&`)
    .replace(/[её]/gi, '[её]')
    .replace(/\s+/g, String.raw`\s+`);
  // A border is asked for only where the text itself begins or ends with a letter or digit: "№ 5"
  // may follow a letter directly, but isn't found in "№ 51".
  const before = /^[\p{L}\p{N}]/u.test(words) ? `(?<!${LETTER})` : '';
  const after = /[\p{L}\p{M}\p{N}]$/u.test(words) ? `(?!${LETTER})` : '';
  return { text: words, pattern: new RegExp(before + source + after, 'giu'), fits: () => true };
}

function inAnyForm(word: string): SearchTerm {
  const stem = stemOf(word);
  const known = new Map<string, boolean>();
  const [first = ''] = plainLetters(word);
  // Takes every word with the same first letter, since a stem can differ from the start of a form;
  // `fits` sorts them out and remembers each answer.
  return {
    text: word,
    pattern: new RegExp(`(?<!${LETTER})${first.replace('е', '[её]')}${LETTER}*`, 'giu'),
    fits(found) {
      const isForm = known.get(found) ?? stemOf(found) === stem;
      known.set(found, isForm);
      return isForm;
    },
  };
}

function stemOf(word: string): string {
  const plain = plainLetters(word);
  // «поставок» keeps its ending as a stem and loses the «о» here, which makes it equal to the stem
  // of «поставка».
  return /[a-z]/.test(plain) ? english.stem(plain) : russian.stem(plain).replace(FLEETING_VOWEL, '');
}
