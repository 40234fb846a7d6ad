import { renameSync, writeFileSync } from 'node:fs';

/** Readers see the old content or the new, never a part. */
export function replaceFile(file: string, contents: string | Uint8Array): void {
  writeFileSync(`${file}.tmp`, contents, { mode: 0o600, flush: true });
  renameSync(`${file}.tmp`, file);
}
