/*
 * Turns a tab's failure code into the words and the choices for a page that didn't open.
 * loadProblem sorts the code into a kind, picks a title and a lead from the tables, and puts the
 * host into the lead. The result depends on the arguments alone.
 */
import type { BrowserTab } from '../../../shared/browser-thread.ts';
import { hostOfAddress } from './address-view.ts';

/** Why a page isn't there, in words. */
export interface LoadProblem {
  readonly kind: 'certificate' | 'closed' | 'failed';
  readonly title: string;
  readonly lead: string;
  /** As it stands in the lead; null when it doesn't. */
  readonly host: string | null;
  /** The same address by http, where the site may be had so, and nobody has asked for https; null elsewhere. */
  readonly insecure: string | null;
}

/**
 * The lead is a function because the host is known only when a load fails. Some entries ignore the
 * host, and the result then carries a null host.
 */
type Words = readonly [title: string, lead: (host: string) => string];

const UNREACHABLE: Words = ['Сайт недоступен', (host) => `${host} не отвечает. Попробуйте позже.`];
const OTHERWISE: Words = ['Страница не открылась', (host) => `Не удалось открыть ${host}. Попробуйте ещё раз.`];

/**
 * Keyed by the failure string itself: Chromium's network error names, and 'crashed'. A code
 * without an entry gets the words of OTHERWISE.
 */
const FAILED: Readonly<Record<string, Words>> = {
  ERR_NAME_NOT_RESOLVED: ['Сайт не найден', (host) => `Не удалось найти ${host}. Проверьте адрес.`],
  ERR_INTERNET_DISCONNECTED: [
    'Нет подключения к интернету',
    () => 'Проверьте подключение к сети и попробуйте ещё раз.',
  ],
  ERR_CONNECTION_REFUSED: UNREACHABLE,
  ERR_CONNECTION_TIMED_OUT: UNREACHABLE,
  ERR_CONNECTION_RESET: UNREACHABLE,
  ERR_CONNECTION_CLOSED: UNREACHABLE,
  ERR_ADDRESS_UNREACHABLE: UNREACHABLE,
  ERR_TIMED_OUT: UNREACHABLE,
  ERR_INVALID_AUTH_CREDENTIALS: [
    'Нужны имя и пароль',
    (host) => `${host} спрашивает их в отдельном окне, а здесь его нет. Откройте сайт в своём обычном браузере.`,
  ],
  crashed: ['Страница перестала работать', () => 'Обновите её, чтобы открыть заново.'],
};

const CLOSED: Words = [
  'Адрес закрыт',
  () => 'Браузер Orvanta не открывает адреса этого компьютера, служебные адреса сети и внутренние страницы браузера.',
];

const CERTIFICATE_TITLE = 'Сертификат сайта не удалось проверить';
const HOME_MADE: Words = [
  CERTIFICATE_TITLE,
  (host) =>
    `У ${host} самоподписанный или просроченный сертификат. Во внутренней сети компании так бывает. Открывайте, только если доверяете сайту.`,
];
const SUSPICIOUS: Words = [
  CERTIFICATE_TITLE,
  (host) =>
    `Сертификат ${host} не прошёл проверку. Открывайте, только если доверяете сайту и сети, в которой работаете.`,
];
/**
 * These two get the words of HOME_MADE; other codes that start with ERR_CERT_ get SUSPICIOUS.
 */
const HOME_MADE_CODES = ['ERR_CERT_AUTHORITY_INVALID', 'ERR_CERT_DATE_INVALID'];

/** Https has nothing to do with these. */
const NOT_BY_SCHEME = ['ERR_NAME_NOT_RESOLVED', 'ERR_INTERNET_DISCONNECTED', 'ERR_INVALID_AUTH_CREDENTIALS', 'crashed'];

export function loadProblem(
  failure: string,
  { url, schemeAdded }: Pick<BrowserTab, 'url' | 'schemeAdded'>,
): LoadProblem {
  const host = hostOfAddress(url);
  const kind = failure.startsWith('ERR_CERT_') ? 'certificate' : failure === 'address-closed' ? 'closed' : 'failed';
  const words = {
    certificate: HOME_MADE_CODES.includes(failure) ? HOME_MADE : SUSPICIOUS,
    closed: CLOSED,
    failed: FAILED[failure] ?? OTHERWISE,
  };
  const [title, leadOf] = words[kind];
  const lead = leadOf(host ?? 'сайт');
  // Only a leading https: is replaced, so one further along in the address stays.
  // ERR_CONNECTION_REFUSED with schemeAdded offers the http address; ERR_CERT_DATE_INVALID gives
  // null, as its kind is 'certificate'.
  const insecure =
    schemeAdded && kind === 'failed' && !NOT_BY_SCHEME.includes(failure) ? url.replace(/^https:/, 'http:') : null;
  // A host is returned only if the lead contains it word for word, so a caller can look it up in
  // the text. For ERR_INTERNET_DISCONNECTED the lead names none, and host is null.
  return { kind, title, lead, host: host !== null && lead.includes(host) ? host : null, insecure };
}
