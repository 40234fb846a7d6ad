import type { MessageFailure } from '../../thread-runtime/thread-message.ts';
import { type EngineRecord, recordOf, textOf } from './engine-record.ts';

const UNKNOWN = 'Ход завершился с ошибкой. Попробуйте ещё раз; если повторится — отправьте отчёт об ошибке.';

/** What the person reads of a turn that the engine reports as failed. */
export function turnFailure(properties: EngineRecord): MessageFailure {
  const error = recordOf(properties.error);
  const name = textOf(error?.name) ?? '';
  const message = textOf(recordOf(error?.data)?.message) ?? '';
  return { text: UNKNOWN, detail: [name, message].filter((piece) => piece !== '').join(': ') };
}

/** The engine ended the turn because it was asked to stop. */
export function abortedByEngine(properties: EngineRecord): boolean {
  return recordOf(properties.error)?.name === 'MessageAbortedError';
}
