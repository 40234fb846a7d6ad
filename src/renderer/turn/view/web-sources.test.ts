import { expect, test } from 'vitest';
import { call, FAILED } from '../../testing/test-parts.ts';
import { webSources } from './web-sources.ts';

const found = (...results: { url?: unknown; title?: unknown }[]) =>
  call('websearch', {}, { result: JSON.stringify({ results }) });
const fetched = (url: string, result = 'text') => call('webfetch', { url }, { result });
const sources = (...parts: Parameters<typeof webSources>[0]) =>
  webSources(parts).map(({ url, title, host }) => [url, title, host]);

test('a page is listed once, by the address that was found first and the first title', () => {
  expect(
    sources(
      fetched('http://www.a.ru/page/'),
      found(
        { url: 'https://a.ru/page#top', title: ' Первая \n страница ' },
        { url: 'https://a.ru/page', title: 'Другая' },
      ),
      found({ url: 'https://a.ru/page?id=1' }, { url: 'https://a.ru:8443/page', title: '' }),
    ),
  ).toEqual([
    ['http://www.a.ru/page/', 'Первая страница', 'a.ru'],
    ['https://a.ru/page?id=1', 'a.ru/page?id=1', null],
    ['https://a.ru:8443/page', 'a.ru:8443/page', null],
  ]);
});

test('only public web pages are listed', () => {
  const urls = [
    'https://me:secret@a.ru',
    'http://localhost:80/',
    'http://x.localhost./',
    'http://127.1/',
    'http://[::1]/',
  ];
  expect(sources(found(...[...urls, 'ftp://a.ru', 'a.ru', 7].map((url) => ({ url }))))).toEqual([]);
  expect(sources(call('websearch', {}, { ...FAILED, result: '{"results":[{"url":"https://a.ru"}]}' }))).toEqual([]);
});

test('a result that was cut off still names its pages', () => {
  const result = '{"results":[{"title":"x","url":"https://a.ru/","title":"«А» \\"и\\" Б"},{"url":"https://b.ru/","tit';
  expect(sources(call('websearch', {}, { result }))).toEqual([
    ['https://a.ru/', '«А» "и" Б', 'a.ru'],
    ['https://b.ru/', 'b.ru', null],
  ]);
});

test('a result may be text in blocks', () => {
  const result =
    'Title: Первая\r\nURL: https://a.ru/ \r\nТекст\r\n---\r\nTitle:\nURL: https://b.ru\n-----\nText: no\nURL: https://c.ru';
  expect(sources(call('websearch', {}, { result }))).toEqual([
    ['https://a.ru/', 'Первая', 'a.ru'],
    ['https://b.ru', 'b.ru', null],
  ]);
});

test('an opened page is named by its heading, or by its address as one reads it', () => {
  expect(
    sources(
      fetched('https://a.ru', 'Меню\n## Раздел\n#  Цены ##\n# Вторая'),
      fetched('https://ru.wikipedia.org/wiki/%D0%A7%D0%B0%D0%B9%2F1'),
      fetched('https://b.ru/%D0'),
      fetched('https://c.ru', `# ${'я'.repeat(200)}`),
    ).map(([, title]) => title),
  ).toEqual(['Цены', 'ru.wikipedia.org/wiki/Чай%2F1', 'b.ru/%D0', `${'я'.repeat(160)}…`]);
});

test('a hostile page costs no time', () => {
  const start = performance.now();
  sources(fetched('https://a.ru', `# a${' '.repeat(500_000)}b\n${'#'.repeat(500_000)}`));
  expect(performance.now() - start).toBeLessThan(200);
});
