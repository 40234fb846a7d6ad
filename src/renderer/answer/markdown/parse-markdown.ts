import MarkdownIt, { type Env, type StateBlock, type StateInline, type Token } from 'markdown-it';
import { closeWhatGrows, withoutHalfMarks } from './growing-rules.ts';
import { readBlockHtml, readPhraseHtml } from './known-html.ts';
import { keepPlainMarks } from './plain-marks.ts';

/** What the whole answer defines for each of its phrases. */
export interface Definitions {
  readonly links: NonNullable<Env['references']>;
  readonly notes: ReadonlySet<string>;
  /** While the answer grows, the notes that its signs point to are still to come. */
  readonly growing: boolean;
}

export const NOTHING_DEFINED: Definitions = { links: {}, notes: new Set(), growing: false };

const NOTE_DEFINITION = /^\[\^([^\]\s]+)\]:/gm;
const NOTE = /^\[\^([^\]\s]+)\]/;

/** Leaves the phrases as they are: each is parsed when it is drawn. */
const blocks = new MarkdownIt().disable(['inline', 'linkify', 'text_join']).use(readBlockHtml);
blocks.block.ruler.before('fence', 'formula', displayFormula, {
  alt: ['paragraph', 'reference', 'blockquote', 'list'],
});

const phrases = new MarkdownIt({ linkify: true }).use(closeWhatGrows).use(readPhraseHtml).use(keepPlainMarks);
// Where a link may lead is decided where it is drawn.
phrases.validateLink = () => true;
phrases.inline.ruler.before('escape', 'formula', formulaInText);
phrases.inline.ruler.before('link', 'note', noteSign);

export function parseBlocks(markdown: string): readonly Token[] {
  const tokens = blocks.parse(markdown, {});
  readListItems(tokens);
  return tokens;
}

export function parsePhrase(text: string, { links, notes, growing }: Definitions, grows: boolean): readonly Token[] {
  const env = { references: links, notes, awaitsDefinitions: growing, growing: grows };
  return phrases.parseInline(grows ? withoutHalfMarks(text) : text, env)[0]?.children ?? [];
}

export function readDefinitions(lines: string, growing: boolean): Definitions {
  const env: Env = {};
  blocks.parse(lines, env);
  const notes = Array.from(lines.matchAll(NOTE_DEFINITION), ([, label]) => label ?? '');
  return { links: env.references ?? {}, notes: new Set(notes), growing };
}

/** The sign in a text that leads to a footnote. */
function noteSign(state: StateInline, silent: boolean): boolean {
  if (state.src[state.pos] !== '[') return false;
  const [sign, label] = NOTE.exec(state.src.slice(state.pos, state.posMax)) ?? [];
  const { notes, awaitsDefinitions } = state.env;
  if (!sign || !(awaitsDefinitions === true || (notes instanceof Set && notes.has(label)))) return false;
  if (!silent) state.push('note', 'sup', 0).content = label ?? '';
  state.pos += sign.length;
  return true;
}

const DOLLAR = 36;
const FENCE = /^ {0,3}\$\$\s*$/;

/** A formula on lines of its own, between two lines of double dollars. */
function displayFormula(state: StateBlock, startLine: number, endLine: number, silent: boolean): boolean {
  const isFence = (line: number) => FENCE.test(state.getLines(line, line + 1, state.blkIndent, false));
  const isInside = (line: number) => state.isEmpty(line) || (state.sCount[line] ?? 0) >= state.blkIndent;
  if (!isFence(startLine)) return false;
  if (silent) return true;
  let end = startLine + 1;
  while (end < endLine && isInside(end) && !isFence(end)) end += 1;
  const formula = state.push('formula', 'div', 0);
  formula.content = state.getLines(startLine + 1, end, state.blkIndent, false).trim();
  state.line = end < endLine && isFence(end) ? end + 1 : end;
  return true;
}

/** A formula within a line, between two runs of as many dollars. */
function formulaInText(state: StateInline, silent: boolean): boolean {
  if (state.src.charCodeAt(state.pos) !== DOLLAR) return false;
  const run = /^\$+/.exec(state.src.slice(state.pos, state.posMax))?.[0] ?? '';
  const start = state.pos + run.length;
  const end = run.length < 2 ? -1 : state.src.indexOf(run, start);
  const found = end > start && end < state.posMax;
  if (!silent && found) state.push('formula', 'span', 0).content = state.src.slice(start, end).trim();
  if (!silent && !found) state.pending += run;
  state.pos = found ? end + run.length : start;
  return true;
}

const TASK = /^\[([ xX])\]\s+/;

/** Puts an item's first paragraph right into the item, also in a list with blank lines, and finds its check box. */
function readListItems(tokens: readonly Token[]): void {
  for (const [index, paragraph] of tokens.entries()) {
    if (paragraph.type !== 'paragraph_open') continue;
    const item = tokens[index - 1];
    const phrase = tokens[index + 1];
    paragraph.hidden = item?.type === 'list_item_open';
    const task = paragraph.hidden ? TASK.exec(phrase?.content ?? '') : null;
    if (!item || !phrase || !task) continue;
    item.meta = { checked: task[1] !== ' ' };
    phrase.content = phrase.content.slice(task[0].length);
  }
}
