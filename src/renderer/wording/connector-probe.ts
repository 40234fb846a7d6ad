/*
 * Reads the outcome of the server's trial of a connector and words its failure. The first function
 * takes the code out of the answer, the second turns a code into a sentence; codes without a
 * sentence are shown as they came, so nothing is swallowed.
 */
import { asJsonObject, isJsonObject, ownEntry } from '../../contract/json-object.ts';
import { firstText } from '../../shared/first-text.ts';

/** Why the server couldn't reach a new connector's service; null when it could, or hasn't tried yet. */
export function probeFailureOf(body: unknown): string | null {
  const { probe } = asJsonObject(body);
  // An answer without a trial counts as not tried yet. Any status besides these two, a missing one
  // included, is taken for a failure.
  if (!isJsonObject(probe) || probe.status === 'ok' || probe.status === 'pending') return null;
  // A failure that names no error is still reported, under a code that has words in the table
  // below.
  return firstText(probe.error) ?? 'protocol_error';
}

/**
 * Statuses such as http_502 aren't listed here, as they are matched by their form.
 */
const PROBE_WORDS: Readonly<Record<string, string>> = {
  unreachable: 'Сервис не отвечает: проверьте адрес и что он доступен из сети сервера',
  timeout: 'Сервис не ответил за отведённое время',
  unauthorized: 'Сервис не пустил: ключ не подошёл или его не приняли',
  forbidden: 'Сервис опознал ключ, но не дал прав на это действие — права правятся на его стороне',
  // biome-ignore-start lint/style/useNamingConvention: codes of the server
  oauth_not_configured: 'Личный вход не настроен: нет клиента OAuth',
  oauth_metadata_unavailable: 'Сервис не рассказал, куда вести человека на вход',
  transport_not_supported: 'Такой транспорт сервер не поддерживает',
  transport_not_probed: 'Этот транспорт сервер не проверяет',
  response_too_large: 'Сервис прислал слишком много в ответ',
  outbound_proxy_unreachable: 'Исходящий прокси сервера недоступен',
  upstream_redirect_offsite: 'Сервис перенаправляет на чужой адрес',
  protocol_error: 'Сервис отвечает не по протоколу MCP',
  // biome-ignore-end lint/style/useNamingConvention: as above
};

/** The same for people. */
export function probeWords(code: string): string {
  // The anchors demand exactly three digits: http_502 gives 502, while http_5020 doesn't match and
  // goes on to the table.
  const status = /^http_(\d{3})$/.exec(code)?.[1];
  if (status) return `Сервис ответил ошибкой ${status}`;
  // The own-entry lookup keeps a code such as 'constructor' from finding an inherited member.
  return ownEntry(PROBE_WORDS, code) ?? `Сервис отказал: ${code}`;
}
