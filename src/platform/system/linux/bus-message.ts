/*
 * Turns D-Bus messages into bytes and back, leaving the encoding of single values to
 * `wire-format.ts`. A message is a header, zeros up to a multiple of 8, and a body. One table of
 * header fields serves both directions: fields without a value are left out when writing, and
 * fields with an unknown number are skipped when reading.
 */
import { type BusValue, decode, encode, type Variant } from './wire-format.ts';

type MessageKind = 'call' | 'answer' | 'error' | 'signal';

export interface Message {
  readonly kind: MessageKind;
  readonly serial: number;
  readonly path?: string;
  readonly interface?: string;
  readonly member?: string;
  readonly errorName?: string;
  /**
   * The `serial` of the call to which this answer or error belongs.
   */
  readonly answers?: number;
  readonly destination?: string;
  readonly sender?: string;
  readonly signature?: string;
  readonly body: readonly BusValue[];
}

/**
 * The order matters: a kind travels as its place here plus 1, so a call is 1 and a signal 4.
 */
const KINDS: readonly MessageKind[] = ['call', 'answer', 'error', 'signal'];

/** The header's fields by their numbers, which begin at 1. */
const FIELDS = [
  ['path', 'o'],
  ['interface', 's'],
  ['member', 's'],
  ['errorName', 's'],
  ['answers', 'u'],
  ['destination', 's'],
  ['sender', 's'],
  ['signature', 'g'],
] as const;

const HEADER = 'yyyyuua(yv)';
const LITTLE_ENDIAN = 'l'.charCodeAt(0);
const PROTOCOL_VERSION = 1;
/**
 * Four single bytes, then the body's length, the serial and the byte length of the fields, four
 * bytes each: 4 + 3 × 4 = 16.
 */
const FIXED_HEADER_BYTES = 16;

const padded = (length: number) => Math.ceil(length / 8) * 8;

export function encodeMessage(message: Message): Buffer {
  const body = encode(message.signature ?? '', message.body);
  const fields = FIELDS.flatMap(([name, signature], index): BusValue[] => {
    const value = message[name];
    return value === undefined ? [] : [[index + 1, { signature, value }]];
  });
  const kind = KINDS.indexOf(message.kind) + 1;
  const header = encode(HEADER, [LITTLE_ENDIAN, kind, 0, PROTOCOL_VERSION, body.length, message.serial, fields]);
  return Buffer.concat([header, Buffer.alloc(padded(header.length) - header.length), body]);
}

/** The first message in `bytes` and its length; null while it hasn't arrived whole. */
export function decodeMessage(bytes: Buffer): { message: Message; length: number } | null {
  if (bytes.length < FIXED_HEADER_BYTES) return null;
  if (bytes[0] !== LITTLE_ENDIAN) throw new Error('The bus speaks in big-endian numbers');
  // With 20 bytes of fields the header ends at 36, so the body starts at 40; a body of 10 bytes
  // makes the whole message 50.
  const bodyStart = padded(FIXED_HEADER_BYTES + bytes.readUInt32LE(12));
  const length = bodyStart + bytes.readUInt32LE(4);
  if (bytes.length < length) return null;

  const header = decode(HEADER, bytes).values;
  const fields: Record<string, BusValue> = {};
  for (const [number, field] of header[6] as [number, Variant][]) {
    const name = FIELDS[number - 1]?.[0];
    if (name) fields[name] = field.value;
  }
  const body = decode(String(fields.signature ?? ''), bytes, bodyStart).values;
  // A kind outside 1 to 4 counts as a signal, which settles no call.
  const kind = KINDS[Number(header[1]) - 1] ?? 'signal';
  return { message: { ...fields, kind, serial: Number(header[5]), body }, length };
}
