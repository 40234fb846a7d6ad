import { type Attachment, type Base64, type Message, PIECE_CHARS } from './message.ts';

/** A part of a message that is too long for one frame. */
export interface LongPart {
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

// Page scripts may replace what these names stand for later on.
const { stringify } = JSON;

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
