import { scaleOfUnit, scaleWord, type WrittenScale } from '../scale-words.ts';
import type { Semantic } from '../spec-fields.ts';
import { AMOUNT_SEMANTIC_TYPES } from '../vocabulary.ts';

interface FittedText {
  readonly semantic: Semantic;
  readonly after: string;
}

/** Where a text repeats the scale or the unit that its number is shown with, one of the two goes. */
export function fitToText(value: number, semantic: Semantic, after: string): FittedText {
  // A number may end in bold before its unit: «**{{total}}** ₽».
  const stars = /^\**/.exec(after)?.[0] ?? '';
  const text = after.slice(stars.length);
  const scale = scaleAfter(semantic, text);
  const fitted =
    scale && isBelow(value, scale)
      ? // The text goes on to say what is counted in thousands or millions.
        { semantic: withoutUnit(semantic), after: text }
      : fitUnit(semantic, scale ? text.slice(scale.word.length).replace(/^(?=\p{L})/u, ' ') : text);
  return { ...fitted, after: stars + fitted.after };
}

/** The scale word behind a number that is smaller: in a column of millions it is right, else the text says too much. */
export function doubtfulScale(value: number, semantic: Semantic, after: string): string | null {
  const scale = scaleAfter(semantic, after.replace(/^\**/, ''));
  return scale && isBelow(value, scale) ? scale.word.trim() : null;
}

const scaleAfter = (semantic: Semantic, text: string) =>
  AMOUNT_SEMANTIC_TYPES.has(semantic.t) && !scaleOfUnit(semantic) ? scaleWord(text) : null;

/** From here on numbers are written with a scale word of their own. */
const SCALED_FROM = 1e6;

const isBelow = (value: number, { step }: WrittenScale) => Math.abs(value) < Math.min(step, SCALED_FROM);

function withoutUnit(semantic: Semantic): Semantic {
  if (semantic.t === 'money') return { t: 'money' };
  if (semantic.t !== 'count' && semantic.t !== 'number') return semantic;
  const { unit: _, ...unitless } = semantic;
  return unitless;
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
  (
    'или для при без над под про как это так уже ещё еще все всё чем что ' +
    'против вместо после сверх через среди больше меньше более менее выше ниже'
  ).split(' '),
);

function fitCountedUnit(semantic: Extract<Semantic, { unit?: unknown }>, after: string): FittedText {
  const { unit } = semantic;
  if (!unit) return { semantic, after };
  const isAbbreviated = unit.endsWith('.');
  // The unit's own full stop ends the sentence as well.
  const withoutStop = (text: string) => (isAbbreviated ? text.replace(/^\.(?!\.)/, '') : text);
  const rest = withoutWord(after, unit) ?? (isAbbreviated ? withoutWord(after, unit.slice(0, -1)) : null);
  if (rest !== null) return { semantic, after: withoutStop(rest) };
  const scale = scaleOfUnit(semantic);
  if (scale) {
    const written = scaleWord(after);
    if (written?.step === scale.step) return { semantic: withoutUnit(semantic), after };
    const counted = unit.slice(scale.word.length).replace(/^\./, '').trim();
    return { semantic, after: withoutStop(withoutCounted(after.slice(written?.word.length ?? 0), counted)) };
  }
  const [, word] = /^\s+(\p{L}{3,})/u.exec(after) ?? [];
  if (word && !NOT_COUNTED.has(word.toLowerCase())) return { semantic: withoutUnit(semantic), after };
  return { semantic, after: withoutStop(after) };
}

const CURRENCIES = ['RUB', ...CURRENCY_WORDS.keys()];

/** Takes away what a text repeats of a unit behind its scale word: «руб.» or «рублей», «чел.» or «человек». */
function withoutCounted(text: string, counted: string): string {
  const currency = CURRENCIES.find((code) => /^\.?$/.test(withoutCurrency(counted, code)));
  if (counted === '') return text;
  if (currency) return withoutCurrency(text, currency);
  const [, stem] = /^(\p{L}{2,})\.$/u.exec(counted) ?? [];
  return stem ? text.replace(new RegExp(String.raw`^\s*${stem}\p{L}*`, 'u'), '') : (withoutWord(text, counted) ?? text);
}

function withoutWord(text: string, word: string): string | null {
  const trimmed = text.trimStart();
  const rest = trimmed.slice(word.length);
  return trimmed.startsWith(word) && !/^\p{L}/u.test(rest) ? rest : null;
}
