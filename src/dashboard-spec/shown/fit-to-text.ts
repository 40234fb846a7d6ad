import type { Semantic } from '../spec-fields.ts';

interface FittedText {
  readonly semantic: Semantic;
  readonly after: string;
}

/** Where a text repeats the unit that its number is shown with, one of the two goes. */
export function fitToText(semantic: Semantic, after: string): FittedText {
  // A number may end in bold before its unit: «**{{total}}** ₽».
  const stars = /^\**/.exec(after)?.[0] ?? '';
  const fitted = fitUnit(semantic, after.slice(stars.length));
  return { ...fitted, after: stars + fitted.after };
}

function fitUnit(semantic: Semantic, after: string): FittedText {
  switch (semantic.t) {
    case 'percent':
      return { semantic, after: after.replace(/^\s*%/, '') };
    case 'pp':
      return { semantic, after: after.replace(/^\s*п\.\s?п\.?(?!\p{L})/u, '') };
    case 'money':
      return { semantic, after: semantic.currency ? withoutCurrency(after, semantic.currency) : after };
    case 'count':
    case 'number':
      return fitCountedUnit(semantic, after);
    case 'date':
    case 'category':
    case 'region':
    case 'text':
      return { semantic, after };
  }
}

const ENDINGS = '(?:ов|а|ы|ах)?';
/** A full stop before a small letter ends no sentence, so it belongs to the unit. */
const ABBREVIATION_END = String.raw`\.(?=\s*\p{Ll})`;

const ROUBLES = new RegExp(String.raw`^\s*(?:руб${ABBREVIATION_END}|(?:₽|руб(?:ль|ля|лей)?)(?!\p{L}))`, 'u');
const CURRENCY_WORDS: ReadonlyMap<string, string> = new Map([
  ['GBP', String.raw`£|фунт${ENDINGS}(?:\s+стерлинг(?:ов|а))?`],
  ['USD', String.raw`\$|доллар${ENDINGS}(?:\s+США)?|долл\.\s+США|долл${ABBREVIATION_END}|долл`],
  ['EUR', '€|евро'],
]);

function withoutCurrency(text: string, currency: string): string {
  if (currency === 'RUB') return text.replace(ROUBLES, '');
  const words = [currency, CURRENCY_WORDS.get(currency) ?? []].flat().join('|');
  return text.replace(new RegExp(String.raw`^\s*(?:${words})(?![\p{L}\d-])`, 'u'), '');
}

/** Words of three letters and more that may follow a number without saying what is counted. */
const NOT_COUNTED: ReadonlySet<string> = new Set(
  'или для при без над под про как это так уже ещё еще все всё чем что'.split(' '),
);

function fitCountedUnit(semantic: Extract<Semantic, { unit?: unknown }>, after: string): FittedText {
  const { unit, ...unitless } = semantic;
  if (!unit) return { semantic, after };
  const isAbbreviated = unit.endsWith('.');
  // The unit's own full stop ends the sentence as well.
  const withoutStop = (text: string) => (isAbbreviated ? text.replace(/^\.(?!\.)/, '') : text);
  const rest = withoutWord(after, unit) ?? (isAbbreviated ? withoutWord(after, unit.slice(0, -1)) : null);
  if (rest !== null) return { semantic, after: withoutStop(rest) };
  const [, word] = /^\s+(\p{L}{3,})/u.exec(after) ?? [];
  if (word && !NOT_COUNTED.has(word.toLowerCase())) return { semantic: unitless, after };
  return { semantic, after: withoutStop(after) };
}

function withoutWord(text: string, word: string): string | null {
  const trimmed = text.trimStart();
  const rest = trimmed.slice(word.length);
  return trimmed.startsWith(word) && !/^\p{L}/u.test(rest) ? rest : null;
}
