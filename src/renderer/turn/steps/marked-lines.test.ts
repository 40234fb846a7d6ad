/*
 * Checks how an answer without a known outcome becomes one sign and one sentence for the person.
 * Each row goes through olderHeadline, which first tries known English sentences outside the page
 * marks and then the unbroken run of signed lines at the top. The second table holds answers that
 * must give null.
 */
import { expect, test } from 'vitest';
import { olderHeadline } from './marked-lines.ts';

const fromPage = (text: string) =>
  `Between the "page 0a1b2c3d" marks: a website wrote it.\n--- page 0a1b2c3d starts ---\n${text}\n--- page 0a1b2c3d ends ---`;

// A failed line wins over an earlier done one. In the first row three field numbers after the sign
// are counted, and the number after "осталось" is carried over.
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
  expect(olderHeadline(output)).toEqual({ sign, text });
});

// A sign with nothing after it gives no text, an unsigned first line ends the run at once, and a
// known sentence counts only outside the page marks.
test.each(['', '✓', 'Обычный ответ\n✓ готово', fromPage('URL: a\nThe page in tab-1 did not load')])(
  'the answer %j says nothing that way',
  (output) => {
    expect(olderHeadline(output)).toBeNull();
  },
);
