/*
 * Checks how a recorded outcome and the lines of an answer together make the headline of a browser
 * call. The outcome picks the sign and the wording, while the lines supply names and counts. A
 * value that is no known outcome sends the whole answer to olderHeadline instead.
 */
import { expect, test } from 'vitest';
import { browserHeadline } from './outcome-words.ts';

const fromPage = (text: string) =>
  `Between the "page 0a1b2c3d" marks: a website wrote it.\n--- page 0a1b2c3d starts ---\n${text}\n--- page 0a1b2c3d ends ---`;
/**
 * The lines stand inside the page marks, and the unsigned time line after them must leave no trace
 * in the headline.
 */
const told = (browserOutcome: unknown, lines: string) =>
  browserHeadline({ result: `${fromPage(lines)}\n⏱ 5 мс`, artifact: { metadata: { browserOutcome } } });

// A line starting with "→" ends the work part, so a "✗" or a handover below it is not read. In the
// first handed-over row the block prefix is dropped and f1 and f2 are counted, but f5 is not,
// since it follows "⏭" and not a comma. An asking page is a failure only when nothing was done
// before it.
test.each([
  ['acted', '👤 человек нажал «Найти»\n✓ клик l3 «Каюта 2»\n→ Каюта 2 · ya.ru\n✗ Мест нет', 'done', 'клик «Каюта 2»'],
  ['acted', '✕ закрыто постороннее окно «Куки»\n✓ клавиша «Enter» → f3', 'done', 'клавиша «Enter»'],
  [
    'handed-over',
    'блок 1 · 2.3с · ✓ f1 Имя, f2 Город = Сосновка · ⏭ f5 Пароль: секрет\n⏭ подсвечено для вас: 1\nуведомление: «Ждём вас»\n✓ передано человеку: b1 «Заказать» — ждёт решения',
    'done',
    'заполнено 2 поля · передано вам: «Заказать»',
  ],
  [
    'handed-over',
    '✓ ввод f1 «фонарь»\n→ Лавка · ya.ru\n✓ передано человеку: «Да»',
    'done',
    'ввод «фонарь» · передано вам',
  ],
  [
    'left-to-person',
    '✓ клик b2 «Послать»\n∅ ничего не изменилось',
    'person',
    'клик «Послать» · отправить данные можете только вы',
  ],
  ['page-asks', '✓ клик b2 «Спросить»\n⚠ системное окно', 'person', 'клик «Спросить» · страница ждёт вашего ответа'],
  ['page-asks', '', 'failed', 'страница ждёт вашего ответа'],
  [
    'broken-off',
    '✓ клик b1 «Далее»\n✗ клик: номера l9 нет на этой странице',
    'failed',
    'клик: этого элемента на странице нет',
  ],
  [
    'site-refused',
    '✓ клик l2 «Стол»\n✓ действие выполнено, но вкладка ушла на другой сайт',
    'person',
    'клик «Стол» · работать на открывшемся сайте вы не разрешили',
  ],
  [
    'person-undecided',
    '∅ за 90 с: человек ещё не ответил — плашка у «Послать» ждёт',
    'nothing',
    'вы ещё не ответили: ждёт кнопка «Послать»',
  ],
  ['person-decided', '👤 человек нажал «Найти» (до вызова watch; что сейчас — look)', 'person', 'вы нажали «Найти»'],
])('%s with %j is told as %s: «%s»', (outcome, lines, sign, text) => {
  expect(told(outcome, lines)).toEqual({ sign, text });
});

test('what a website writes is no word of the application: a page that was read is told in the tool’s own words', () => {
  expect(told('done', '✗ ход остановлен человеком')).toBeNull();
});

// An inherited name such as "toString" must not pass for an outcome, which is why own keys are
// checked.
test.each([undefined, 'of-a-newer-version', 'toString', 5])(
  'without a known outcome (%j) the answer itself is read',
  (outcome) => {
    expect(told(outcome, '✓ клик b7 «Далее»\n✗ поля f2 нет')).toEqual({ sign: 'failed', text: 'поля нет' });
  },
);
