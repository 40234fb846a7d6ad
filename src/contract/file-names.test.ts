/*
 * Sends names through encoding and decoding together, then feeds ready-made headers to the decoder
 * alone. The two sides differ: encoding repairs a name by stripping, cutting and composing it,
 * while decoding refuses one that is too long or holds a forbidden character.
 */
import { expect, test } from 'vitest';
import { cleanFileName, decodeFileName, encodeFileName } from './file-names.ts';

// In the fourth case the cut at 255 characters leaves a space at the end, which the second trim
// removes, hence 254 letters.
test.each([
  ['Отчёт за май.docx', 'Отчёт за май.docx'],
  [' a+b%20 \n', 'a+b%20'],
  ['📈'.repeat(300), '📈'.repeat(255)],
  [`${'a'.repeat(254)} b`, 'a'.repeat(254)],
  ['invoice\u202exslx.exe', 'invoicexslx.exe'],
  ['re\u0301sume\u0301.txt', 'r\u00e9sum\u00e9.txt'],
  ['\u1f82'.normalize('NFD').repeat(300), '\u1f82'.repeat(255)],
  ['half \ud83d of a pair', 'half \ufffd of a pair'],
  [' \u0000 ', null],
])('the name %j arrives as %j', (name, arrived) => {
  expect(decodeFileName(encodeFileName(name))).toBe(arrived);
});

test.each([
  ['a+b', 'a+b'],
  ['e%CC%81', '\u00e9'],
  ['%20a%20', 'a'],
  [encodeURIComponent('📈'.repeat(255)), '📈'.repeat(255)],
  [encodeURIComponent('📈'.repeat(256)), null],
  ['%E2%82', null],
  ['a%0A', null],
  ['a%E2%80%AEb', null],
  ['%20', null],
  ['', null],
  [undefined, null],
])('the header %s names %s', (header, name) => {
  expect(decodeFileName(header)).toBe(name);
});

test('a name made of accents costs no more than another', () => {
  // These marks stand against their canonical order, so normalising would have to sort the whole
  // run; the text must be cut or refused before that.
  const accents = '\u0315\u0300'.repeat(50_000);
  const start = Date.now();
  cleanFileName(`a${accents}`);
  decodeFileName(`a${accents}`);
  expect(Date.now() - start).toBeLessThan(1000);
});
