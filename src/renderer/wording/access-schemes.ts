import { asJsonObject, isJsonObject, ownEntry } from '../../contract/json-object.ts';
import {
  type PersonalAccess,
  type PersonalFieldDestination,
  personalFieldDestinationSchema,
} from '../../contract/personal-access.ts';
import { pluralRu } from '../../shared/plural-ru.ts';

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

export const FIELD_TARGETS = ['bearer', 'basic_user', 'basic_password', 'header', 'query', 'path'] as const;
type FieldTarget = (typeof FIELD_TARGETS)[number];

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
const MASK = '••••••';
const EMPTY = '‹значение›';

/** «Поле «Ключ»: не указано имя …». */
const WHAT = { header: 'заголовка', query: 'параметра', path: 'метки в адресе' } as const;

export function field(id: string, label: string, secret: boolean, target: FieldTarget, name = ''): SchemeField {
  return { id, label, secret, hint: '', target, name };
}

/** What each scheme begins with. */
const SCHEME_TEMPLATES: Readonly<Record<AccessScheme, readonly SchemeField[]>> = {
  oauth: [],
  query: [field('token', 'API-токен', true, 'query', 'token')],
  bearer: [field('token', 'Токен', true, 'bearer')],
  headers: [
    field('client_id', 'Client-Id', false, 'header', 'Client-Id'),
    field('api_key', 'API-ключ', true, 'header', 'Api-Key'),
  ],
  basic: [field('login', 'Логин', false, 'basic_user'), field('password', 'Пароль', true, 'basic_password')],
  path: [field('key', 'Ключ', true, 'path', 'key')],
};

export const schemeTemplate = (scheme: AccessScheme) => SCHEME_TEMPLATES[scheme];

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

/** The scheme that a stored access was made with, and its fields. */
export function schemeFromAccess(access: PersonalAccess | null): {
  readonly scheme: AccessScheme;
  readonly fields: readonly SchemeField[];
} {
  if (access === null) return { scheme: 'oauth', fields: [] };
  const kinds = access.fields.map(({ destination }) => destination.kind);
  const mostTelling = (['basic', 'path', 'bearer'] as const).find((kind) => kinds.includes(kind));
  return {
    scheme: mostTelling ?? (kinds.every((kind) => kind === 'query') ? 'query' : 'headers'),
    fields: access.fields.map(({ destination, ...rest }) => ({ ...rest, ...targetOf(destination) })),
  };
}

/** Whatever the order of their keys. */
export const sameAccess = (one: PersonalAccess | null, other: PersonalAccess | null) =>
  canonical(one) === canonical(other);

const canonical = (value: unknown) =>
  JSON.stringify(value, (_key, part: unknown) =>
    isJsonObject(part) ? Object.fromEntries(Object.entries(part).sort(([a], [b]) => (a < b ? -1 : 1))) : part,
  );

/** What keeps people from connecting with these fields. */
export function schemeWarnings(scheme: AccessScheme, fields: readonly SchemeField[], url: string): readonly string[] {
  if (scheme === 'oauth') return [];
  const warnings = fields.flatMap((row, index) => fieldWarnings(row, index + 1, url));
  return [...new Set([...warnings, ...sharedPlaces(fields)])];
}

function fieldWarnings({ label, target, name: typedName }: SchemeField, number: number, url: string): string[] {
  const caption = label.trim();
  const warnings = caption ? [] : [`Поле ${number}: нет подписи, человек не поймёт, что вводить`];
  if (target !== 'header' && target !== 'query' && target !== 'path') return warnings;
  const name = typedName.trim();
  const title = `Поле ${caption ? `«${caption}»` : number}`;
  if (name === '') return [...warnings, `${title}: не указано имя ${WHAT[target]}`];
  if (!personalFieldDestinationSchema.safeParse(destinationOf(target, name)).success) {
    return [...warnings, `${title}: такое имя ${WHAT[target]} не годится`];
  }
  if (target !== 'path' || url.includes(`{${name}}`)) return warnings;
  return [...warnings, `В адресе нет метки {${name}}: ключу некуда подставиться`];
}

const SHARED_PLACES = [
  ['header', 'Два поля идут в один и тот же заголовок'],
  ['query', 'Два поля идут в один и тот же параметр'],
  ['path', 'Две метки в адресе называются одинаково'],
] as const;

function sharedPlaces(fields: readonly SchemeField[]): string[] {
  return SHARED_PLACES.flatMap(([target, warning]) => {
    const names = fields.flatMap((row) => (row.target === target && row.name.trim()) || []);
    const places = new Set(target === 'header' ? names.map((name) => name.toLowerCase()) : names);
    return places.size < names.length ? warning : [];
  });
}

/** What somebody has typed into the fields, by their ids. */
export type SchemeValues = ReadonlyMap<string, string>;

/** The request as it would reach the service, with its secrets masked. */
export function requestPreview(
  scheme: AccessScheme,
  fields: readonly SchemeField[],
  url: string,
  values: SchemeValues,
): string {
  const address = url.trim();
  if (scheme === 'oauth') {
    return `POST ${address}\nAuthorization: Bearer <токен, который выдаёт сам сервис после входа>`;
  }
  const shown = fields.map(({ id, secret, target, name }) => {
    const value = values.get(id)?.trim();
    return { target, name: name.trim(), value: value ? (secret ? MASK : value) : EMPTY };
  });
  const going = (target: FieldTarget) => shown.filter((row) => row.target === target);
  const labels = new Map(going('path').map(({ name, value }) => [name, value]));
  const target = address.replace(/\{([^{}]*)\}/g, (label, name: string) => labels.get(name) ?? label);
  const query = going('query').map(({ name, value }) => `${name}=${value}`);
  const headers = shown.flatMap((row) => {
    if (row.target === 'bearer') return `Authorization: Bearer ${row.value}`;
    return row.target === 'header' ? `${row.name}: ${row.value}` : [];
  });
  const [login, password] = [going('basic_user').at(-1), going('basic_password').at(-1)];
  if (login || password) {
    headers.push(`Authorization: Basic base64(${login?.value ?? EMPTY}:${password?.value ?? EMPTY})`);
  }
  const joined = query.length > 0 ? `${target}${target.includes('?') ? '&' : '?'}${query.join('&')}` : target;
  return [`POST ${joined}`, ...headers].join('\n');
}

export interface CheckOutcome {
  readonly tone: 'ok' | 'warn' | 'bad';
  readonly words: string;
}

const CHECK_OUTCOMES: Readonly<Record<string, CheckOutcome>> = {
  ok: { tone: 'ok', words: 'Сервис принял запрос.' },
  // biome-ignore-start lint/style/useNamingConvention: codes of the server
  limited_access: { tone: 'warn', words: 'Доступ есть, но у этого ключа мало прав.' },
  key_rejected: {
    tone: 'bad',
    words: 'Сервис не принял ключ. Проверьте имя заголовка или параметра и само значение.',
  },
  service_unavailable: { tone: 'bad', words: 'Сервис не отвечает. Проверьте адрес и повторите.' },
  // biome-ignore-end lint/style/useNamingConvention: as above
};

/** What came of a trial with somebody's own values. */
export function checkWords(body: unknown): CheckOutcome {
  const { result, tools } = asJsonObject(body);
  const outcome = typeof result === 'string' && ownEntry(CHECK_OUTCOMES, result);
  if (!outcome) return { tone: 'bad', words: 'Сервер ответил не тем — итог проверки не разобрать' };
  if (outcome.tone !== 'ok' || typeof tools !== 'number') return outcome;
  const listed = pluralRu(tools, ['инструмента', 'инструментов', 'инструментов']);
  return { tone: 'ok', words: `Сервис принял запрос и вернул список из ${tools} ${listed}.` };
}
