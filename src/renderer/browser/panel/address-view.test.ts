/*
 * Checks how an address is shown at rest, how it is put for editing, and which connection is
 * claimed for it. The first two also take text that is no address and hand it back whole.
 */
import { expect, test } from 'vitest';
import { addressView, connectionOf, editableAddress } from './address-view.ts';

test.each([
  ['https://example.org/', 'example.org', ''],
  ['http://intranet:8080/a?b#c', 'intranet:8080', '/a?b#c'],
  ['https://ru.example.org/%D0%9B%D0%B5%D1%81', 'ru.example.org', '/Лес'],
  ['https://xn--e1afmkfd.xn--p1ai:81/', 'пример.рф:81', ''],
  // Escapes that would turn the line round, and ones that mean nothing.
  ['https://example.org/%E2%80%AEgpj', 'example.org', '/[U+202E]gpj'],
  ['https://example.org/%FF', 'example.org', '/%FF'],
  ['about:blank', 'about:blank', ''],
  ['no address', 'no address', ''],
])('%s', (address, host, rest) => {
  expect(addressView(address)).toEqual({ host, rest });
});

test('an address in .рф is edited as people write it', () => {
  // Only the host is turned into readable letters: the `xn--` in the path and the escape in the
  // query stay as they are.
  expect(editableAddress('https://xn--e1afmkfd.xn--p1ai/xn--?a=%D0%9B')).toBe('https://пример.рф/xn--?a=%D0%9B');
  expect(editableAddress('no address')).toBe('no address');
});

test.each([
  ['https://a.ru/', null, false, 'secure'],
  ['http://a.ru/', null, false, 'insecure'],
  ['https://a.ru/', 'ERR_NAME_NOT_RESOLVED', false, null],
  ['https://a.ru/', 'ERR_CERT_DATE_INVALID', true, 'untrusted'],
  // The page before vouches for nothing.
  ['https://a.ru/', null, true, null, 'https://b.ru/'],
])(
  '%s with failure %s is said to be connected only when it is',
  (url, failure, certificateUntrusted, connection, asked?: string) => {
    // `asked` is left out altogether in rows without a fifth value, rather than passed as
    // undefined.
    expect(connectionOf({ url, failure, certificateUntrusted, ...(asked && { asked }) })).toBe(connection);
  },
);
