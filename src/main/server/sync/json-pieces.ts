import { isJsonObject } from '../../../contract/json-object.ts';
import { breathe } from './breathe.ts';

/** Much longer texts cost the platform ten times as much a character: it has to find a place for each. */
const PIECE_CHARS = 1 << 15;
const ENTRIES_AT_ONCE = 50;

/** The JSON text of plain data, piece by piece, with the process free in between: pictures and tables make it long. */
export async function* jsonPieces(value: unknown): AsyncGenerator<string> {
  let text = '';
  for (const more of written(value)) {
    text += more;
    if (text.length < PIECE_CHARS) continue;
    yield text;
    text = '';
    await breathe();
  }
  if (text !== '') yield text;
}

function* written(value: unknown): Generator<string> {
  if (isBrief(value)) {
    yield JSON.stringify(value);
  } else if (typeof value === 'string') {
    yield '"';
    for (let at = 0; at < value.length; at += PIECE_CHARS) {
      yield JSON.stringify(value.slice(at, at + PIECE_CHARS)).slice(1, -1);
    }
    yield '"';
  } else if (Array.isArray(value)) {
    for (let at = 0; at < value.length; at += ENTRIES_AT_ONCE) {
      yield at === 0 ? '[' : ',';
      yield* entriesWritten(value.slice(at, at + ENTRIES_AT_ONCE));
    }
    yield ']';
  } else if (isJsonObject(value)) {
    let before = '{';
    for (const [key, member] of Object.entries(value)) {
      if (member === undefined) continue;
      yield `${before}${JSON.stringify(key)}:`;
      yield* written(member);
      before = ',';
    }
    yield '}';
  }
}

function* entriesWritten(entries: readonly unknown[]): Generator<string> {
  if (isBrief(entries)) {
    yield JSON.stringify(entries).slice(1, -1);
    return;
  }
  for (const [place, entry] of entries.entries()) {
    if (place > 0) yield ',';
    yield* written(entry ?? null);
  }
}

/** Whether it is written in a moment: nothing in it is long. */
function isBrief(value: unknown): boolean {
  if (typeof value === 'string') return value.length <= PIECE_CHARS;
  if (Array.isArray(value)) return value.length <= ENTRIES_AT_ONCE && value.every(isBrief);
  return !isJsonObject(value) || Object.values(value).every(isBrief);
}
