/*
 * Splits code into chunks of forty lines and colours them with a CodeMirror stream grammar. A
 * reader keeps the finished chunks, the place it has read to and the grammar's state there, so
 * longer code is picked up where the last full chunk ended. The lines after that are read afresh
 * on each call.
 */
import { type StreamParser, StringStream } from '@codemirror/streamparser';
import { continues, detached } from '../markdown/growing-text.ts';

const LINES_PER_CHUNK = 40;
const TAB = 4;
const MAX_EMPTY_TOKENS = 10;

const TINTS = {
  'text-muted-foreground': 'comment quote',
  'text-code-string': 'string regexp character url inserted',
  'text-code-number': 'number atom bool boolean null unit color',
  'text-code-keyword': 'keyword controlKeyword modifier self tag tagName deleted',
  'text-code-name': 'def definition function builtin type typeName attribute attributeName header meta',
};
const tintOf = new Map(Object.entries(TINTS).flatMap(([tint, names]) => names.split(' ').map((name) => [name, tint])));

interface CodePiece {
  readonly text: string;
  readonly tint: string | undefined;
}

/** Some lines of code; a chunk that is full stays the same record while the code grows. */
export type CodeChunk = readonly CodePiece[];

type Grammar = StreamParser<unknown>;

/** Reads code that may grow, without reading its finished lines again. Without a grammar it has one colour. */
export function createCodeReader(grammar: Grammar | null): (code: string) => readonly CodeChunk[] {
  let seen = '';
  let readTo = 0;
  let chunks: CodeChunk[] = [];
  let state = grammar?.startState?.(TAB);

  return (code) => {
    // Text that does not continue the earlier one makes all that was kept useless.
    if (!continues(code, seen)) {
      readTo = 0;
      chunks = [];
      state = grammar?.startState?.(TAB);
    }
    seen = code;
    for (let end = endOfChunk(code, readTo); end > 0; end = endOfChunk(code, readTo)) {
      // The state itself is passed, not a copy: reading moves it on to where the next chunk
      // begins.
      chunks = [...chunks, readLines(detached(code.slice(readTo, end)), grammar, state)];
      readTo = end;
    }
    // These lines will be read again, so they get a copy; otherwise the grammar would meet them in
    // a state they had already changed.
    return [...chunks, readLines(code.slice(readTo), grammar, copyOf(state, grammar))];
  };
}

/** Where so many whole lines end; -1 while there are fewer. */
function endOfChunk(code: string, from: number): number {
  let end = from;
  for (let lines = 0; lines < LINES_PER_CHUNK; lines += 1) {
    end = code.indexOf('\n', end) + 1;
    if (end === 0) return -1;
  }
  return end;
}

function readLines(code: string, grammar: Grammar | null, state: unknown): CodeChunk {
  if (!grammar) return [{ text: code, tint: undefined }];
  const pieces: CodePiece[] = [];
  const add = (text: string, tint: string | undefined) => {
    const last = pieces.at(-1);
    // Blank text has no visible colour, so it joins the piece before it, whatever its tint.
    if (last && (last.tint === tint || !text.trim())) pieces[pieces.length - 1] = { ...last, text: last.text + text };
    else pieces.push({ text, tint });
  };
  for (const line of code.split(/(?<=\n)/)) {
    const text = line.replace(/\r?\n$/, '');
    if (!text) grammar.blankLine?.(state, TAB);
    const stream = new StringStream(text, TAB, TAB);
    while (!stream.eol()) add(...readToken(stream, grammar, state));
    add(line.slice(text.length), undefined);
  }
  return pieces;
}

function readToken(stream: StringStream, grammar: Grammar, state: unknown): [text: string, tint: string | undefined] {
  stream.start = stream.pos;
  // A grammar may change its state without moving on. After ten such tries the rest of the line
  // goes uncoloured, so the loop in readLines always ends.
  for (let tries = 0; tries < MAX_EMPTY_TOKENS; tries += 1) {
    const style = grammar.token(stream, state);
    if (stream.pos > stream.start) return [stream.current(), tintFor(style)];
  }
  stream.skipToEnd();
  return [stream.current(), undefined];
}

/** A style is one or more names, each of which may be narrowed down after a dot. */
function tintFor(style: string | null): string | undefined {
  // The last known name wins: "string.special" keeps the tint of "string", since "special" has
  // none.
  return style?.split(/[ .]/).reduce<string | undefined>((tint, name) => tintOf.get(name) ?? tint, undefined);
}

function copyOf(state: unknown, grammar: Grammar | null): unknown {
  if (!grammar || typeof state !== 'object' || state === null) return state;
  if (grammar.copyState) return grammar.copyState(state);
  // Arrays are copied one level deep; objects inside the state stay shared.
  return Object.fromEntries(
    Object.entries(state).map(([key, value]) => [key, Array.isArray(value) ? value.slice() : value]),
  );
}
