import { expect, test } from 'vitest';
import { listedUrl, maskUrlSecrets, titleWithoutSecrets, urlWithoutSecrets } from './address-secrets.ts';

const HEX_20 = '0123456789abcdef0123';
const MIXED_24 = 'aB3dE5gH7jK9mN1pQ3sT5vW7';
const UUID = '3f2504e0-4f89-11d3-9a0c-0305e82c3301';
const TOKEN = 'eyJhbGciOiJIUzI1NiJ9.eyJzdWIiOiIxIn0';

test.each([
  [
    'a one-time link',
    `https://a.ru/reset/${HEX_20}?user=anna&token=1#x`,
    'https://a.ru/reset/REDACTED?user=anna&token=REDACTED#x',
  ],
  ['a password', 'https://anna:secret@a.ru/', 'https://REDACTED@a.ru/'],
  ['a token without a name', `https://a.ru/?${TOKEN}`, 'https://a.ru/?REDACTED'],
  ['a random value', `https://a.ru/?q=${MIXED_24}`, 'https://a.ru/?q=REDACTED'],
  ['a random segment', `https://a.ru/${MIXED_24}/b`, 'https://a.ru/REDACTED/b'],
  ['a matrix parameter', 'https://a.ru/b;jsessionid=5/c', 'https://a.ru/b;jsessionid=REDACTED/c'],
  ['a fragment of pairs', 'https://a.ru/#access_token=1&lang=ru', 'https://a.ru/#access_token=REDACTED&lang=ru'],
  ['an address in an address', 'https://a.ru/?next=https%3A%2F%2Fb.ru%2F%3Fsid%3D1', 'https://a.ru/?next=REDACTED'],
])('%s is masked', (_, address, masked) => {
  expect(maskUrlSecrets(address)).toBe(masked);
});

test.each([
  'https://a.ru/?code=',
  `https://a.ru/?q=${MIXED_24.slice(0, 19)}`,
  `https://a.ru/items/${'0a1b2c3d'.repeat(4)}`,
  `https://a.ru/a-readable-name-${UUID}`,
  'https://a.ru/Отчёт-за-март?page=2&sort=name',
  'not an address',
])('%s stays as it is', (address) => {
  expect(maskUrlSecrets(address)).toBe(address);
});

test('a long address is listed by its beginning', () => {
  const listed = listedUrl(`https://a.ru/?q=${'слово '.repeat(500)}`);
  expect(listed).toHaveLength(2048 + '…[address cut]'.length);
  expect(listed.endsWith('…[address cut]')).toBe(true);
});

test.each([
  [`https://a.ru/reset/${HEX_20}?page=1`, 'https://a.ru/'],
  ['https://a.ru/b?sid=1&page=2;lang=ru&&token=3#part', 'https://a.ru/b?page=2;lang=ru'],
  ['https://a.ru/b?token=3', 'https://a.ru/b'],
  ['not an address', 'not an address'],
])('%s is kept as %s', (address, kept) => {
  expect(urlWithoutSecrets(address)).toBe(kept);
});

test('a title that repeats a removed secret is dropped', () => {
  const address = 'https://a.ru/page?token=my%20secret';
  expect(titleWithoutSecrets('Your code: my secret', address)).toBe('');
  expect(titleWithoutSecrets('A page', address)).toBe('A page');
});

test('an address made of nothing but marks is read in a moment', () => {
  expect(maskUrlSecrets(`https://a.ru/?a${'?a'.repeat(100_000)}`)).toBe('https://a.ru/?REDACTED');
});
