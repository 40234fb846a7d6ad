/*
 * Turns a document's failure code into the sentence that a person reads: a fixed text for each
 * code, with the wait counted in minutes where the server asks for a longer one.
 */
import type { DocumentFailure, DocumentFailureCode } from '../../../contract/documents.ts';

const MESSAGES: Readonly<Record<DocumentFailureCode, string>> = {
  unsupported_type: 'Этот формат пока не поддерживается.',
  no_text_layer: 'В документе нет текста — похоже на скан.',
  empty_file: 'Файл пустой.',
  too_large: 'Файл слишком большой.',
  password_protected: 'Документ защищён паролем.',
  convert_failed: 'Не удалось разобрать документ.',
  timeout: 'Документ читался слишком долго. Попробуйте ещё раз.',
  converter_unavailable: 'Сейчас некому прочитать документ. Попробуйте позже.',
  quota_exceeded: 'Слишком много документов сразу. Подождите немного.',
  too_many_documents: 'Слишком много документов подряд. Попробуйте через минуту.',
};

/** What a person reads of a document that the server has not converted. */
export function refusalMessage({ error, retryAfterSeconds = 0 }: DocumentFailure): string {
  // The fixed text already speaks of a minute, so it serves up to 60 seconds and when no wait is
  // given. From there the minutes are rounded up: 61 seconds give 2.
  if (error === 'too_many_documents' && retryAfterSeconds > 60) {
    return `Слишком много документов подряд. Попробуйте через ${Math.ceil(retryAfterSeconds / 60)} мин.`;
  }
  return MESSAGES[error];
}
