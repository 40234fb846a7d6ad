/*
 * Compresses byte pieces at one level in either way of running: a blocking call that joins the
 * input first and returns a single buffer, or a stream that gives output in pieces of up to 1 MiB.
 */
import { Readable } from 'node:stream';
import { constants, createGzip, gzipSync } from 'node:zlib';
import { type Steps, take } from './steps.ts';

const OUTPUT_PIECE_BYTES = 1024 * 1024;

/** One gzip member, in pieces; several members in a row unpack as one. */
export function gzip(
  pieces: readonly Uint8Array[],
  { level }: { level: number } = { level: constants.Z_DEFAULT_COMPRESSION },
): Steps<readonly Buffer[]> {
  return take({
    now: () => [gzipSync(Buffer.concat(pieces), { level })],
    async later() {
      const packed: Buffer[] = [];
      const packing = Readable.from(pieces).pipe(createGzip({ level, chunkSize: OUTPUT_PIECE_BYTES }));
      for await (const piece of packing) packed.push(piece as Buffer);
      return packed;
    },
  });
}
