import { asJsonObject, isJsonObject, ownEntry } from '../../contract/json-object.ts';
import type { PersonalAccess, PersonalFieldDestination } from '../../contract/personal-access.ts';
import { firstText } from '../../shared/first-text.ts';

/** How a person gets access to a connector. */
export const SCHEME_KINDS = {
  oauth: 'Вход через сервис (OAuth)',
  query: 'Ключ в ссылке',
  bearer: 'Токен (Bearer)',
  headers: 'Заголовки',
  basic: 'Логин и пароль',
  path: 'Ключ внутри адреса',
} as const;

export type AccessScheme = keyof typeof SCHEME_KINDS;

type FieldTarget = 'bearer' | 'basic_user' | 'basic_password' | 'header' | 'query' | 'path';

/** One input that a person fills in. */
export interface SchemeField {
  readonly id: string;
  readonly label: string;
  /** Masked while it is typed. */
  readonly secret: boolean;
  readonly hint: string;
  readonly target: FieldTarget;
  /** Of the header, the query parameter or the label in the address; empty for the others. */
  readonly name: string;
}

export const UNCHECKED_WORDS = 'Поля не проверены';
export const CHECKED_WORDS = 'Поля проверены';
export const CHECK_VALUES_MISSING = 'Введите свои значения в форме «Что увидит человек».';

/** In the preview of a request: a secret value that is filled in, and any that isn't. */
export const MASK = '••••••';
export const EMPTY = '‹значение›';

/** «Поле «Ключ»: не указано имя …». */
export const WHAT = { header: 'заголовка', query: 'параметра', path: 'метки в адресе' } as const;

export function field(id: string, label: string, secret: boolean, target: FieldTarget, name = ''): SchemeField {
  return { id, label, secret, hint: '', target, name };
}

export const multiField = (scheme: AccessScheme) => scheme === 'headers' || scheme === 'query';

/** A further field of a scheme that takes several. */
export function addedField(scheme: AccessScheme, fields: readonly SchemeField[]): SchemeField {
  const taken = new Set(fields.map(({ id }) => id));
  let number = fields.length + 1;
  while (taken.has(`field_${number}`)) number += 1;
  return field(`field_${number}`, '', true, scheme === 'query' ? 'query' : 'header');
}

/** As the server keeps it; null where the person signs in at the service itself. */
export function accessOf(scheme: AccessScheme, fields: readonly SchemeField[]): PersonalAccess | null {
  if (scheme === 'oauth') return null;
  return {
    fields: fields.map(({ id, label, secret, hint, target, name }) => {
      return { id, label: label.trim(), secret, hint: hint.trim(), destination: destinationOf(target, name.trim()) };
    }),
  };
}

function destinationOf(target: FieldTarget, name: string): PersonalFieldDestination {
  if (target === 'bearer') return { kind: 'bearer' };
  if (target === 'basic_user') return { kind: 'basic', part: 'user' };
  if (target === 'basic_password') return { kind: 'basic', part: 'password' };
  return { kind: target, name };
}

export function targetOf(destination: PersonalFieldDestination): Pick<SchemeField, 'target' | 'name'> {
  if (destination.kind === 'bearer') return { target: 'bearer', name: '' };
  if (destination.kind === 'basic') return { target: `basic_${destination.part}`, name: '' };
  return { target: destination.kind, name: destination.name };
}

/** Whatever the order of their keys. */
export const sameAccess = (one: PersonalAccess | null, other: PersonalAccess | null) =>
  canonical(one) === canonical(other);

const canonical = (value: unknown) =>
  JSON.stringify(value, (_key, part: unknown) =>
    isJsonObject(part) ? Object.fromEntries(Object.entries(part).sort(([a], [b]) => (a < b ? -1 : 1))) : part,
  );

/** Why the server couldn't reach a new connector's service; null when it could, or hasn't tried yet. */
export function probeFailureOf(body: unknown): string | null {
  const { probe } = asJsonObject(body);
  if (!isJsonObject(probe) || probe.status === 'ok' || probe.status === 'pending') return null;
  return firstText(probe.error) ?? 'protocol_error';
}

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
  const status = /^http_(\d{3})$/.exec(code)?.[1];
  if (status) return `Сервис ответил ошибкой ${status}`;
  return ownEntry(PROBE_WORDS, code) ?? `Сервис отказал: ${code}`;
}
