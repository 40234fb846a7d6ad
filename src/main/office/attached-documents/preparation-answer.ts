/*
 * Turns the server's reply about a stored file into a state to act on, or into a refusal when the
 * reply tells nothing usable. readPreparation narrows the reply step by step: whether one came,
 * whether the file is gone, then its shape and status. A failure that finalRefusal holds to be
 * lasting gets a sentence for the person added; other states pass as they were parsed.
 */
import { DOCUMENT_RETRYABLE, documentFailureCodeSchema } from '../../../contract/documents.ts';
import { type FilePreparation, filePreparationSchema } from '../../../contract/file-preparation.ts';
import { asJsonObject } from '../../../contract/json-object.ts';
import type { BoxReply } from '../../../shared/box-reply.ts';
import type { PreparedFile } from '../../../shared/document-reading.ts';
import { type Result, refusal, success } from '../../../shared/result.ts';
import { refusalMessage } from './refusal-message.ts';

const NO_WORD = 'Сервер не ответил, готов ли файл.';
const TABLE_TOO_LARGE =
  'Файл слишком большой — Orvanta не сможет посчитать по нему. Разбейте выгрузку или уберите лишние колонки.';
const NOT_PREPARED = 'Orvanta не смог подготовить файл — посчитать по нему не получится.';

/** What the server says of its work on a stored file. */
export function readPreparation(reply: BoxReply): Result<PreparedFile> {
  if (reply.outcome !== 'response') return refusal(NO_WORD);
  const { status, body } = reply;
  // It was deleted there: whoever goes on to read it stores it anew.
  if (status === 404 && asJsonObject(body).error === 'not_found') return success({ state: 'unprepared' });
  const preparation = filePreparationSchema.safeParse(body);
  if (status !== 200 || !preparation.success) return refusal(NO_WORD);
  const final = finalRefusal(preparation.data);
  return success(final === null ? preparation.data : { ...preparation.data, refusal: final });
}

/** Null where another try may help. */
function finalRefusal({ state, reason }: FilePreparation): string | null {
  if (state !== 'failed' || reason === undefined) return null;
  // Null adds no refusal, so the caller gets the bare failed state and can tell it from a lasting
  // one.
  if (reason === 'convert_failed' || DOCUMENT_RETRYABLE.has(reason)) return null;
  // Has to come before the lookup by code, which has a shorter text for too_large that doesn't
  // speak of calculating.
  if (reason === 'too_large') return TABLE_TOO_LARGE;
  const code = documentFailureCodeSchema.safeParse(reason);
  return code.success ? refusalMessage({ error: code.data }) : NOT_PREPARED;
}
