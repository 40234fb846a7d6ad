import { createHash } from 'node:crypto';
import { setImmediate } from 'node:timers/promises';
import { FILE_MAX_BYTES } from '../../../contract/file-limits.ts';
import type { DocumentRequest } from '../../../shared/document-reading.ts';
import { type Result, refusal, success } from '../../../shared/result.ts';
import { decodeLongDataUrl } from '../../files/decode-long-data-url.ts';
import { refusalMessage } from './document-refusals.ts';

export const NOT_READ = 'Файл не удалось прочитать.';

/** A file that the person has attached and that the server may be asked to store. */
export interface AcceptedAttachment {
  readonly name: string;
  readonly bytes: Uint8Array;
  /** The same for the same content under the same name. */
  readonly key: string;
}

/** Refuses an attachment that is unreadable, empty or larger than the server takes. */
export async function acceptAttachment({ dataUrl, filename }: DocumentRequest): Promise<Result<AcceptedAttachment>> {
  const content = await decodeLongDataUrl(dataUrl);
  if (!content) return refusal(NOT_READ);
  const { bytes } = content;
  if (bytes.length === 0) return refusal(refusalMessage({ error: 'empty_file' }));
  if (bytes.length > FILE_MAX_BYTES) return refusal(refusalMessage({ error: 'too_large' }));
  return success({ name: filename, bytes, key: `${await sha256Of(bytes)}:${filename}` });
}

const HASH_PIECE_BYTES = 4 * 1024 * 1024;

/** In pieces: a large file doesn't hold the process up. */
async function sha256Of(bytes: Uint8Array): Promise<string> {
  const hash = createHash('sha256');
  for (let at = 0; at < bytes.length; at += HASH_PIECE_BYTES) {
    if (at > 0) await setImmediate();
    hash.update(bytes.subarray(at, at + HASH_PIECE_BYTES));
  }
  return hash.digest('hex');
}
