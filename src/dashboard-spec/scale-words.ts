import type { Semantic } from './spec-fields.ts';

/** A full stop before a small letter or a sign ends no sentence, so it belongs to the word. */
const STOP = String.raw`(?:\.(?=\s*(?:\p{Ll}|\p{Sc}|[A-Z]{3}(?!\p{L}))))?`;
const SCALES = [
  [1e3, 'тыс|тысяч[аиу]?'],
  [1e6, 'млн|миллион(?:а|ов)?'],
  [1e9, 'млрд|миллиард(?:а|ов)?'],
  [1e12, 'трлн|триллион(?:а|ов)?'],
] as const;
const SCALE_WORDS = SCALES.map(([step, words]) => ({
  step,
  pattern: new RegExp(String.raw`^\s*(?:${words})(?!\p{L})${STOP}`, 'u'),
}));

export interface WrittenScale {
  readonly step: number;
  /** With the blanks before it. */
  readonly word: string;
}

/** The scale word that a text begins with. */
export function scaleWord(text: string): WrittenScale | null {
  for (const { step, pattern } of SCALE_WORDS) {
    const word = pattern.exec(text)?.[0];
    if (word) return { step, word };
  }
  return null;
}

/** A column in «тыс. руб.» or «₽ млн» says itself what its numbers are: they get no scale word of their own. */
export function scaleOfUnit(semantic: Semantic): WrittenScale | null {
  const unit = ('unit' in semantic && semantic.unit?.toLowerCase()) || '';
  const first = scaleWord(unit);
  if (first) return first;
  const last = scaleWord(/\s\S+$/.exec(unit)?.[0] ?? '');
  // Nothing of the unit comes before what is counted.
  return last && { step: last.step, word: '' };
}
