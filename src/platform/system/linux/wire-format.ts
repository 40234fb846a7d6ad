/** A value whose type travels with it. */
export interface Variant {
  /**
   * Exactly one complete type, such as `s` or `a{sv}`, since a variant holds one value.
   */
  readonly signature: string;
  readonly value: BusValue;
}
/** Structures, arrays and dictionary entries are all arrays here: the signature tells them apart. */
export type BusValue = string | number | bigint | boolean | Variant | readonly BusValue[];

/**
 * A value starts at a multiple of its number here. Types that aren't listed, such as `s`, `u` and
 * `a`, take 4; `g` and `v` take 1, because they begin with a length of a single byte.
 */
const ALIGNMENT: Record<string, number> = { y: 1, g: 1, v: 1, n: 2, q: 2, x: 8, t: 8, d: 8, '(': 8, '{': 8 };
const alignmentOf = (type: string) => ALIGNMENT[type[0] ?? ''] ?? 4;

/** Cuts "sa{sv}u" into "s", "a{sv}", "u". */
function completeTypes(signature: string): string[] {
  const types: string[] = [];
  let start = 0;
  let depth = 0;
  for (let at = 0; at < signature.length; at++) {
    const letter = signature[at]!;
    if ('({'.includes(letter)) depth++;
    if (')}'.includes(letter)) depth--;
    // An `a` is only the start of a type and needs what follows. In "sa{sv}u" the `a` at 1 is
    // passed over, the brackets hold the depth above 0 until 5, and the slice from 1 to 6 gives
    // "a{sv}".
    if (depth === 0 && letter !== 'a') {
      types.push(signature.slice(start, at + 1));
      start = at + 1;
    }
  }
  return types;
}

/** Little-endian, as every message of ours says of itself. */
export function encode(signature: string, values: readonly BusValue[]): Buffer {
  let bytes = Buffer.alloc(256);
  let length = 0;

  const reserve = (size: number, alignment: number) => {
    // From a length of 5, a value with alignment 4 goes to 8; the skipped bytes stay zero.
    const at = Math.ceil(length / alignment) * alignment;
    length = at + size;
    if (length > bytes.length) bytes = Buffer.concat([bytes, Buffer.alloc(length)]);
    return at;
  };
  const writeText = (text: string, lengthSize: 1 | 4) => {
    // The length counts bytes, not letters: "Ответ" has 5 letters but takes 10 bytes. One byte
    // more is reserved and stays zero, as the end mark that the format wants; the length doesn't
    // include it.
    const size = Buffer.byteLength(text);
    const at = reserve(lengthSize + size + 1, lengthSize);
    bytes.writeUIntLE(size, at, lengthSize);
    bytes.write(text, at + lengthSize);
  };
  const writeArray = (type: string, items: readonly BusValue[]) => {
    // The size is known only after the items are written, so its place is kept free and filled
    // last.
    const at = reserve(4, 4);
    // The gap before the first item isn't part of the size, and it is there even when the array is
    // empty. Entries of `a{sv}` whose size stands at 0 begin at 8, and the bytes 4 to 7 go
    // uncounted.
    const start = reserve(0, alignmentOf(type));
    for (const item of items) write(type, item);
    bytes.writeUInt32LE(length - start, at);
  };
  const write = (type: string, value: BusValue): void => {
    switch (type.charAt(0)) {
      case 'y':
        bytes.writeUInt8(Number(value), reserve(1, 1));
        return;
      case 'b':
      case 'u':
        bytes.writeUInt32LE(Number(value), reserve(4, 4));
        return;
      case 'i':
        bytes.writeInt32LE(Number(value), reserve(4, 4));
        return;
      case 's':
      case 'o':
        writeText(String(value), 4);
        return;
      case 'g':
        writeText(String(value), 1);
        return;
      case 'v': {
        const variant = value as Variant;
        writeText(variant.signature, 1);
        // The value follows its signature with its own alignment, as if it stood alone.
        write(variant.signature, variant.value);
        return;
      }
      case 'a':
        writeArray(type.slice(1), value as readonly BusValue[]);
        return;
      case '(':
      case '{':
        // Reserves nothing and only moves on to the next multiple of 8, where a structure or entry
        // must begin.
        reserve(0, 8);
        writeAll(type.slice(1, -1), value as readonly BusValue[]);
        return;
      default:
        throw new Error(`Values of the type "${type}" are not sent`);
    }
  };
  const writeAll = (types: string, all: readonly BusValue[]) => {
    // Values and types pair up by position; a value beyond the last type is left out.
    for (const [index, type] of completeTypes(types).entries()) write(type, all[index]!);
  };

  writeAll(signature, values);
  return bytes.subarray(0, length);
}

/** Reads values from `start` on, which must be a multiple of 8. */
export function decode(signature: string, bytes: Buffer, start = 0): { values: BusValue[]; end: number } {
  // Positions count from the first byte of `bytes`, so padding is right only if the message begins
  // there.
  let position = start;

  const take = (size: number, alignment = size) => {
    // From position 5, taking 4 bytes returns 8 and moves on to 12.
    const at = Math.ceil(position / alignment) * alignment;
    position = at + size;
    return at;
  };
  const readText = (lengthSize: 1 | 4) => {
    const size = bytes.readUIntLE(take(lengthSize), lengthSize);
    // The extra byte is the zero at the end, which is passed over but not returned.
    const at = take(size + 1, 1);
    return bytes.toString('utf8', at, at + size);
  };
  const readArray = (type: string) => {
    const size = bytes.readUInt32LE(take(4));
    // The size counts from the first item, so the padding before it has to be skipped first.
    const end = take(0, alignmentOf(type)) + size;
    const items: BusValue[] = [];
    while (position < end) items.push(read(type));
    return items;
  };
  const read = (type: string): BusValue => {
    switch (type.charAt(0)) {
      case 'y':
        return bytes.readUInt8(take(1));
      case 'b':
        return bytes.readUInt32LE(take(4)) !== 0;
      case 'n':
        return bytes.readInt16LE(take(2));
      case 'q':
        return bytes.readUInt16LE(take(2));
      case 'i':
        return bytes.readInt32LE(take(4));
      case 'u':
      case 'h':
        return bytes.readUInt32LE(take(4));
      // Integers of 64 bits come as `bigint`, since a `number` is exact only up to 2^53 - 1.
      case 'x':
        return bytes.readBigInt64LE(take(8));
      case 't':
        return bytes.readBigUInt64LE(take(8));
      case 'd':
        return bytes.readDoubleLE(take(8));
      case 's':
      case 'o':
        return readText(4);
      case 'g':
        return readText(1);
      case 'v': {
        const variant = readText(1);
        return { signature: variant, value: read(variant) };
      }
      case 'a':
        return readArray(type.slice(1));
      case '(':
      case '{':
        // Entries may end at any byte, so the padding before the next one is skipped here.
        take(0, 8);
        return completeTypes(type.slice(1, -1)).map(read);
      default:
        throw new Error(`Values of the type "${type}" are not known`);
    }
  };

  const values = completeTypes(signature).map(read);
  // `end` is a position in `bytes`, not a count from `start`.
  return { values, end: position };
}
