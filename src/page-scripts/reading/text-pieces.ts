import { cutText } from '../../shared/cut-text.ts';
import { cleanText } from '../seeing/clean-text.ts';
import { LINE_BREAK } from './page-scan.ts';

/** A text longer than this is read in several pieces. */
const PIECE_CHARS = 1000;

/** A text as it is read: in one piece if it is short, else by its paragraphs, lines and sentences. */
export function piecesOf(text: string): string[] {
  const whole = cleanText(text);
  if (whole.length <= PIECE_CHARS) return whole ? [whole] : [];
  return packLines(text.split(LINE_BREAK).map(cleanText));
}

/** As many lines as have room in each piece; an empty one ends it. */
export function packLines(lines: readonly string[]): string[] {
  const pieces = [''];
  for (const line of lines) {
    if (!line) pieces.push('');
    for (const [index, part] of sentencesOf(line).entries()) {
      const last = pieces.at(-1);
      if (last && last.length + part.length < PIECE_CHARS)
        pieces.push(`${pieces.pop()}${index > 0 ? ' ' : '\n'}${part}`);
      else pieces.push(part);
    }
  }
  return pieces.filter(Boolean);
}

/** Cut at the last end of a sentence that has room, else between words. */
function sentencesOf(line: string): string[] {
  const parts: string[] = [];
  let rest = line;
  while (rest.length > PIECE_CHARS) {
    const head = cutText(rest, PIECE_CHARS);
    const sentences = /^.*[.!?…]["»)]*(?=\s)/.exec(head)?.[0] ?? '';
    const words = head.slice(0, Math.max(0, head.lastIndexOf(' ')));
    const part = [sentences, words].find(({ length }) => length > PIECE_CHARS / 2) ?? head;
    parts.push(part);
    rest = rest.slice(part.length).trimStart();
  }
  return rest ? [...parts, rest] : parts;
}
