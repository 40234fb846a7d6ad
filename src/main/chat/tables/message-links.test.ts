import { expect, test } from 'vitest';
import { linkedFileIds } from './message-links.ts';

const id = (digit: string) => `fil_${digit.repeat(32)}`;
const markdown = (text: string, mime = 'text/markdown') =>
  ({ type: 'file', mime, url: `data:${mime};base64,${Buffer.from(text).toString('base64')}` }) as const;
const document = (files: string) => `<document id="0123456789ab" name="Смета" files="${files}">\nТекст\n</document>`;

test('a message brings along its attached files and those that its documents were made of, each once', () => {
  const parts = [
    { type: 'text', text: document(id('9')) } as const,
    markdown(document(`${id('1')} ${id('2')} ../secret`)),
    markdown(document(id('3')), 'text/plain'),
    markdown(`Начало\n${document(id('4'))}`),
    { type: 'file', mime: 'text/markdown', url: 'https://example.ru/' } as const,
  ];
  expect(linkedFileIds(parts, [id('2'), 'fil_1'])).toEqual([id('2'), id('1')]);
  expect(linkedFileIds(parts)).toEqual([id('1'), id('2')]);
});
