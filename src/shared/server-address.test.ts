import { expect, test } from 'vitest';
import {
  NO_SERVER,
  parseServerAddress,
  plannedAddressChange,
  recentServers,
  recentServersAfterSwitch,
  resolveServerAddress,
} from './server-address.ts';

const current = { origin: 'https://a.example' };

test.each([
  ['  HTTPS://B.Example:443/ ', 'https://b.example'],
  ['https://b.example:8443?#', 'https://b.example:8443'],
  ['http://LocalHost:4000', 'http://localhost:4000'],
  ['http://[::1]:4000', 'http://[::1]:4000'],
  ['https://орванта.рф', 'https://xn--80aae9bcmr.xn--p1ai'],
])('typing %j changes the server to %s', (text, origin) => {
  expect(plannedAddressChange(current, text)).toEqual({ kind: 'change', origin });
});

test('typing the same server in another way changes nothing', () => {
  expect(plannedAddressChange(current, ' https://A.example:443/')).toEqual({ kind: 'unchanged' });
});

const INSECURE = 'Для внешнего адреса нужен https — по http можно обращаться только к этой машине.';

test.each([
  [' ', 'empty', 'Server address must not be empty', 'Укажите адрес сервера.'],
  [
    'box.example',
    'not_absolute',
    'Server address must be an absolute http or https URL',
    'Это не похоже на адрес. Пример: https://orvanta.example.ru',
  ],
  [
    'ftp://b.example',
    'protocol',
    'Server address must use http or https, got ftp:',
    'Адрес должен начинаться с https:// (или http:// для сервера на этой машине).',
  ],
  [
    'https://me:word@b.example',
    'credentials',
    'Server address must not carry credentials',
    'Адрес не должен содержать имя и пароль.',
  ],
  [
    'https://b.example/api',
    'path',
    'Server address must not carry a path, got /api',
    'Укажите только адрес сервера, без пути после него.',
  ],
  [
    'https://b.example?a=1',
    'query',
    'Server address must not carry a query string',
    'Укажите только адрес сервера, без параметров после «?».',
  ],
  [
    'https://b.example#a',
    'fragment',
    'Server address must not carry a fragment',
    'Укажите только адрес сервера, без «#».',
  ],
  [
    'http://b.example',
    'insecure',
    'Server address must use https for b.example; plain http is allowed only for loopback',
    INSECURE,
  ],
  [
    'http://localhost.b.example',
    'insecure',
    'Server address must use https for localhost.b.example; plain http is allowed only for loopback',
    INSECURE,
  ],
])('%j is refused as %s', (text, reason, message, windowText) => {
  expect(() => parseServerAddress(text)).toThrow(expect.objectContaining({ reason, message }));
  expect(plannedAddressChange(current, text)).toEqual({ kind: 'invalid', message: windowText });
});

test('the environment decides on the server, then the settings, then the build', () => {
  const defaultUrl = 'https://default.example';
  const resolve = (envUrl?: string, storedUrl?: string) =>
    resolveServerAddress({ envUrl, storedUrl, defaultUrl }).origin;
  expect(resolve('https://env.example', 'https://stored.example')).toBe('https://env.example');
  expect(resolve('', 'https://stored.example')).toBe('https://stored.example');
  expect(resolve(undefined, 'http://stored.example')).toBe(defaultUrl);
  expect(resolve()).toBe(defaultUrl);
  expect(resolveServerAddress({})).toBe(NO_SERVER);
  expect(() => resolve('http://env.example', 'https://stored.example')).toThrow('must use https');
});

test('the servers used last are offered, the current one first', () => {
  const [a, b, c, d, e, f, g] = [...'abcdefg'].map((name) => `https://${name}.example`) as [string, ...string[]];
  expect(recentServersAfterSwitch([c, d, e, f, g] as string[], a, b!)).toEqual([b, a, c, d, e]);
  expect(recentServers(['nonsense', `${c}/`, a, c!], a)).toEqual([a, c]);
  expect(recentServersAfterSwitch([], NO_SERVER.origin, a)).toEqual([a]);
});
