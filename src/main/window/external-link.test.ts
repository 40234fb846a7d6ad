import { expect, test } from 'vitest';
import { externalLinkTarget } from './external-link.ts';

test.each([
  ['https://example.com/a?b=c#d', 'https://example.com/a?b=c#d'],
  ['HTTP://Пример.рф', 'http://xn--e1afmkfd.xn--p1ai/'],
  ['http://8.8.8.8:80/', 'http://8.8.8.8/'],
  [
    'mailto:anna@example.org,boris@мир.рф?subject=x&attach=/etc/passwd',
    'mailto:anna@example.org,boris@xn--h1ahn.xn--p1ai',
  ],
  ["mailto:o'neil+work@example.org", "mailto:o'neil+work@example.org"],
])('%s opens outside', (address, target) => {
  expect(externalLinkTarget(address)).toBe(target);
});

test.each([
  'https://name:secret@example.com/',
  'https://orvanta.app/notes.md',
  'file:///etc/passwd',
  'javascript:alert(1)',
  'notes.md',
  ...['localhost', 'app.localhost', 'localhost.', '127.0.0.2:80', '0.0.0.0', '127.1', '2130706433'].map(toAddress),
  ...['[::1]', '[::]', '[::7f00:1]', '[::ffff:127.0.0.1]', '[::ffff:7f00:1]'].map(toAddress),
  'mailto:',
  'mailto:@example.org',
  'mailto:anna',
  'mailto:an na@example.org',
  'mailto:anna@example.org,',
  'mailto:anna@exam%2Fple.org',
  'mailto:anna@%FF',
])('%s opens nowhere', (address) => {
  expect(externalLinkTarget(address)).toBeNull();
});

function toAddress(host: string): string {
  return `http://${host}/`;
}
