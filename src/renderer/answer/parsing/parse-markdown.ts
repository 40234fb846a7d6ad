import MarkdownIt, { type Env, type StateInline, type Token } from 'markdown-it';
import { displayFormula, formulaInText } from './formula-rules.ts';
import { closeWhatGrows, withoutHalfMarks } from './growing-rules.ts';
import { readListItems } from './list-items.ts';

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
const blocks = new MarkdownIt().disable(['inline', 'linkify', 'text_join']);
blocks.block.ruler.before('fence', 'formula', displayFormula, {
  alt: ['paragraph', 'reference', 'blockquote', 'list'],
});

const phrases = new MarkdownIt({ linkify: true }).use(closeWhatGrows);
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

function noteSign(state: StateInline, silent: boolean): boolean {
  if (state.src[state.pos] !== '[') return false;
  const [sign, label] = NOTE.exec(state.src.slice(state.pos, state.posMax)) ?? [];
  const { notes, awaitsDefinitions } = state.env;
  if (!sign || !(awaitsDefinitions === true || (notes instanceof Set && notes.has(label)))) return false;
  if (!silent) state.push('note', 'sup', 0).content = label ?? '';
  state.pos += sign.length;
  return true;
}
