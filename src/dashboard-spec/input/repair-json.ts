import { isJsonObject } from '../../contract/json-object.ts';
import { messageOf } from '../../shared/message-of.ts';
import { type Refusal, type Result, refusal, success } from '../../shared/result.ts';

/** What a text held that a model wrote as JSON. */
export type JsonReading =
  | {
      readonly ok: true;
      readonly value: unknown;
      /** Tells the model what was mended. */
      readonly repaired: readonly string[];
      /** The text ended too early: what stood last is missing. */
      readonly cut: boolean;
    }
  | Refusal;

/** As many brackets may be open at once. */
export const MAX_REPAIR_DEPTH = 64;
/** How deep the entries stand that a cut-off text keeps only whole. */
const SPEC_ENTRY_DEPTH = 2;
const FIELD_ENTRY_DEPTH = 1;

const FENCE = '```';

const FENCED = 'removed the code fence around the JSON';
const BEFORE = 'dropped text before the JSON';
const AFTER = 'dropped text after the end of the JSON';
const TRAILING_COMMA = 'removed a trailing comma before a closing bracket';
const MISSING_CLOSER = 'added a missing closing bracket';
const EXTRA_CLOSER = 'removed an extra closing bracket';
const LINE_BREAK = 'escaped a line break inside a string';
const RESEND = 'Call show_artifact again in this turn with the full spec and the artifactId from this receipt';

/** Reads JSON that a model wrote: what can be mended without guessing is. The text is one field's or the whole spec. */
export function repairJson(text: string, { field }: { readonly field?: string | undefined } = {}): JsonReading {
  if (isTooDeep(text)) return refusal(`nested deeper than ${MAX_REPAIR_DEPTH} levels`);
  const asGiven = parse(text);
  if (asGiven.ok) return { ...asGiven, repaired: [], cut: false };

  const notes = new Set<string>();
  const inner = unfenced(text);
  if (inner !== null) notes.add(FENCED);
  const read = inner === null ? asGiven : parse(inner);
  if (read.ok) return { ...read, repaired: [...notes], cut: false };

  const rebuilt = rebuild(inner ?? text, notes, field === undefined ? SPEC_ENTRY_DEPTH : FIELD_ENTRY_DEPTH);
  const mended = parse(rebuilt?.text ?? '');
  if (!rebuilt || !mended.ok) return asGiven;
  const { cut } = rebuilt;
  if (cut) notes.add(cutNote(mended.value, field, cut === 'inside'));
  return { ...mended, repaired: [...notes], cut: cut !== null };
}

const SNIPPET_BEFORE = 40;
const SNIPPET_AFTER = 20;

/** Reads JSON as it is. The reason shows the text around the fault. */
export function parseJson(text: string): Result<unknown> {
  const read = parse(text);
  if (read.ok) return read;
  const [, position] = /position (\d+)/.exec(read.reason) ?? [];
  if (position === undefined) return read;
  const snippet = text.slice(Math.max(0, Number(position) - SNIPPET_BEFORE), Number(position) + SNIPPET_AFTER);
  return refusal(`${read.reason}, near ${JSON.stringify(snippet)}`);
}

function parse(text: string): Result<unknown> {
  try {
    return success(JSON.parse(text));
  } catch (error) {
    return refusal(messageOf(error));
  }
}

function isTooDeep(text: string): boolean {
  let depth = 0;
  let inString = false;
  for (let at = 0; at < text.length; at += 1) {
    const unit = text[at];
    if (inString) {
      if (unit === '\\') at += 1;
      else if (unit === '"') inString = false;
    } else if (unit === '"') inString = true;
    else if (unit === '{' || unit === '[') {
      depth += 1;
      if (depth > MAX_REPAIR_DEPTH) return true;
    } else if ((unit === '}' || unit === ']') && depth > 0) depth -= 1;
  }
  return false;
}

/** What stands in a code fence that is the whole text. */
function unfenced(text: string): string | null {
  const trimmed = text.trim();
  const firstBreak = trimmed.indexOf('\n');
  const end = trimmed.lastIndexOf(FENCE);
  const isFenced = trimmed.startsWith(FENCE) && trimmed.endsWith(FENCE) && firstBreak !== -1 && end > firstBreak;
  return isFenced ? trimmed.slice(firstBreak + 1, end) : null;
}

interface Rebuilt {
  readonly text: string;
  /** Whether the text broke off, and then whether between the entries of a list or record. */
  readonly cut: 'inside' | 'after' | null;
}

/** Where the mended text can end if nothing more comes. */
interface CutPoint {
  readonly length: number;
  readonly closers: readonly string[];
}

const CLOSERS: Readonly<Record<string, string>> = { '{': '}', '[': ']' };
const ESCAPES: Readonly<Record<string, string>> = { '\n': '\\n', '\r': '\\r', '\t': '\\t' };

/** All but numbers, literals, colons and space. */
const STRUCTURE = /[^\s:\d+\-.eEtrufalsn]/g;
const IN_STRING = /["\\\n\r\t]/g;
const VISIBLE = /[^ \n\r\t]/g;

/** Where the next such character stands, or the text ends. */
function findNext(character: RegExp, text: string, from: number): number {
  character.lastIndex = from;
  return character.test(text) ? character.lastIndex - 1 : text.length;
}

/** Mends the form of a JSON text in one pass; null where only guessing would help. */
function rebuild(text: string, notes: Set<string>, entryDepth: number): Rebuilt | null {
  const start = text.search(/[{[]/);
  if (start === -1) return null;
  if (/[^ \n\r\t]/.test(text.slice(0, start))) notes.add(BEFORE);

  const mended = editedCopy(text, start);
  /** Of the brackets that are open, the innermost last. */
  const closers: string[] = [];
  let cutPoint = null as CutPoint | null;
  const mayEndAt = (place: number) => {
    if (closers.length <= entryDepth) cutPoint = { length: mended.lengthAt(place), closers: [...closers] };
  };
  const drop = (place: number, note: string) => {
    mended.replace(place, place + 1, '');
    notes.add(note);
  };

  const close = (closer: string, place: number) => {
    const opened = closers.lastIndexOf(closer);
    if (opened === -1) return drop(place, EXTRA_CLOSER);
    const missing = closers.splice(opened).slice(1);
    if (missing.length > 0) {
      mended.replace(place, place, missing.reverse().join(''));
      notes.add(MISSING_CLOSER);
    }
    if (closers.length > 0) mayEndAt(place + 1);
  };

  for (let at = start; at < text.length; at = findNext(STRUCTURE, text, at + 1)) {
    const unit = text[at]!;
    const closer = CLOSERS[unit];
    if (unit === '"') at = endOfString(text, at + 1, mended, notes);
    else if (closer) {
      if (closers.length === MAX_REPAIR_DEPTH) return null;
      closers.push(closer);
      mayEndAt(at + 1);
    } else if (unit === '}' || unit === ']') {
      close(unit, at);
      if (closers.length === 0) {
        noteRest(text.slice(at + 1), notes);
        return { text: mended.upTo(at + 1), cut: null };
      }
    } else if (unit === ',') {
      const following = text[findNext(VISIBLE, text, at + 1)];
      if (following === '}' || following === ']') drop(at, TRAILING_COMMA);
      else mayEndAt(at);
    } else return null;
  }
  if (!cutPoint) return null;
  const { length, closers: missing } = cutPoint;
  return {
    text: mended.upTo(text.length).slice(0, length) + missing.toReversed().join(''),
    cut: missing.length === entryDepth ? 'inside' : 'after',
  };
}

/** Goes to the closing quote, and escapes the line breaks on the way. */
function endOfString(text: string, from: number, mended: EditedCopy, notes: Set<string>): number {
  let at = findNext(IN_STRING, text, from);
  while (at < text.length && text[at] !== '"') {
    const escaped = ESCAPES[text[at]!];
    if (escaped) {
      mended.replace(at, at + 1, escaped);
      notes.add(LINE_BREAK);
    }
    at = findNext(IN_STRING, text, at + (escaped ? 1 : 2));
  }
  return at;
}

/** Tells of what follows the value. */
function noteRest(rest: string, notes: Set<string>): void {
  const [closers = ''] = /^[}\] \n\r\t]*/.exec(rest) ?? [];
  if (/[}\]]/.test(closers)) notes.add(EXTRA_CLOSER);
  if (closers.length < rest.length) notes.add(AFTER);
}

type EditedCopy = ReturnType<typeof editedCopy>;

/** Copies a text from a place on, but for what is replaced on the way. */
function editedCopy(text: string, start: number) {
  let copy = '';
  let copied = start;
  return {
    replace(from: number, to: number, piece: string) {
      copy += text.slice(copied, from) + piece;
      copied = to;
    },
    /** How long the copy is at this place of the text. */
    lengthAt: (place: number) => copy.length + place - copied,
    upTo: (place: number) => copy + text.slice(copied, place),
  };
}

/** Tells the model what of a cut-off text was kept. */
function cutNote(value: unknown, field: string | undefined, inside: boolean): string {
  const [name, collection] =
    field === undefined && isJsonObject(value) ? (Object.entries(value).at(-1) ?? []) : [field, value];
  const where = name === undefined ? 'the spec' : `"${name}"`;
  if (!inside || typeof collection !== 'object' || collection === null) {
    return `the JSON was cut off after ${where}; the fields after it did not arrive. ${RESEND}`;
  }
  const kept = entryNames(collection);
  const told =
    kept.length > 0
      ? `kept the whole entries ${kept.join(', ')}; the unfinished entry after "${kept.at(-1)}" was dropped whole and nothing after the cut arrived`
      : 'its first entry was unfinished and was dropped whole; nothing after the cut arrived';
  return `the JSON was cut off inside ${where}: ${told}. ${RESEND}`;
}

function entryNames(collection: object): readonly string[] {
  if (!Array.isArray(collection)) return Object.keys(collection);
  return collection.map((entry: unknown, index) => {
    const id = isJsonObject(entry) ? entry.id : null;
    return typeof id === 'string' && id !== '' ? id : `#${index}`;
  });
}
