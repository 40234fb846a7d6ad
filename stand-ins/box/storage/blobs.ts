import { createHash } from 'node:crypto';
import { mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { replaceFile } from '../../replace-file.ts';

/** Bytes kept in files beside the tables, named by their SHA-256. */
export interface Blobs {
  /** On the disk when this returns; gives the hash. */
  put(bytes: Uint8Array): string;
  get(sha256: string): Buffer;
}

export function createBlobs(folder: string): Blobs {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  return {
    put(bytes) {
      const hash = createHash('sha256').update(bytes).digest('hex');
      replaceFile(join(folder, hash), bytes);
      return hash;
    },
    get: (sha256) => readFileSync(join(folder, sha256)),
  };
}
