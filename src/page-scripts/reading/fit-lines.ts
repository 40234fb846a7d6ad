import { cutText } from '../../shared/cut-text.ts';
import { pageWords } from '../../shared/page-words.ts';
import { cleanText } from '../seeing/clean-text.ts';
import { isOff, OFF_NOTE, roleNote, tokenOf } from './element-token.ts';
import type { ScannedElement } from './page-scan.ts';

interface LookPart {
  readonly kind: 'text' | 'token' | 'cell';
  readonly text: string;
}

/** A line by itself, or what is read together: texts, elements and the borders of cells. */
export type LookEntry = { readonly kind: 'line'; readonly text: string } | LookBlock;

export interface LookBlock {
  readonly kind: 'block';
  readonly parts: LookPart[];
}

export interface FittedLines {
  readonly lines: readonly string[];
  readonly dropped: number;
  /** 0: nothing was shortened. */
  readonly level: number;
}

interface MarkedToken {
  readonly entry: ScannedElement;
  readonly name: string;
  readonly estimate: string;
}

/** Stand for elements while lines are laid out: only those that stay get numbers. */
export class TokenMarks {
  readonly #tokens: MarkedToken[] = [];

  mark(entry: ScannedElement, name: string): string {
    const estimate = entry.field
      ? `[${entry.field.tag}]`
      : `[l00 ${name}${roleNote(entry.kind)}${isOff(entry.element) ? OFF_NOTE : ''}]`;
    this.#tokens.push({ entry, name, estimate });
    return `\0${this.#tokens.length - 1}\0`;
  }

  /** A text of the page can't pass for a mark. */
  plain(text: string): string {
    return text.replaceAll('\0', '');
  }

  lengthOf(line: string): number {
    return this.#replace(line, ({ estimate }) => estimate).length;
  }

  write(line: string): string {
    return this.#replace(line, ({ entry, name }) => tokenOf(entry, name));
  }

  #replace(line: string, write: (token: MarkedToken) => string): string {
    return line.replace(/\0(\d+)\0/g, (_, index) => write(this.#tokens[Number(index)]!));
  }
}

const LAST_LEVEL = 3;

/** Shortens the entries step by step until they fit; what still doesn't is dropped from the end. */
export function fitLines(entries: readonly LookEntry[], marks: TokenMarks, max: number): FittedLines {
  const lengthOf = (lines: readonly string[]) => lines.reduce((length, line) => length + marks.lengthOf(line) + 1, -1);
  let level = 0;
  let lines = layOut(entries, marks, () => level);
  while (level < LAST_LEVEL && lengthOf(lines) > max) {
    level += 1;
    lines = layOut(entries, marks, () => level);
  }
  if (level === LAST_LEVEL && lengthOf(lines) <= max) {
    // Only elements are left by now: the room goes to the first texts of the screen.
    let texts = 0;
    for (let end = entries.length; texts + 1 < end; ) {
      const middle = (texts + end) >> 1;
      const more = layOut(entries, marks, (index) => (index < middle ? LAST_LEVEL - 1 : LAST_LEVEL));
      if (lengthOf(more) > max) end = middle;
      else [texts, lines] = [middle, more];
    }
  }
  let length = lengthOf(lines);
  let kept = lines.length;
  while (kept > 1 && length > max) length -= marks.lengthOf(lines[--kept]!) + 1;
  return { lines: lines.slice(0, kept).map((line) => marks.write(line)), dropped: lines.length - kept, level };
}

const TOKEN_LINE_CHARS = 110;

function layOut(entries: readonly LookEntry[], marks: TokenMarks, levelOf: (index: number) => number): string[] {
  const lines: string[] = [];
  let tokenLine = '';
  const closeTokenLine = () => {
    if (tokenLine) lines.push(tokenLine);
    tokenLine = '';
  };
  for (const [index, entry] of entries.entries()) {
    const level = levelOf(index);
    // As long as there is room, what stands in the cells of a row keeps its column.
    const isLine = (kind: LookPart['kind']) => kind === 'text' || (kind === 'cell' && level < 2);
    if (entry.kind === 'block' && !entry.parts.some(({ kind }) => isLine(kind))) {
      for (const token of tokensOf(entry.parts, level >= 2 ? 8 : Infinity)) {
        if (tokenLine && marks.lengthOf(tokenLine + token) > TOKEN_LINE_CHARS) closeTokenLine();
        tokenLine += tokenLine ? ` ${token}` : token;
      }
      continue;
    }
    closeTokenLine();
    const line = entry.kind === 'line' ? entry.text : pageWords(blockLine(entry.parts, level));
    if (line) lines.push(line);
  }
  closeTokenLine();
  return lines;
}

/** The first ones, and how many more there are. */
function tokensOf(parts: readonly LookPart[], most: number): string[] {
  const tokens = parts.filter(({ kind }) => kind === 'token').map(({ text }) => text);
  return tokens.length > most ? [...tokens.slice(0, most), `+${tokens.length - most}`] : tokens;
}

const TEXT_CHARS = 160;
const SENTENCE_CHARS = 20;

function blockLine(parts: readonly LookPart[], level: number): string {
  if (level === LAST_LEVEL) return tokensOf(parts, 6).join(' ');
  let line = '';
  let length = 0;
  for (const [index, { kind, text }] of parts.entries()) {
    const end = kind === 'text' && level > 0 ? endOf(text, length) : null;
    if (end === null) {
      line += kind === 'token' ? ` ${text} ` : text;
      if (kind === 'text') length += text.length;
      continue;
    }
    line += cutText(text, end);
    const rest = parts.slice(index + 1);
    if (rest.length === 0 && !/\S/.test(text.slice(end))) break;
    return cleanText([line, '…', ...tokensOf(rest, level === 2 ? 4 : Infinity)].join(' '));
  }
  return cleanText(line);
}

/** Where the text of a block ends in this piece, which follows `written` characters; null: it goes on. */
function endOf(text: string, written: number): number | null {
  const sentence = /[.!?…](?=\s|$)/.exec(text);
  const end = sentence ? sentence.index + 1 : 0;
  if (end > 0 && written + end >= SENTENCE_CHARS && written + end <= TEXT_CHARS) return end;
  return written + text.length > TEXT_CHARS ? TEXT_CHARS - written : null;
}
