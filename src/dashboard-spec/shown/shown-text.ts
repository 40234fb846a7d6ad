import { type SliceRef, textParts } from '../slices/slice-references.ts';

/** A number stands in a text by its id, so that views can tell where it comes from; any other cell stands there itself. */
export type FoundValue =
  /** `after` is the text behind the number, without the unit that the number brings. */
  { readonly id: string; readonly after: string } | { readonly text: string };

/** Invisible. Between two signs it keeps them from being read as one. */
const JOINER = '\u2060';

/** What comes from the data is no markup: a pair of stars would vanish, and a new line could begin a list. */
const asWritten = (data: string) => data.replaceAll('*', '∗').replaceAll(/[\r\n]+/g, ' ');

const withoutPlaceholders = (text: string) => text.replaceAll(/\{\{(?=[^{}]*\}\})/g, `{${JOINER}{`);

/** Puts the values into a text of the dashboard. What is `said` of it can hold data, too. */
export function shownText(text: string, valueFor: (ref: SliceRef, after: string) => FoundValue, said?: string): string {
  const { parts } = textParts(text);
  let shown = '';
  /** All since the last number: what looks like a value in it is none. */
  let words = '';
  let atLineStart = true;
  let fitted: string | undefined;
  for (const [index, part] of parts.entries()) {
    if ('text' in part) {
      const lineBreak = part.text.lastIndexOf('\n');
      atLineStart = (atLineStart || lineBreak >= 0) && part.text.slice(lineBreak + 1).trim() === '';
      words += fitted ?? part.text;
      fitted = undefined;
      continue;
    }
    const next = parts[index + 1];
    const found = valueFor(part.ref, next && 'text' in next ? next.text : '');
    if ('id' in found) {
      shown += `${withoutPlaceholders(words)}{{${found.id}}}`;
      words = '';
      fitted = found.after;
    } else {
      // «3. Обувь» would become the first point of a list.
      const looksLikePoint = atLineStart && /^\s*[-•\d]/.test(found.text);
      words += (looksLikePoint ? JOINER : '') + asWritten(found.text);
      fitted = undefined;
    }
    atLineStart = false;
  }
  if (said !== undefined) words += `: ${asWritten(said)}`;
  return shown + withoutPlaceholders(words);
}
