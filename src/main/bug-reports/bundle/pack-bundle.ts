/*
 * Turns members and pictures into a gzipped tar with a manifest that describes it. The archive is
 * two gzip members at most: logs with the manifest, then pictures. While the total is over the
 * ceiling, the longest log loses its oldest fifth and the logs are packed again; the pictures'
 * pieces are reused. Cutting changes the members' bodies in place, so a caller's LogBody may be
 * shorter afterwards. The pieces are joined once the final manifest is packed.
 */
import { Readable } from 'node:stream';
import { setImmediate } from 'node:timers/promises';
import { constants, createGzip, gzipSync } from 'node:zlib';
import type { BugReportImage } from '../../../shared/bug-report-submission.ts';
import { EXTENSIONS } from '../../files/image-file-name.ts';
import type { BundleKind } from './bundle-members.ts';
import type { LogBody } from './log-body.ts';
import { type Steps, take } from './steps.ts';

const GZIP_PIECE_BYTES = 1024 * 1024;
const TAR_BLOCK = 512;
/** Two empty blocks close an archive. */
const TAR_END = Buffer.alloc(2 * TAR_BLOCK);

export interface BundleMember {
  readonly name: string;
  readonly body: LogBody;
  /** Goes in whole, however big the bundle is. */
  readonly whole?: boolean;
}

export interface BundleManifest {
  readonly kind: BundleKind;
  readonly createdAtMs: number;
  readonly windowStartMs: number;
  /**
   * Lists the members that had lines; manifest.json itself is not among them.
   */
  readonly files: readonly { readonly name: string; readonly bytes: number; readonly lines: number }[];
  readonly images: readonly { readonly name: string; readonly mime: string; readonly bytes: number }[];
  /** Russian notes, as are the next. */
  readonly omitted: readonly string[];
  readonly truncated: readonly string[];
  readonly scrubHit: boolean;
}

export interface Bundle {
  readonly archive: Uint8Array;
  readonly manifest: BundleManifest;
}

/** Put together only once, at the end. */
interface Packed {
  readonly manifest: BundleManifest;
  /**
   * In archive order, logs before pictures; the tar reads correctly only when they are joined this
   * way.
   */
  readonly pieces: readonly Buffer[];
}

interface Contents {
  readonly about: Omit<BundleManifest, 'files' | 'images' | 'truncated'>;
  readonly members: readonly BundleMember[];
  readonly images: readonly BugReportImage[];
}

/** Packs everything into one archive, and leaves out the oldest log lines until it is small enough. */
export function* packBundle({ about, members, images }: Contents, archiveBytes: number): Steps<Bundle> {
  const entry = (packed: TarEntry) => tarEntry(packed, about.createdAtMs);
  const pictures = images.map(({ mime, bytes }, at) => ({
    name: `images/image-${at + 1}.${EXTENSIONS[mime][0]}`,
    mime,
    bytes,
  }));
  // Pictures are packed already, and only once for all attempts.
  const packedPictures =
    pictures.length === 0
      ? []
      : yield* gzip([...pictures.flatMap(({ name, bytes }) => entry({ name, body: [bytes] })), TAR_END], {
          level: constants.Z_NO_COMPRESSION,
        });

  function* pack(truncated: readonly string[]): Steps<Packed> {
    // A log without lines gets no entry, whether it began empty or was cut down to nothing.
    const written = members.filter(({ body }) => body.lines > 0);
    const { omitted, scrubHit, ...moment } = about;
    const manifest: BundleManifest = {
      ...moment,
      files: written.map(({ name, body }) => ({ name, bytes: byteLength(body.pieces), lines: body.lines })),
      images: pictures.map(({ name, mime, bytes }) => ({ name, mime, bytes: bytes.length })),
      omitted,
      truncated,
      scrubHit,
    };
    // The end blocks may stand only after the last entry. With pictures they close the second gzip
    // member; placed here as well, they would make tar stop before the pictures.
    const logs = yield* gzip([
      ...written.flatMap(({ name, body }) => entry({ name, body: body.pieces })),
      ...entry({ name: 'manifest.json', body: [Buffer.from(`${JSON.stringify(manifest, null, 2)}\n`)] }),
      ...(pictures.length > 0 ? [] : [TAR_END]),
    ]);
    return { manifest, pieces: [...logs, ...packedPictures] };
  }

  let packed = yield* pack([]);
  const cut = new Map<string, number>();
  while (byteLength(packed.pieces) > archiveBytes) {
    const longest = longestLog(members);
    // Null means that only whole members or empty logs are left, so further cutting can't help.
    if (!longest) break;
    // Rounding up takes at least one line, so the loop comes to an end: 3000 lines lose 600, then
    // 480, and a single line loses itself.
    const oldest = Math.ceil(longest.body.lines / 5);
    longest.body.dropOldest(oldest);
    // Adds up over the rounds, since the same log may be cut several times: 600 and 480 are
    // reported as 1080.
    cut.set(longest.name, (cut.get(longest.name) ?? 0) + oldest);
    packed = yield* pack([]);
  }
  const truncated = [...cut].map(([name, lines]) => `${name}: снято самых старых строк — ${lines}`);
  if (byteLength(packed.pieces) > archiveBytes) {
    truncated.push(`бандл не влезает в потолок ${archiveBytes} байт даже без содержимого`);
  }
  // Packed once more so that the manifest inside the archive carries the notes. The size isn't
  // measured again, so the notes may take it a little over the ceiling.
  if (truncated.length > 0) packed = yield* pack(truncated);
  return { manifest: packed.manifest, archive: yield* join(packed.pieces) };
}

/** Copying many megabytes at once would hold up the process. */
function join(pieces: readonly Buffer[]): Steps<Uint8Array> {
  return take({
    now: () => Buffer.concat(pieces),
    async later() {
      // The memory isn't zeroed, which is fine because the pieces fill exactly this length.
      const whole = Buffer.allocUnsafeSlow(byteLength(pieces));
      let at = 0;
      for (const piece of pieces) {
        at += piece.copy(whole, at);
        // Gives the event loop a turn after each piece, so a long copy is spread out.
        await setImmediate();
      }
      return whole;
    },
  });
}

function longestLog(members: readonly BundleMember[]): BundleMember | null {
  return members
    .filter(({ body, whole }) => !whole && body.lines > 0)
    .reduce<BundleMember | null>(
      (longest, log) => (longest && longest.body.lines >= log.body.lines ? longest : log),
      null,
    );
}

/** One gzip member, in pieces; several members in a row unpack as one. */
function gzip(
  pieces: readonly Uint8Array[],
  { level }: { level: number } = { level: constants.Z_DEFAULT_COMPRESSION },
): Steps<readonly Buffer[]> {
  return take({
    now: () => [gzipSync(Buffer.concat(pieces), { level })],
    async later() {
      const packed: Buffer[] = [];
      const packing = Readable.from(pieces).pipe(createGzip({ level, chunkSize: GZIP_PIECE_BYTES }));
      for await (const piece of packing) packed.push(piece as Buffer);
      return packed;
    },
  });
}

interface TarEntry {
  readonly name: string;
  readonly body: readonly Uint8Array[];
}

/** The entry as it stands in a POSIX archive: a header block, then the body filled up to whole blocks. */
function tarEntry({ name, body }: TarEntry, modifiedMs: number): Uint8Array[] {
  const size = byteLength(body);
  const header = Buffer.alloc(TAR_BLOCK);
  // The name field holds 100 bytes; a longer name would be cut off here.
  header.write(name, 0, 100);
  header.write('0000644\0', 100);
  header.write('0000000\0', 108);
  header.write('0000000\0', 116);
  // Sizes are octal text: 700,000 becomes 00002527140.
  header.write(`${octal(size, 11)}\0`, 124);
  header.write(`${octal(Math.floor(modifiedMs / 1000), 11)}\0`, 136);
  // The checksum is reckoned with its own field full of spaces, so they must be written before the
  // sum and replaced after it.
  header.write(' '.repeat(8), 148);
  header.write('0', 156);
  header.write('ustar\0', 257);
  header.write('00', 263);
  const checksum = header.reduce((sum, byte) => sum + byte, 0);
  header.write(`${octal(checksum, 6)}\0 `, 148);
  // The outer remainder avoids a needless block: 700 bytes get 324 of filling, 1024 get none.
  return [header, ...body, Buffer.alloc((TAR_BLOCK - (size % TAR_BLOCK)) % TAR_BLOCK)];
}

function byteLength(pieces: readonly Uint8Array[]): number {
  return pieces.reduce((total, piece) => total + piece.length, 0);
}

function octal(value: number, digits: number): string {
  return value.toString(8).padStart(digits, '0');
}
