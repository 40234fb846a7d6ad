import type { PartContent } from './conversation.ts';

const LONGEST = 50;
const GREETING = /^(?:привет|здравствуйте|здравствуй|добрый день|доброе утро|добрый вечер)[\s!,.)]+(?=\S)/iu;
const MARKUP = /^[#>*\-\s]+/;

/** A few words that a person finds a conversation by; null when the question has none. */
export function titleOfQuestion(parts: readonly PartContent[]): string | null {
  // What the application writes for the model, such as the skills to use, stands before the person's own words.
  const words = parts.findLast((part) => part.type === 'text' && !part.synthetic && part.text.trim() !== '');
  const file = parts.find((part) => part.type === 'file' && part.filename);
  const text = words?.type === 'text' ? words.text : file?.type === 'file' ? file.filename! : '';
  const line = text.trim().split('\n', 1)[0]!.replace(MARKUP, '').replace(GREETING, '').replace(/\s+/g, ' ');
  const short = line.length <= LONGEST ? line : `${line.slice(0, LONGEST).replace(/\s+\S*$/, '')}…`;
  const title = short.replace(/[\s.,:;]+(?=…?$)/, '');
  return title === '' ? null : title[0]!.toUpperCase() + title.slice(1);
}
