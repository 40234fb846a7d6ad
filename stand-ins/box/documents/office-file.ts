import { Readable } from 'node:stream';
import JSZip from 'jszip';
import type { DocumentFailureCode } from '../../../src/contract/documents.ts';

/** Older programs' files begin so, and newer ones with a password. */
const COMPOUND_FILE = Buffer.from('d0cf11e0a1b11ae1', 'hex');
const LOCKED_CONTENTS = Buffer.from('EncryptedPackage', 'utf16le');

/** Opens an Office file with a reader, unless that can't end well: some archives unpack to gigabytes. */
export async function readOfficeFile<Read>(
  bytes: Uint8Array,
  longestXmlBytes: number,
  read: (contents: Buffer) => Promise<Read>,
): Promise<Read | null | { readonly refused: DocumentFailureCode }> {
  const contents = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  if (contents.subarray(0, COMPOUND_FILE.length).equals(COMPOUND_FILE)) {
    return contents.includes(LOCKED_CONTENTS) ? { refused: 'password_protected' } : null;
  }
  try {
    if (!(await holdsAtMost(contents, longestXmlBytes))) return { refused: 'too_large' };
    return await read(contents);
  } catch {
    return null;
  }
}

/** What an archive says of its sizes needn't be true. */
async function holdsAtMost(contents: Buffer, mostBytes: number): Promise<boolean> {
  const zip = await JSZip.loadAsync(contents);
  let left = mostBytes;
  for (const entry of zip.filter((name) => /\.(?:xml|rels)$/i.test(name))) {
    for await (const chunk of new Readable().wrap(entry.nodeStream())) {
      left -= chunk.length;
      if (left < 0) return false;
    }
  }
  return true;
}
