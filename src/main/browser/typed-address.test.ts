import { expect, test } from 'vitest';
import { addressFromInput, addressOrSearch, shortNameAddress } from './typed-address.ts';

test.each([
  [' example.com/a?b=1 ', 'https://example.com/a?b=1'],
  ['http://example.com', 'http://example.com/'],
  ['localhost:8080', 'https://localhost:8080/'],
  ['пример.рф', 'https://xn--e1afmkfd.xn--p1ai/'],
  ['a b', null],
  ['', null],
  ['javascript:alert(1)', null],
  ['file:///etc/passwd', null],
  ['https://user:secret@example.com', null],
  ['user@example.com', null],
])('%j is the address %j', (typed, address) => {
  expect(addressFromInput(typed)).toBe(address);
});

test.each([
  ['Wiki', 'http://wiki/'],
  ['wiki:8080/start?a#b', 'http://wiki:8080/start?a#b'],
  ['build-7', 'http://build-7/'],
  ['1234', null],
  ['0x7f', null],
  ['localhost', null],
  ['wiki.local', null],
  ['-wiki', null],
  ['погода', null],
  ['wiki:80@example.com', null],
])('%j as a name of the local network is %j', (typed, address) => {
  expect(shortNameAddress(typed)).toBe(address);
});

const search = (text: string) => `https://yandex.ru/search/?text=${text}`;

test.each([
  ['wiki', { url: 'http://wiki/', ifUnresolved: search('wiki') }],
  ['example.com', { url: 'https://example.com/', schemeAdded: true }],
  ['localhost', { url: 'https://localhost/', schemeAdded: true }],
  ['[::1]:8080', { url: 'https://[::1]:8080/', schemeAdded: true }],
  ['https://wiki/', { url: 'https://wiki/' }],
  ['погода', { url: search('%D0%BF%D0%BE%D0%B3%D0%BE%D0%B4%D0%B0') }],
  [' a&b c ', { url: search('a%26b%20c') }],
  ['note: buy milk', { url: search('note%3A%20buy%20milk') }],
  ['\ud800 x', { url: search('%EF%BF%BD%20x') }],
  ['javascript:alert(1)', null],
  ['file:///etc/passwd', null],
  ['  ', null],
])('the address bar reads %j', (typed, address) => {
  expect(addressOrSearch(typed)).toEqual(address);
});
