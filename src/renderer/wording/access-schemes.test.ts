import { expect, test } from 'vitest';
import {
  type AccessScheme,
  accessOf,
  addedField,
  checkWords,
  field,
  requestPreview,
  sameAccess,
  schemeFromAccess,
  schemeTemplate,
  schemeWarnings,
  targetOf,
} from './access-schemes.ts';

test('the fields of a scheme come back from the server as they were, whatever the order of their keys', () => {
  const fields = [
    field('login', ' Логин ', false, 'basic_user'),
    field('key', 'Ключ', true, 'header', ' X-Key '),
    field('token', 'Токен', true, 'bearer'),
  ];
  expect(addedField('query', [...fields.slice(1), field('field_3', '', true, 'query')])).toMatchObject({
    id: 'field_4',
    target: 'query',
    secret: true,
  });
  const access = accessOf('headers', fields)!;
  expect(access.fields.map(({ destination }) => targetOf(destination))).toEqual([
    { target: 'basic_user', name: '' },
    { target: 'header', name: 'X-Key' },
    { target: 'bearer', name: '' },
  ]);
  const turned = access.fields.map((each) => Object.fromEntries(Object.entries(each).reverse()) as typeof each);
  expect(sameAccess(access, { fields: turned })).toBe(true);
  expect(sameAccess(access, { fields: turned.toReversed() })).toBe(false);
  expect(accessOf('oauth', fields)).toBeNull();
});

test.each(['query', 'bearer', 'headers', 'basic', 'path', 'oauth'] as const)(
  'the scheme %s is known again',
  (scheme) => {
    const fields = schemeTemplate(scheme);
    expect(schemeFromAccess(accessOf(scheme, fields))).toEqual({ scheme, fields });
  },
);

const header = (name: string, label = 'Ключ') => field(name, label, true, 'header', name);

test.each([
  [
    [field('a', '', true, 'header')],
    ['Поле 1: нет подписи, человек не поймёт, что вводить', 'Поле 1: не указано имя заголовка'],
  ],
  [[header('Cookie')], ['Поле «Ключ»: такое имя заголовка не годится']],
  [[header('X-Key'), header('x-key')], ['Два поля идут в один и тот же заголовок']],
  [[field('a', 'Ключ', true, 'path', 'key')], ['В адресе нет метки {key}: ключу некуда подставиться']],
  [[field('a', 'Ключ', true, 'path', 'token')], []],
])('fields that nobody could connect with are told of', (fields, warnings) => {
  expect(schemeWarnings('headers', fields, 'https://crm.example/{token}/mcp')).toEqual(warnings);
});

test.each<[AccessScheme, string, Record<string, string>, string]>([
  ['query', 'https://crm.example/mcp?v=1', { token: 'long secret' }, 'POST https://crm.example/mcp?v=1&token=••••••'],
  ['query', 'https://crm.example/mcp', {}, 'POST https://crm.example/mcp?token=‹значение›'],
  [
    'basic',
    'https://crm.example',
    { login: 'anna' },
    'POST https://crm.example\nAuthorization: Basic base64(anna:‹значение›)',
  ],
  [
    'headers',
    'https://crm.example',
    { client_id: '$& {x}' },
    'POST https://crm.example\nClient-Id: $& {x}\nApi-Key: ‹значение›',
  ],
])('the preview of the scheme %s shows the request without its secrets', (scheme, url, values, preview) => {
  expect(requestPreview(scheme, schemeTemplate(scheme), url, new Map(Object.entries(values)))).toBe(preview);
});

test('a value stands in the address as it was typed', () => {
  const fields = [field('a', 'Отдел', false, 'path', 'team'), field('b', 'Ключ', true, 'path', 'key')];
  const values = new Map([
    ['a', '$&{key}'],
    ['b', 'secret'],
  ]);
  expect(requestPreview('path', fields, 'https://crm.example/{team}/{key}/{team}', values)).toBe(
    'POST https://crm.example/$&{key}/••••••/$&{key}',
  );
});

test.each([
  [{ result: 'ok', tools: 21 }, 'ok', 'Сервис принял запрос и вернул список из 21 инструмента.'],
  [{ result: 'ok', tools: null }, 'ok', 'Сервис принял запрос.'],
  [{ result: 'limited_access', tools: 3 }, 'warn', 'Доступ есть, но у этого ключа мало прав.'],
  [{ result: 'constructor' }, 'bad', 'Сервер ответил не тем — итог проверки не разобрать'],
])('a live check that answers %j', (reply, tone, words) => {
  expect(checkWords(reply)).toEqual({ tone, words });
});
