const BLOCK = 512;

/** Two empty blocks close an archive. */
export const TAR_END = Buffer.alloc(2 * BLOCK);

export interface TarEntry {
  readonly name: string;
  readonly body: readonly Uint8Array[];
}

/** The entry as it stands in a POSIX archive: a header block, then the body filled up to whole blocks. */
export function tarEntry({ name, body }: TarEntry, modifiedMs: number): Uint8Array[] {
  const size = byteLength(body);
  const header = Buffer.alloc(BLOCK);
  header.write(name, 0, 100);
  header.write('0000644\0', 100);
  header.write('0000000\0', 108);
  header.write('0000000\0', 116);
  header.write(`${octal(size, 11)}\0`, 124);
  header.write(`${octal(Math.floor(modifiedMs / 1000), 11)}\0`, 136);
  header.write(' '.repeat(8), 148);
  header.write('0', 156);
  header.write('ustar\0', 257);
  header.write('00', 263);
  const checksum = header.reduce((sum, byte) => sum + byte, 0);
  header.write(`${octal(checksum, 6)}\0 `, 148);
  return [header, ...body, Buffer.alloc((BLOCK - (size % BLOCK)) % BLOCK)];
}

export function byteLength(pieces: readonly Uint8Array[]): number {
  return pieces.reduce((total, piece) => total + piece.length, 0);
}

function octal(value: number, digits: number): string {
  return value.toString(8).padStart(digits, '0');
}
