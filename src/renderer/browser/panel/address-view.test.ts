import { expect, test } from 'vitest';
import { addressView } from './address-view.ts';

test.each([
  ['https://example.org/', 'example.org', '', 'secure'],
  ['http://intranet:8080/a?b#c', 'intranet:8080', '/a?b#c', 'insecure'],
  ['https://ru.example.org/%D0%9B%D0%B5%D1%81', 'ru.example.org', '/Лес', 'secure'],
  // Escapes that would turn the line round, and ones that mean nothing.
  ['https://example.org/%E2%80%AEgpj', 'example.org', '/[U+202E]gpj', 'secure'],
  ['https://example.org/%FF', 'example.org', '/%FF', 'secure'],
  ['about:blank', '', 'blank', 'none'],
  ['no address', 'no address', '', 'none'],
])('%s', (address, host, rest, security) => {
  expect(addressView(address)).toEqual({ host, rest, security });
});
