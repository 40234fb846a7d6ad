import { cutText } from '../../../shared/cut-text.ts';
import { shortened } from './wording/phrases.ts';

const READ_CHARS = 280;
const LABEL_CHARS = 140;

const MARKUP_LINE = /^\s*(?:```|~~~|\||[-*_]{3,}\s*$)/;
const BLOCK_MARKS = /^(?:\s*(?:#{1,6}|>|[-*+]|\d{1,3}[.)])\s+)+/;
const LINK = /!?\[([^\]]*)\]\([^)]*\)/g;
const STRONG_OR_CODE = /(\*\*|__|~~|`)(.+?)\1/g;
/** Marks within a word are part of it: snake_case, 2*3*4. */
const EMPHASIS = /(?<![\p{L}\p{N}_*])([*_])(?!\s)(.+?)(?<!\s)\1(?![\p{L}\p{N}_*])/gu;

/** The first line of a Markdown text that says something, without its marks. */
export function remarkLabel(markdown: string): string {
  for (const line of markdown.split('\n')) {
    const plain = plainLine(cutText(line, READ_CHARS));
    if (plain !== '') return shortened(plain, LABEL_CHARS);
  }
  return '';
}

function plainLine(line: string): string {
  if (MARKUP_LINE.test(line)) return '';
  return line.replace(BLOCK_MARKS, '').replace(LINK, '$1').replace(STRONG_OR_CODE, '$2').replace(EMPHASIS, '$2').trim();
}
