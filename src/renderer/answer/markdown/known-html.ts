import type { MarkdownIt, StateBlock, StateInline, Token } from 'markdown-it';
import { closesFence, type FenceMarker, opensFence } from './fences.ts';

const LINE_BREAK = /^<br(?:\s[^<>]*|\/)?>/i;
const OPENING = /^<(sup|sub|u)(?:\s[^<>]*)?>/i;
const DETAILS_TAGS = /(`+).*?\1|<(\/?)details(?:\s[^<>]*)?>/gi;
const DETAILS_HEAD = /^\s*<details(?:\s[^<>]*)?>(?:\s*<summary(?:\s[^<>]*)?>([\s\S]*?)(?:<\/summary\s*>|$))?/i;
const DETAILS_END = /<\/details\s*>/gi;
const UNNAMED = 'Подробнее';
/** Elements that stand in each other any deeper are text: nobody writes that to be read. */
const MOST_NESTED = 12;

/**
 * The few HTML elements that models write for what Markdown has no marks for. Of each only its name counts: whatever
 * else its tag holds comes from texts that the model has read.
 */
export function readPhraseHtml(phrases: MarkdownIt): void {
  phrases.inline.ruler.before('autolink', 'known_html', phraseHtml);
}

export function readBlockHtml(blocks: MarkdownIt): void {
  blocks.block.ruler.before('fence', 'details', detailsBlock, {
    alt: ['paragraph', 'reference', 'blockquote', 'list'],
  });
}

function phraseHtml(state: StateInline, silent: boolean): boolean {
  if (state.src[state.pos] !== '<') return false;
  const rest = state.src.slice(state.pos, Math.min(state.posMax, state.pos + 200));
  const lineBreak = LINE_BREAK.exec(rest)?.[0];
  if (lineBreak) {
    if (!silent) state.push('hardbreak', 'br', 0);
    state.pos += lineBreak.length;
    return true;
  }
  const [opening = '', name = ''] = OPENING.exec(rest) ?? [];
  const start = state.pos + opening.length;
  const closing = `</${name.toLowerCase()}>`;
  const end = opening && depthOf(state) < MOST_NESTED ? findClosing(state, start, closing) : -1;
  if (end < 0) return false;
  if (!silent) {
    const growing = state.env.growing === true && end === state.src.length;
    const content: Token[] = [];
    const env = { ...state.env, growing, htmlDepth: depthOf(state) + 1 };
    state.md.inline.parse(state.src.slice(start, end), state.md, env, content);
    state.push('html_open', name.toLowerCase(), 1);
    state.tokens.push(...content);
    state.push('html_close', name.toLowerCase(), -1);
  }
  state.pos = Math.min(state.posMax, end + closing.length);
  return true;
}

const depthOf = ({ env }: StateInline | StateBlock) => (typeof env.htmlDepth === 'number' ? env.htmlDepth : 0);

/** Closing tags that a phrase lacks from some place on: a text may have thousands of tags that are never closed. */
const missing = new WeakMap<StateInline, Set<string>>();

/** Where the element ends that begins at `start`, as far as it has come; -1 when it never ends. */
function findClosing(state: StateInline, start: number, closing: string): number {
  const { pos, posMax, src } = state;
  if (missing.get(state)?.has(closing)) return -1;
  const isLive = state.env.growing === true && posMax === src.length;
  let end = -1;
  state.pos = start;
  while (end < 0 && state.pos < posMax) {
    if (src[state.pos] === '<' && src.slice(state.pos, state.pos + closing.length).toLowerCase() === closing)
      end = state.pos;
    else state.md.inline.skipToken(state);
  }
  state.pos = pos;
  if (end >= 0 || isLive) return end < 0 ? posMax : end;
  missing.set(state, (missing.get(state) ?? new Set()).add(closing));
  return -1;
}

/** How many `<details>` are open after a line. */
export function detailsAfter(line: string, open: number): number {
  for (const [tag, code, slash] of line.matchAll(DETAILS_TAGS)) if (tag && !code) open += slash ? -1 : 1;
  return Math.max(0, open);
}

function detailsBlock(state: StateBlock, startLine: number, endLine: number, silent: boolean): boolean {
  const lineAt = (line: number) => state.getLines(line, line + 1, state.blkIndent, false);
  const depth = depthOf(state);
  if (depth >= MOST_NESTED || (state.sCount[startLine] ?? 0) - state.blkIndent > 3) return false;
  if (!DETAILS_HEAD.test(lineAt(startLine))) return false;
  if (silent) return true;
  let next = startLine;
  let fence: FenceMarker | null = null;
  let open = 0;
  do {
    const line = lineAt(next);
    if (fence) fence = closesFence(line, fence) ? null : fence;
    else {
      fence = opensFence(line);
      open = detailsAfter(line, open);
    }
    next += 1;
  } while (open > 0 && next < endLine && (state.isEmpty(next) || (state.sCount[next] ?? 0) >= state.blkIndent));

  const source = state.getLines(startLine, next, state.blkIndent, false);
  const [head, summary = ''] = DETAILS_HEAD.exec(source) ?? [''];
  const end = open > 0 ? undefined : [...source.matchAll(DETAILS_END)].at(-1);
  state.push('details_open', 'details', 1);
  state.push('summary_open', 'summary', 1);
  const title = state.push('inline', '', 0);
  title.content = summary.trim() || UNNAMED;
  title.children = [];
  state.push('summary_close', 'summary', -1);
  state.md.block.parse(
    source.slice(head.length, end?.index),
    state.md,
    { ...state.env, htmlDepth: depth + 1 },
    state.tokens,
  );
  state.push('details_close', 'details', -1);
  if (end) state.md.block.parse(source.slice(end.index + end[0].length), state.md, state.env, state.tokens);
  state.line = next;
  return true;
}
