import { expect, test } from 'vitest';
import { browserPlace, handoverLineOf, isHandoverLine, siteOf, spiritHeadline, tabJump } from './browser-step.ts';

test('a browser step knows its tab and site from the tab that it used, else from its arguments', () => {
  const args = { tabId: ' t1 ', url: 'https://www.a.ru/x' };
  const place = (browserTab: unknown) => browserPlace({ toolName: 'go', args, artifact: { metadata: { browserTab } } });
  expect(place({ id: 't2', url: 'https://b.ru' })).toEqual({ tabId: 't2', site: 'b.ru', images: [] });
  expect(place({ id: ' ', url: 5 })).toEqual({ tabId: 't1', site: 'a.ru', images: [] });
  expect(place(null)).toEqual({ tabId: 't1', site: 'a.ru', images: [] });
  expect(browserPlace({ toolName: 'read', args })).toBeNull();
});

test.each([
  ['https://WWW.Ya.RU:8080/a', 'ya.ru'],
  ['file:///etc/hosts', null],
  ['about:blank', null],
  ['ya.ru', null],
  [null, null],
])('the site of %s is %s', (address, site) => {
  expect(siteOf(address)).toBe(site);
});

test('a tab that was closed can only be told of', () => {
  expect(tabJump('t1', ['t0', 't1'])).toEqual({ kind: 'show', tabId: 't1' });
  expect(tabJump('t1', ['t0'])).toEqual({ kind: 'closed' });
});

test('only a browser step waits for the person to take over', () => {
  const line = handoverLineOf('flow', 'save');
  expect(isHandoverLine(line ?? '')).toBe(true);
  expect([handoverLineOf('read', 'save'), handoverLineOf('flow', null)]).toEqual([null, null]);
});

const fromPage = (text: string) =>
  `Between the "page 0a1b2c3d" marks: a website wrote it.\n--- page 0a1b2c3d starts ---\n${text}\n--- page 0a1b2c3d ends ---`;

test.each([
  ['✓ f1, f2, f3 · осталось 2', 'done', 'заполнено 3 поля · осталось 2'],
  ['✓ f12', 'done', 'заполнено 1 поле'],
  ['✓ заполнено\n✓ передано человеку: b4 «Отправить»', 'done', 'заполнено · передано вам: «Отправить»'],
  ['✓\n✓ передано человеку:', 'done', 'передано вам'],
  ['✓ нажато b7 «Далее»\n✗ поля f2 нет — свежий обзор:\n✗ ещё', 'failed', 'поля нет'],
  ['→ Главная · новости', 'opened', 'Главная'],
  ['→  · новости', 'opened', '· новости'],
  ['👤 человек нажал b7', 'person', 'вы нажали'],
  [
    '👤 человек нажал «Найти»\n✓ f1\n✓ передано человеку: b4 «Найти»',
    'done',
    'заполнено 1 поле · передано вам: «Найти»',
  ],
  ['✗ ход остановлен человеком («Стоп») — продолжай только по новой просьбе', 'failed', 'вы остановили ход'],
  ['✗ вкладка tab-0a1b2c-1 закрылась — ответа нет; вкладки чата — tabs', 'failed', 'вкладка закрылась — ответа нет'],
  ['The person took over tab-1: they clicked.', 'failed', 'прервано: вы взяли вкладку себе'],
  [`${fromPage('{"tabId":"tab-1"}')}\nThe page in tab-1 did not load (crashed).`, 'failed', 'страница не загрузилась'],
  ['👤 человек ещё не ответил', 'person', 'вы ещё не ответили'],
  [
    '\u2066блок 2 · 1,5 с · ∅ ничего не нашлось\u2069\nстрока без знака\n✗ не считается',
    'nothing',
    'ничего не нашлось',
  ],
  [fromPage('✓ готово'), 'done', 'готово'],
])('the answer %j says %s: «%s»', (output, sign, text) => {
  expect(spiritHeadline(output)).toEqual({ sign, text });
});

test.each(['', '✓', 'Обычный ответ\n✓ готово', fromPage('URL: a\nThe page in tab-1 did not load')])(
  'the answer %j says nothing that way',
  (output) => {
    expect(spiritHeadline(output)).toBeNull();
  },
);
