/*
 * Turns unknown payloads about documents into typed requests or a refusal that the page can show.
 * Both parsers share the check of the reading id and build the result anew, so members they don't
 * name are left behind.
 */
import { DOCUMENT_SET_MAX_FILE_BYTES } from '../../contract/documents.ts';
import { FILE_PREPARE_WAIT_MAX_MS } from '../../contract/file-preparation.ts';
import { FILE_ID_PATTERN } from '../../contract/files.ts';
import { asJsonObject } from '../../contract/json-object.ts';
import { dataUrlLimit } from '../../shared/data-url.ts';
import type { DocumentRequest, FilePreparationRequest } from '../../shared/document-reading.ts';
import { type Result, refusal, success } from '../../shared/result.ts';

const READING_ID_MAX_LENGTH = 128;
/**
 * Compared with the characters of the data URL, not with the bytes of the file.
 */
const DATA_URL_MAX_LENGTH = dataUrlLimit(DOCUMENT_SET_MAX_FILE_BYTES, 1024);

export function isReadingId(value: unknown): value is string {
  return typeof value === 'string' && value !== '' && value.length <= READING_ID_MAX_LENGTH;
}

export function readDocumentRequest(payload: unknown): Result<DocumentRequest> {
  const { dataUrl, filename, readingId } = asJsonObject(payload);
  // The types come first, since the length below may only be read from a string.
  if (typeof dataUrl !== 'string' || typeof filename !== 'string' || !isReadingId(readingId)) {
    return refusal('Файл не удалось прочитать.');
  }
  if (dataUrl.length > DATA_URL_MAX_LENGTH) return refusal('Файл слишком большой.');
  return success({ dataUrl, filename, readingId });
}

export function filePreparationRequest(payload: unknown): Result<FilePreparationRequest> {
  const { fileId, readingId, waitMs } = asJsonObject(payload);
  if (typeof fileId !== 'string' || !FILE_ID_PATTERN.test(fileId) || !isReadingId(readingId)) {
    return refusal('Файл не найден на сервере.');
  }
  // A bad wait doesn't refuse the request; it becomes 0.
  return success({ fileId, readingId, waitMs: waitWithin(waitMs) });
}

/**
 * Returns a whole number from 0 to the maximum: 1500.9 gives 1500, -5 gives 0, and the text '10'
 * gives 0.
 */
function waitWithin(value: unknown): number {
  if (typeof value !== 'number' || !Number.isFinite(value)) return 0;
  return Math.min(Math.max(Math.trunc(value), 0), FILE_PREPARE_WAIT_MAX_MS);
}
