/*
 * Turns the engine's error record into a text for the person and a short technical detail.
 * `engineError` first reduces the record to a few facts, looking for the status in the message or
 * body where the plain one is missing or misleading. Two budget refusals are then answered at
 * once, and `wordingOf` picks the text for the rest. Its checks run from the particular to the
 * general, so their order decides which text wins.
 */
import { DAILY_BUDGET_REFUSAL_BODY, GLOBAL_BUDGET_REFUSAL_BODY } from '../../../contract/budgets.ts';
import { SIGNED_OUT } from '../../../shared/cut-off-answer.ts';
import { jsonObjectIn } from '../../../shared/json-object-in.ts';
import { streamStatus } from '../../../shared/stream-status.ts';
import { APPLICATION_GONE, NO_SESSION_TOKEN } from '../../../shared/token-refusals.ts';
import { type EngineRecord, recordOf, textOf } from '../../engine/engine-record.ts';
import { isBrokenOff, isServerAway } from '../../engine/turn-trouble.ts';
import type { MessageFailure } from '../../thread-runtime/thread-message.ts';

const DAILY_BUDGET_MESSAGE =
  'Лимит на сегодня исчерпан. Он обновится в полночь по UTC (в 03:00 по Москве). История и файлы по-прежнему доступны.';
const GLOBAL_BUDGET_MESSAGE =
  'Бесплатные мощности на сегодня закончились. Они вернутся после 03:00 по Москве. История и файлы по-прежнему доступны.';
const MODEL_GONE = 'Эта модель больше недоступна — выберите другую и нажмите «Сгенерировать заново».';
const NO_FUNDS = 'Сервис ИИ временно недоступен. Сообщите администратору.';
const BAD_KEY = 'Сервер не принял ключ провайдера. Сообщите администратору.';
const SESSION_EXPIRED = 'Сессия истекла. Войдите заново.';
const RATE_LIMIT = 'Модель перегружена запросами. Подождите минуту и нажмите «Сгенерировать заново».';
const PROVIDER_DOWN = 'Провайдер модели сейчас не отвечает. Попробуйте ещё раз или выберите другую модель.';
const NETWORK = 'Связь прервалась. Проверьте интернет и нажмите «Сгенерировать заново».';
const CONTEXT_FULL =
  'Разговор стал слишком длинным для этой модели. Начните новый чат или выберите модель с большим окном.';
const OUTPUT_CUT = 'Ответ получился слишком длинным и оборвался. Попросите продолжить.';
const BAD_REQUEST =
  'Модель отклонила запрос. Нажмите «Сгенерировать заново»; если повторится — начните новый чат и отправьте отчёт об ошибке.';
const PROVIDER_REFUSED = 'Провайдер отказался отвечать на этот запрос. Переформулируйте или выберите другую модель.';
const PROGRAM_ENDED = 'Программа закрылась посреди ответа. Нажмите «Сгенерировать заново».';
const SIGNED_OUT_MEANWHILE = 'Вы вышли из Orvanta посреди ответа. Нажмите «Сгенерировать заново».';
const UNKNOWN = 'Ход завершился с ошибкой. Попробуйте ещё раз; если повторится — отправьте отчёт об ошибке.';

/**
 * Asked only after the special cases. The 401 here is the server's own refusal, since a provider's
 * has been answered by then. Codes from 500 up never get this far.
 */
const BY_STATUS = new Map([
  [400, BAD_REQUEST],
  [401, SESSION_EXPIRED],
  [402, NO_FUNDS],
  [403, PROVIDER_REFUSED],
  [404, MODEL_GONE],
  [429, RATE_LIMIT],
]);
/**
 * The status goes first: a `ProviderAuthError` with a plain 401 gets the text for an expired
 * session. A `Map` finds nothing for names such as 'constructor', which a plain object would
 * inherit.
 */
const BY_NAME = new Map([
  ['ProviderAuthError', BAD_KEY],
  ['NotFoundError', MODEL_GONE],
  ['MessageOutputLengthError', OUTPUT_CUT],
]);

/** The server's answer for a model that the person may not use. */
const FORBIDDEN_MODEL_BODY = JSON.stringify({ error: 'forbidden' });

/**
 * Null stands for errors that carry no status. At any other status, such as 500, the same words in
 * the message do not count.
 */
const CONTEXT_STATUSES: readonly (number | null)[] = [null, 400, 413];
/**
 * Matches both 'context length' in prose and the code `context_length_exceeded`.
 */
const CONTEXT_TEXT = /context[ _]length|maximum context|prompt is too long/i;

/**
 * Compared whole with `metadata.code`; these are not looked for inside the message.
 */
const BROKEN_ANSWER_CODES = new Set([
  'ECONNRESET',
  'ZlibError',
  'ProviderHeaderTimeoutError',
  'ProviderResponseStreamError',
]);
const BROKEN_ANSWER_TEXT = /response decompression failed|TimeoutError: The operation timed out/i;

/** What the person reads of a turn that the engine reports as failed. */
export function turnFailure(properties: EngineRecord): MessageFailure {
  const error = engineError(properties);
  // Has to come before `wordingOf`, which would give every 402 the text about missing funds. The
  // bodies are compared character by character, so other spacing in the JSON is no match.
  if (error?.status === 402) {
    if (error.responseBody === DAILY_BUDGET_REFUSAL_BODY) return spentBudget(DAILY_BUDGET_MESSAGE);
    if (error.responseBody === GLOBAL_BUDGET_REFUSAL_BODY) return spentBudget(GLOBAL_BUDGET_MESSAGE);
  }
  return error ? { text: wordingOf(error), detail: detailOf(error) } : { text: UNKNOWN, detail: '' };
}

/**
 * The only failures with `limit` set; they carry no detail.
 */
const spentBudget = (text: string): MessageFailure => ({ text, detail: '', limit: true });

function wordingOf(error: EngineErrorFacts): string {
  const { name, status, responseBody } = error;
  if (error.message.includes(APPLICATION_GONE)) return PROGRAM_ENDED;
  if (error.message.includes(SIGNED_OUT)) return SIGNED_OUT_MEANWHILE;
  if (error.message.includes(NO_SESSION_TOKEN)) return SESSION_EXPIRED;
  // Has to precede the lookup by status: a 400 that says 'maximum context length' would otherwise
  // read as a rejected request.
  if (isContextFull(error)) return CONTEXT_FULL;
  if (status === 403 && responseBody === FORBIDDEN_MODEL_BODY) return MODEL_GONE;
  if (status !== null && status >= 500) return PROVIDER_DOWN;
  // Reached when the 401 was found in a message or body, for instance a 502 whose body names
  // `invalid_api_key`.
  if (status === 401 && error.isProviders) return BAD_KEY;
  // 0 stands in for a missing status and has no entry, so the search goes on to the name.
  return BY_STATUS.get(status ?? 0) ?? BY_NAME.get(name) ?? wordingOfLostConnection(error);
}

function isContextFull({ name, status, message, responseBody }: EngineErrorFacts): boolean {
  if (name === 'ContextOverflowError') return true;
  return CONTEXT_STATUSES.includes(status) && (CONTEXT_TEXT.test(message) || CONTEXT_TEXT.test(responseBody));
}

function wordingOfLostConnection({ status, code, message }: EngineErrorFacts): string {
  // A status proves that somebody answered, so an unlisted one such as 413 is no lost connection.
  if (status !== null) return UNKNOWN;
  if (isServerAway(message)) return NETWORK;
  const isBroken = BROKEN_ANSWER_CODES.has(code) || BROKEN_ANSWER_TEXT.test(message) || isBrokenOff(message);
  return isBroken ? PROVIDER_DOWN : UNKNOWN;
}

/**
 * Name 'APIError' with status 500 and no message gives 'APIError 500'; a message alone stands
 * without a colon.
 */
function detailOf({ name, status, message }: EngineErrorFacts): string {
  const head = [name, status ?? ''].filter((piece) => piece !== '').join(' ');
  return [head, message].filter((piece) => piece !== '').join(': ');
}

/** What is read of the engine's error; a text that it lacks is empty. */
interface EngineErrorFacts {
  readonly name: string;
  readonly message: string;
  /**
   * Not necessarily the HTTP status: it may come from the JSON in the message or from the response
   * body.
   */
  readonly status: number | null;
  /** The server had taken the session by then: it is the provider that refuses. */
  readonly isProviders: boolean;
  readonly responseBody: string;
  readonly code: string;
}

/**
 * Null when the error is no record, for instance a bare string; the caller then shows the general
 * text.
 */
function engineError({ error: value }: EngineRecord): EngineErrorFacts | null {
  const error = recordOf(value);
  if (!error) return null;
  const data = recordOf(error.data);
  const name = textOf(error.name) ?? '';
  const message = textOf(data?.message) ?? '';
  const statusCode = typeof data?.statusCode === 'number' ? data.statusCode : null;
  // Only inside its message, which is JSON then, has an error in the middle of an answer its status.
  const streamed = statusCode === null && name === 'UnknownError' ? jsonObjectIn(message) : null;
  const responseBody = textOf(data?.responseBody) ?? '';
  return {
    name,
    message,
    status: statusCode === null ? streamStatus(streamed) : (lastingTrouble(statusCode, responseBody) ?? statusCode),
    isProviders: statusCode !== 401,
    responseBody,
    code: textOf(recordOf(data?.metadata)?.code) ?? '',
  };
}

/**
 * A refused key and an account without money: waiting helps with neither.
 */
const LASTING = [401, 402];

/** Behind a status that promises to pass, the body may name what doesn't: a refused key, an account without money. */
function lastingTrouble(statusCode: number, responseBody: string): number | null {
  // A 429 whose body says `insufficient_quota` becomes 402, so the person isn't told to wait a
  // minute. A status outside `LASTING` found in the body is ignored, and the original one stays.
  const told = statusCode === 429 || statusCode >= 500 ? streamStatus(jsonObjectIn(responseBody)) : null;
  return told !== null && LASTING.includes(told) ? told : null;
}
