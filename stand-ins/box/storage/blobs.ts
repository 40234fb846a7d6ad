import { createHash } from 'node:crypto';
import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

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
      const file = join(folder, hash);
      writeFileSync(`${file}.tmp`, bytes, { mode: 0o600, flush: true });
      renameSync(`${file}.tmp`, file);
      return hash;
    },
    get: (sha256) => readFileSync(join(folder, sha256)),
  };
}
