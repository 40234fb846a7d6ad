import { lineStart } from './growing-text.ts';

interface TextScan {
  readonly text: string;
  /** From here on nothing is shown yet; null when all is. */
  readonly heldFrom: number | null;
}

/** What a mark becomes, and where the scan goes on; null holds back everything from the mark on. */
type Step = { readonly emit: string; readonly next: number } | null;

interface Place {
  readonly text: string;
  readonly at: number;
  readonly tailIsLive: boolean;
  /** Where the paragraph ends in which a place stands. */
  readonly paragraphEnd: (from: number) => number;
  readonly lastCommentEnd: number;
}

const MARKS = /[`\]\\$]|<!--/g;
const WORD_BEFORE = /[\p{L}\p{N}/\\$]$/u;
const WORD_AFTER = /^[\p{L}\p{N}]/u;

/**
 * Gives the formulas of a text without code blocks the one form that the parser knows: between double dollars, and on
 * lines of their own when they stand alone. Comments go. With a live tail, what may still become either is held back.
 */
export function unifyFormulas(text: string, tailIsLive: boolean): TextScan {
  const whole = { text, tailIsLive, paragraphEnd: paragraphEnds(text), lastCommentEnd: text.lastIndexOf('-->') };
  let scanned = '';
  let at = 0;
  while (at < text.length) {
    MARKS.lastIndex = at;
    const mark = MARKS.exec(text);
    if (!mark) break;
    const step = stepOver(mark[0], { ...whole, at: mark.index });
    scanned += text.slice(at, mark.index);
    if (!step) return { text: scanned, heldFrom: mark.index };
    scanned += step.emit;
    at = step.next;
  }
  return { text: scanned + text.slice(at), heldFrom: null };
}

function stepOver(mark: string, place: Place): Step {
  if (mark === '`') return overCode(place);
  if (mark === ']') return overLinkTarget(place);
  if (mark === '\\') return overBackslash(place);
  if (mark === '<!--') return overComment(place);
  return place.text[place.at + 1] === '$' ? overDollars(place) : overDollar(place);
}

const copied = ({ text, at }: Place, next: number): Step => ({ emit: text.slice(at, next), next });

function overCode(place: Place): Step {
  const { text, at, tailIsLive, paragraphEnd } = place;
  const start = endOfRun(text, at);
  const end = paragraphEnd(start);
  for (let run = text.indexOf('`', start); run >= 0 && run < end; run = text.indexOf('`', run)) {
    const next = endOfRun(text, run);
    if (next - run === start - at) return copied(place, next);
    run = next;
  }
  return copied(place, tailIsLive && end === text.length ? end : start);
}

function overLinkTarget(place: Place): Step {
  const { text, at } = place;
  if (text[at + 1] !== '(') return copied(place, at + 1);
  let depth = 0;
  for (let index = at + 1; index < text.length && text[index] !== '\n'; index += 1) {
    if (text[index] === '\\') index += 1;
    else if (text[index] === '(') depth += 1;
    else if (text[index] === ')') depth -= 1;
    if (depth === 0) return copied(place, index + 1);
  }
  return copied(place, at + 2);
}

function overComment(place: Place): Step {
  const { text, at, tailIsLive, paragraphEnd } = place;
  const start = at + '<!--'.length;
  const limit = standsAlone(place) ? text.length : paragraphEnd(start);
  const close = start > place.lastCommentEnd ? -1 : text.indexOf('-->', start);
  if (close >= 0 && close < limit) return { emit: '', next: close + '-->'.length };
  return tailIsLive && limit === text.length ? null : copied(place, start);
}

function overBackslash(place: Place): Step {
  const { text, at, tailIsLive, paragraphEnd } = place;
  const opener = text[at + 1];
  if (opener === undefined && tailIsLive) return null;
  if (opener !== '(' && opener !== '[') return copied(place, at + 2);
  const start = at + 2;
  const end = paragraphEnd(start);
  const close = delimiterClose(text, opener === '(' ? '\\)' : '\\]', start, end);
  const body = text.slice(start, close < 0 ? end : close);
  if (close < 0 && tailIsLive && end === text.length && !(body.length > HELD_WORDS_CHARS && isWords(body))) return null;
  if (close < 0 || !body.trim() || isWords(body)) return copied(place, start);
  const next = close + 2;
  if (opener === '[' && standsAlone(place)) return { emit: displayFormula(place, body, next), next };
  return { emit: `$$${body.replace(/\s*\n\s*/g, ' ').trim()}$$`, next };
}

function overDollars(place: Place): Step {
  const { text, at, tailIsLive, paragraphEnd } = place;
  const start = endOfRun(text, at);
  const run = text.slice(at, start);
  const end = paragraphEnd(start);
  const close = text.indexOf(run, start);
  if (close < 0 || close >= end) {
    if (tailIsLive && end === text.length) return null;
    return standsAlone(place) ? { emit: '\\$'.repeat(run.length), next: start } : copied(place, start);
  }
  const body = text.slice(start, close);
  const next = close + run.length;
  if (!standsAlone(place) || !body.trim()) return copied(place, next);
  if (body.includes('\n')) return { emit: displayFormula(place, body, next), next };
  if (restOfLine(text, next).trim()) return copied(place, next);
  // More text on the line would still put the formula into it.
  if (tailIsLive && !text.includes('\n', next)) return null;
  return { emit: displayFormula(place, body, next), next };
}

function overDollar(place: Place): Step {
  const { text, at, tailIsLive } = place;
  const start = at + 1;
  if (start === text.length && tailIsLive) return null;
  const ordinary = copied(place, start);
  if (!/^\S/.test(text.slice(start, start + 1)) || WORD_BEFORE.test(text.slice(Math.max(0, at - 2), at)))
    return ordinary;
  const line = restOfLine(text, start);
  const close = line.replace(/\\./g, '  ').indexOf('$');
  if (close < 0) return tailIsLive && start + line.length === text.length && !isProse(line) ? null : ordinary;
  const body = line.slice(0, close);
  if (/\s$/.test(body) || WORD_AFTER.test(line.slice(close + 1)) || !isTexBody(body)) return ordinary;
  return { emit: `$$${body}$$`, next: start + close + 1 };
}

/** Where the first closer stands that no backslash escapes; -1 when there is none before `end`. */
function delimiterClose(text: string, closer: string, from: number, end: number): number {
  for (let at = text.indexOf(closer, from); at >= 0 && at < end; at = text.indexOf(closer, at + 1)) {
    let backslashes = 0;
    while (at - backslashes > from && text[at - backslashes - 1] === '\\') backslashes += 1;
    if (backslashes % 2 === 0) return at;
  }
  return -1;
}

function displayFormula({ text, at }: Place, body: string, next: number): string {
  const prefix = text.slice(lineStart(text, at), at);
  const lines = body
    .replace(/^[ \t>]+/gm, '')
    .trim()
    .split('\n');
  const after = restOfLine(text, next).trim() ? `\n${prefix}` : '';
  return `$$\n${lines.map((line) => prefix + line).join('\n')}\n${prefix}$$${after}`;
}

/** Whether nothing but quote marks stands before a mark on its line. */
const standsAlone = ({ text, at }: Place) => /^[ \t>]*$/.test(text.slice(lineStart(text, at), at));

function restOfLine(text: string, at: number): string {
  const end = text.indexOf('\n', at);
  return text.slice(at, end < 0 ? text.length : end);
}

function endOfRun(text: string, at: number): number {
  let end = at;
  while (text[end] === text[at]) end += 1;
  return end;
}

/** Looks for a paragraph's end once, however many marks stand in it. */
function paragraphEnds(text: string): Place['paragraphEnd'] {
  const blankLine = /\n[ \t>]*\r?\n/g;
  let known = { from: 0, end: -1 };
  return (from) => {
    if (from < known.from || from > known.end) {
      blankLine.lastIndex = from;
      known = { from, end: blankLine.exec(text)?.index ?? text.length };
    }
    return known.end;
  };
}

const CYRILLIC = /\p{Script=Cyrillic}/u;
const LINK = /\]\(|\bhttps?:\/\/|\bmailto:/i;
/** Words between brackets that haven't been closed yet wait so long for a sign of a formula. */
const HELD_WORDS_CHARS = 80;
const SNAKE_CASE = /^[A-Za-z]{2,}(?:_[A-Za-z\d]+)+$/;
const TWO_WORDS = /(?<![\\A-Za-z])[A-Za-z]{3,}[\s,.;:!?]+[A-Za-z]{2,}/;

/** Whether what stands between two single dollars is a formula, and not two prices or a name. */
function isTexBody(body: string): boolean {
  if (CYRILLIC.test(body.replace(/\{[^{}]*\}/g, ''))) return false;
  if (SNAKE_CASE.test(body)) return false;
  if (/^\d/.test(body)) return /[\\^=]/.test(body) || (/[A-Za-z]/.test(body) && isShortExpression(body));
  return /[\\^_={}]/.test(body) || /^\p{L}$/u.test(body) || isShortExpression(body);
}

/** Whether brackets that a backslash stands before hold words or a link, and no formula. */
function isWords(body: string): boolean {
  return LINK.test(body) || (isProse(body) && !/\\[A-Za-z]|[\^_]/.test(body));
}

/** Whether what follows a dollar that isn't closed yet reads like text, whatever may still come. */
function isProse(rest: string): boolean {
  const outsideBraces = rest.replace(/\{[^{}]*(?:\}|$)/g, '');
  return CYRILLIC.test(outsideBraces) || TWO_WORDS.test(outsideBraces);
}

function isShortExpression(body: string): boolean {
  return /[-+*/<>]/.test(body) && !/[A-Za-z]{2}/.test(body) && /^[A-Za-z\d\-+*/<>().,\s]*$/.test(body);
}
