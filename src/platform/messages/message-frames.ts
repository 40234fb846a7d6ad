/** What passes between a page and this process, without its value. */
export type Message =
  | { readonly kind: 'request'; readonly channel: string; readonly id: number }
  | { readonly kind: 'send' | 'push'; readonly channel: string }
  | { readonly kind: 'answer' | 'failure'; readonly id: number }
  /** The other side has taken one piece of a long message. */
  | { readonly kind: 'taken' }
  /** From the page: how large am I shown? To the page: its zoom as a factor. */
  | { readonly kind: 'zoom' }
  /** To the page: nobody listens any more. */
  | { readonly kind: 'closed' };

export interface Base64 {
  encode(bytes: Uint8Array): string;
  decode(text: string): Uint8Array;
}

/**
 * The longest text that passes at once. Longer ones, and long byte arrays, travel in pieces beside the rest of their
 * message, so that no step of the way takes long.
 */
const PIECE_CHARS = 64 * 1024;

/** What was taken out of a message's value: the place is empty in its JSON. */
interface Attachment {
  readonly path: readonly string[];
  /** The number of the stream that brings it, or its bytes in base64. */
  readonly from: number | string;
}

// Page scripts may replace what these names stand for later on.
const { parse, stringify } = JSON;

/** A part of a message that is too long for one frame. */
interface LongPart {
  /** Stands before each of its pieces. */
  readonly prefix: string;
  readonly length: number;
  readonly step: number;
  piece(start: number): string;
}

export interface CutMessage {
  /** Sent piece by piece before the last frame, which completes the message. */
  readonly parts: readonly LongPart[];
  readonly lastFrame: string;
}

interface Found {
  readonly path: string[];
  readonly content: string | Uint8Array;
}

const BYTES_A_PIECE = (PIECE_CHARS / 4) * 3;

/** Takes the value as it is now, but for long byte arrays: copying one takes long, too. */
export function createMessageCutter(base64: Base64): (message: Message, value: unknown) => CutMessage {
  let streams = 0;

  function textPart(text: string): LongPart {
    const piece = (start: number) => text.slice(start, start + PIECE_CHARS);
    return { prefix: `text ${streams}:`, length: text.length, step: PIECE_CHARS, piece };
  }

  function bytesPart(bytes: Uint8Array): LongPart {
    const piece = (start: number) => base64.encode(bytes.subarray(start, start + BYTES_A_PIECE));
    return { prefix: `bytes ${streams} ${bytes.length}:`, length: bytes.length, step: BYTES_A_PIECE, piece };
  }

  return (message, value) => {
    const found: Found[] = [];
    const rest = takeOutLongContent(value, found);
    const parts: LongPart[] = [];
    const attachments = found.map(({ path, content }): Attachment => {
      if (typeof content !== 'string' && content.length <= BYTES_A_PIECE) return { path, from: base64.encode(content) };
      streams += 1;
      parts.push(typeof content === 'string' ? textPart(content) : bytesPart(content));
      return { path, from: streams };
    });
    const frame = stringify({ ...message, value: rest, ...(found.length > 0 && { attachments }) });
    if (frame.length <= PIECE_CHARS) return { parts, lastFrame: frame };
    streams += 1;
    return { parts: [...parts, textPart(frame)], lastFrame: stringify({ frameFrom: streams }) };
  };
}

/** The value itself where nothing was found, else a copy with null in the places that `found` names. */
function takeOutLongContent(value: unknown, found: Found[]): unknown {
  if (value instanceof Uint8Array || (typeof value === 'string' && value.length > PIECE_CHARS)) {
    found.push({ path: [], content: value });
    return null;
  }
  if (typeof value !== 'object' || value === null || 'toJSON' in value) return value;
  let copy: Record<string, unknown> | null = null;
  for (const key of Object.keys(value)) {
    const before = found.length;
    const member = (value as Record<string, unknown>)[key];
    const rest = takeOutLongContent(member, found);
    if (found.length === before) continue;
    for (let index = before; index < found.length; index += 1) found[index]!.path.unshift(key);
    copy ??= (Array.isArray(value) ? [...value] : { ...value }) as Record<string, unknown>;
    copy[key] = rest;
  }
  return copy ?? value;
}

interface JoinedMessage {
  readonly message: Message;
  readonly value: unknown;
}

type Frame = Message & { value?: unknown; attachments?: Attachment[]; frameFrom?: number };

/** Takes the frames of the other side one by one; gives the message that a frame completes, null after a piece. */
export function createFrameJoiner(base64: Base64): (frame: string) => JoinedMessage | null {
  const texts = new Map<number, string>();
  const byteArrays = new Map<number, { readonly bytes: Uint8Array; end: number }>();

  function take(stream: number): string | Uint8Array | undefined {
    const content = texts.get(stream) ?? byteArrays.get(stream)?.bytes;
    texts.delete(stream);
    byteArrays.delete(stream);
    return content;
  }

  function readPiece(frame: string) {
    const start = frame.indexOf(':');
    const [kind, number, length] = frame.slice(0, start).split(' ');
    const piece = frame.slice(start + 1);
    const stream = Number(number);
    if (kind === 'text') {
      texts.set(stream, (texts.get(stream) ?? '') + piece);
      return;
    }
    const array = byteArrays.get(stream) ?? { bytes: new Uint8Array(Number(length)), end: 0 };
    const bytes = base64.decode(piece);
    array.bytes.set(bytes, array.end);
    array.end += bytes.length;
    byteArrays.set(stream, array);
  }

  function readMessage(text: string): JoinedMessage {
    const { value, attachments = [], frameFrom, ...message } = parse(text) as Frame;
    if (frameFrom !== undefined) return readMessage(String(take(frameFrom)));
    const root = { value };
    for (const { path, from } of attachments) {
      putBack(root, ['value', ...path], typeof from === 'string' ? base64.decode(from) : take(from));
    }
    return { message: message as Message, value: root.value };
  }

  return (frame) => {
    if (frame[0] === '{') return readMessage(frame);
    readPiece(frame);
    return null;
  };
}

/** Follows own members only: a path made up by the other side must not lead to a prototype. */
function putBack(root: object, path: readonly string[], content: unknown) {
  let place = root as Record<string, unknown>;
  for (const [index, key] of path.entries()) {
    if (!Object.hasOwn(place, key)) throw new Error('A message names a place that it does not have');
    if (index === path.length - 1) place[key] = content;
    else place = place[key] as Record<string, unknown>;
  }
}
