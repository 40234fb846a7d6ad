import { jsonObjectIn } from '../../../shared/json-object-in.ts';
import { type EngineRecord, recordOf, textOf } from './engine-record.ts';

/** What is read of the engine's error; a text that it lacks is empty. */
export interface EngineErrorFacts {
  readonly name: string;
  readonly message: string;
  readonly status: number | null;
  readonly responseBody: string;
  readonly code: string;
}

export function engineError({ error: value }: EngineRecord): EngineErrorFacts | null {
  const error = recordOf(value);
  if (!error) return null;
  const data = recordOf(error.data);
  const name = textOf(error.name) ?? '';
  const message = textOf(data?.message) ?? '';
  return {
    name,
    message,
    status: numberOf(data?.statusCode) ?? streamStatus(name, message),
    responseBody: textOf(data?.responseBody) ?? '',
    code: textOf(recordOf(data?.metadata)?.code) ?? '',
  };
}

/** An error in the middle of an answer has its status only inside the message, which is JSON then. */
function streamStatus(name: string, message: string): number | null {
  const streamed = name === 'UnknownError' ? jsonObjectIn(message) : null;
  return numberOf(streamed?.code) ?? numberOf(recordOf(streamed?.error)?.code);
}

const numberOf = (value: unknown) => (typeof value === 'number' ? value : null);
