/*
 * Hands `turnFailure` errors shaped like the engine's and checks both sides of the result: the
 * Russian text and limit flag meant for the person, and the detail meant for a report. Two helpers
 * build the main shapes, an error with an HTTP status and one whose status hides in its message.
 */
import { expect, test } from 'vitest';
import { turnFailure } from './turn-failure.ts';

/**
 * Only this name together with a missing `statusCode` makes the message be read as JSON.
 */
const streamed = (error: object) => ({ name: 'UnknownError', data: { message: JSON.stringify(error) } });
/**
 * With a status given, the message is not parsed; the body is searched for another status only at
 * 429 and from 500 up.
 */
const refused = (statusCode: number, responseBody = '', message = '') => ({
  name: 'APIError',
  data: { message, statusCode, responseBody },
});

// The fourth column may be left out and then means no limit. Several rows guard near misses: a
// budget body with one space more is no longer the exact refusal and falls to the general text for
// 402; 413 counts as a conversation that is too long only when the message or body says so; a 502
// whose body names a bad key reads as a refused key, while a bare 401 reads as an expired session.
test.each([
  ['the budget of the day', refused(402, '{"error":"daily_budget_exhausted"}'), 'Лимит на сегодня исчерпан', true],
  ['the budget of all', refused(402, '{"error":"global_budget_exhausted"}'), 'Бесплатные мощности', true],
  ['a bill that nobody paid', refused(402, '{"error": "daily_budget_exhausted"}'), 'Сервис ИИ временно недоступен'],
  ['a model that is not allowed', refused(403, '{"error":"forbidden"}'), 'Эта модель больше недоступна'],
  ['a provider that refuses', refused(403, '{"error":"policy"}'), 'Провайдер отказался'],
  ['an expired sign-in', refused(401), 'Сессия истекла'],
  ['a refused key', { name: 'ProviderAuthError', data: {} }, 'Сервер не принял ключ'],
  [
    'a request that is too long',
    refused(400, '', 'This maximum context length is 8192'),
    'Разговор стал слишком длинным',
  ],
  ['the same, told in the body', refused(413, '{"code":"context_length_exceeded"}'), 'Разговор стал слишком длинным'],
  ['the same, found by the engine', { name: 'ContextOverflowError' }, 'Разговор стал слишком длинным'],
  ['a request that is wrong', refused(400, '', 'Invalid tool'), 'Модель отклонила запрос'],
  ['a file that is too large', refused(413), 'Ход завершился с ошибкой'],
  ['too many requests, told in the answer', streamed({ code: 429 }), 'Модель перегружена'],
  ['a provider that broke off', streamed({ error: { code: 503 } }), 'Провайдер модели сейчас не отвечает'],
  ['too many requests, told by a word', streamed({ error: { code: 'rate_limit_exceeded' } }), 'Модель перегружена'],
  ['the same by its kind alone', streamed({ error: { type: 'overloaded_error' } }), 'Провайдер модели сейчас не'],
  ["a key of the provider's that has ended", streamed({ error: { code: 'invalid_api_key' } }), 'Сервер не принял ключ'],
  ['the same, told by the server', refused(502, '{"error":{"code":"invalid_api_key"}}'), 'Сервер не принял ключ'],
  ['a spent quota', refused(429, '{"error":{"type":"insufficient_quota"}}'), 'Сервис ИИ временно недоступен'],
  ['trouble that nobody has named', streamed({ error: { code: null, message: 'Bad luck' } }), 'Ход завершился'],
  ['a provider that is away', refused(502, '', 'fetch failed'), 'Провайдер модели сейчас не отвечает'],
  ['a lost connection', { name: 'UnknownError', data: { message: 'TypeError: Fetch failed' } }, 'Связь прервалась'],
  ['a server that is away', { data: { message: 'Cannot connect to API: connect ECONNREFUSED' } }, 'Связь прервалась'],
  [
    'an answer that broke off',
    { data: { message: 'Connection reset by server: aborted' } },
    'Провайдер модели сейчас не',
  ],
  [
    'the same before its first word',
    { data: { message: 'Cannot connect to API: socket hang up' } },
    'Провайдер модели',
  ],
  ['an answer that can not be unpacked', { data: { metadata: { code: 'ZlibError' } } }, 'Провайдер модели сейчас не'],
  ['a program that ended', { data: { message: 'Error: Orvanta has ended' } }, 'Программа закрылась посреди ответа'],
  [
    'a question without a session',
    { data: { message: 'Orvanta has no session token; sign in again' } },
    'Сессия истекла',
  ],
  ['a word that only holds a code', { data: { message: 'XECONNRESETX' } }, 'Ход завершился с ошибкой'],
  ['an answer cut off', { name: 'MessageOutputLengthError' }, 'Ответ получился слишком длинным'],
  ['a name that every record has', { name: 'constructor' }, 'Ход завершился с ошибкой'],
  ['no record at all', 'broken', 'Ход завершился с ошибкой'],
])('the person reads of %s', (_, error, text, limit = false) => {
  // Only the beginning is compared, so the advice that follows may be reworded freely. The second
  // argument of `expect` prints the whole text when a row fails.
  const failure = turnFailure({ error });
  expect(failure.text.startsWith(text), failure.text).toBe(true);
  expect(failure.limit ?? false).toBe(limit);
});

// Each piece that is missing takes its separator with it: without name and status no colon is left
// in front of the message, and without a message none after the status. No error at all gives an
// empty detail.
test.each([
  [{ name: 'ProviderAuthError', data: { statusCode: 401, message: 'No key' } }, 'ProviderAuthError 401: No key'],
  [{ data: { message: 'No key' } }, 'No key'],
  [{ name: 'APIError', data: { statusCode: 500 } }, 'APIError 500'],
  [undefined, ''],
])('the report of %j says %j', (error, detail) => {
  expect(turnFailure({ error }).detail).toBe(detail);
});
