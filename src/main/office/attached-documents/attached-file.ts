import { createHash } from 'node:crypto';
import { FILE_MAX_BYTES } from '../../../contract/files.ts';
import type { DocumentRequest } from '../../../shared/document-reading.ts';
import { type Result, refusal, success } from '../../../shared/result.ts';
import { decodeLongDataUrl } from '../../shell/saving/decode-long-data-url.ts';
import { refusalMessage } from './refusal-message.ts';

export const NOT_READ = 'Файл не удалось прочитать.';

/** A file that the person has attached, as the window has handed it over. */
export interface AttachedFile {
  readonly name: string;
  readonly bytes: Uint8Array;
  /** The same for the same content under the same name. */
  readonly key: string;
}

export async function openAttachedFile({ dataUrl, filename }: DocumentRequest): Promise<Result<AttachedFile>> {
  const content = await decodeLongDataUrl(dataUrl);
  if (!content) return refusal(NOT_READ);
  const { bytes } = content;
  if (bytes.length === 0) return refusal(refusalMessage({ error: 'empty_file' }));
  if (bytes.length > FILE_MAX_BYTES) return refusal(refusalMessage({ error: 'too_large' }));
  const hash = createHash('sha256').update(bytes).digest('hex');
  return success({ name: filename, bytes, key: `${hash}:${filename}` });
}
