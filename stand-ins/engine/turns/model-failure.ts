import { streamStatus } from '../../../src/shared/stream-status.ts';
import type { MessageError } from '../conversations/conversation.ts';

const OVERFLOW = /context[ _]length|maximum context|prompt is too long/i;

/** How long a step is tried again, counted from its first failure. */
const PATIENCE_MS = {
  /** The model's server is there and fails: whoever waits for the answer should soon know. */
  troubled: 30_000,
  /** Outlasts the application, which gives up after two minutes without the server where a person is watching. */
  unreachable: 180_000,
};

/** A step of the model that failed, and whether trying again may help. */
export class ModelFailure extends Error {
  readonly error: MessageError;
  /** 0 when another try can't help. */
  readonly patienceMs: number;
  /** The server's own word on when to come back. */
  readonly waitMs: number | null;

  /** With `overflow`, the conversation is too long for the model. */
  constructor({ name, data }: MessageError, { patienceMs = 0, waitMs = null as number | null, overflow = false } = {}) {
    super(data.message);
    this.error = { name: overflow ? 'ContextOverflowError' : name, data };
    this.patienceMs = overflow ? 0 : patienceMs;
    this.waitMs = waitMs;
  }
}

const patienceWith = (status: number) => (status === 429 || status >= 500 ? PATIENCE_MS.troubled : 0);

export function refusedRequest(statusCode: number, responseBody: string, retryAfter: string | null): ModelFailure {
  const seconds = retryAfter === null ? Number.NaN : Number(retryAfter);
  return new ModelFailure(
    { name: 'APIError', data: { message: `The model's server answered ${statusCode}`, statusCode, responseBody } },
    {
      patienceMs: patienceWith(statusCode),
      waitMs: Number.isFinite(seconds) ? seconds * 1000 : null,
      overflow: (statusCode === 400 || statusCode === 413) && OVERFLOW.test(responseBody),
    },
  );
}

/** The application reads the status out of the message, which is the fault's own JSON. */
export function faultInStream(fault: unknown): ModelFailure {
  const told = { error: fault };
  const message = JSON.stringify(told);
  return new ModelFailure(
    { name: 'UnknownError', data: { message } },
    { patienceMs: patienceWith(streamStatus(told) ?? 0), overflow: OVERFLOW.test(message) },
  );
}

/** A question had gone out by then. */
const CUT_OFF: ReadonlySet<string | undefined> = new Set(['ECONNRESET', 'EPIPE']);

/** The application knows a lost connection by the words before the colon. */
export function lostConnection(fault: unknown, { answering }: { readonly answering: boolean }): ModelFailure {
  const { code = 'ECONNRESET', message } = fault as NodeJS.ErrnoException;
  const wasConnected = answering || CUT_OFF.has((fault as NodeJS.ErrnoException).code);
  const words = wasConnected ? 'Connection reset by server' : 'Cannot connect to API';
  return new ModelFailure(
    { name: 'APIError', data: { message: `${words}: ${message}`, metadata: { code } } },
    { patienceMs: wasConnected ? PATIENCE_MS.troubled : PATIENCE_MS.unreachable },
  );
}

export function silentModel(): ModelFailure {
  const message = 'TimeoutError: The operation timed out';
  return new ModelFailure(
    { name: 'APIError', data: { message, metadata: { code: 'ProviderResponseStreamError' } } },
    { patienceMs: PATIENCE_MS.troubled },
  );
}

export function unreadableAnswer(issues: string): ModelFailure {
  return new ModelFailure({ name: 'UnknownError', data: { message: `The model's answer can't be read: ${issues}` } });
}

/** Reasons to stop that leave the answer unfinished; null for all others. */
export function endedEarly(reason: string): ModelFailure | null {
  if (reason === 'length') {
    return new ModelFailure({ name: 'MessageOutputLengthError', data: { message: 'The answer grew too long' } });
  }
  if (reason !== 'content_filter') return null;
  // The application words a refusal by its status.
  const data = { message: 'The provider broke the answer off', statusCode: 403, responseBody: '' };
  return new ModelFailure({ name: 'APIError', data });
}
