/*
 * Pins how pasted links, blank fields and server codes turn into values and errors, using one
 * plain and one secret field.
 */
import { expect, test } from 'vitest';
import { fromLink, keyFailure, missingField } from './key-values.ts';

const LOGIN = { id: 'login', label: 'Логин', secret: false, hint: '' };
const TOKEN = { id: 'token', label: 'Токен', secret: true, hint: '', linkParam: 'key' };

// Outer spaces and the case of the scheme don't matter, and the value comes out decoded. A blank
// or absent parameter gives null, as does anything but a web link.
test.each([
  [' HTTPS://service.example/?a=1&key=a%2Bb ', 'a+b'],
  ['https://service.example/?key=', null],
  ['https://service.example/?token=abc', null],
  ['ftp://service.example/?key=abc', null],
  ['https://?key=abc', null],
  ['key=abc', null],
])('of %j a field takes %j', (pasted, taken) => {
  expect(fromLink(TOKEN, pasted)).toBe(taken);
  expect(fromLink(LOGIN, pasted)).toBeNull();
});

test('the first empty field is asked for, and a refused key is looked for among the secrets', () => {
  const fields = [LOGIN, TOKEN];
  expect(missingField(fields, { login: 'anna', token: '  ' })?.fieldId).toBe('token');
  expect(missingField(fields, { login: 'anna', token: 'abc' })).toBeNull();
  expect(keyFailure('key_rejected', fields).fieldId).toBe('token');
  // With no secret among the fields, the first one is blamed.
  expect(keyFailure('key_rejected', [LOGIN]).fieldId).toBe('login');
  expect(keyFailure('http_503', fields)).toEqual({ words: 'Сервер ответил ошибкой 503', fieldId: null });
});
