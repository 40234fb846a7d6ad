/*
 * Checks the answers to `links`, `look` and `find` against small pages written into
 * `document.body`, each asked through the `ask` of the test runtime. Every test sets the body anew
 * before its first question. Numbers of elements are matched as `\d+`, since the counters go on
 * from one test to the next while the address stays the same.
 */
import { expect, test } from 'vitest';
import { startTestRuntime } from '../runtime/test-runtime.ts';
import { seePart } from './see-part.ts';

const { ask } = startTestRuntime(seePart);

const PAGE = `
  <header><a href="/news">Новости</a><a href="https://other.example/">Партнёр</a></header>
  <h2>Каталог</h2>
  ${Array.from({ length: 50 }, (_, index) => `<a href="/coffee/${index}">Кофе сорт ${index}</a> `).join('')}
  <h2>Помощь</h2><p>Доставка кофе по России. Кофе привозит курьер.</p><a href="/delivery">Доставка и оплата</a>
  <a href="/delivery#time">Сроки доставки</a><a href="#top">Наверх</a><a href="/photo.jpg">Фото</a><a href="/n">[1]</a>
  <button aria-expanded="false">Ещё разделы</button><div id="more" hidden><a href="/wholesale">Оптовый кофе</a></div>
  <input aria-label="Кофе по названию">`;

test('lists where one can go: by areas, of one area, for a goal', async () => {
  document.body.innerHTML = PAGE;
  const [summary, ...areas] = (await ask('links', {})).split('\n');
  // 52 are the 50 sorts, «Новости» and «Доставка и оплата». The four left out are the second
  // address of /delivery, which differs only after the "#", the jump to the top, the photo and the
  // footnote.
  expect(summary).toBe(
    'ссылок 52 в 3 обл. · внешних 1 · свёрнуто 1 в 1 бл. · мусор (якоря, сноски, повторы, картинки) 4',
  );
  expect(areas).toEqual([
    expect.stringMatching(/^шапка \(1\): \[l\d+ Новости\]$/),
    '§ Каталог: 50 → links{area:"Каталог"}',
    expect.stringMatching(/^§ Помощь \(1\): \[l\d+ Доставка и оплата\]$/),
    expect.stringMatching(/^свёрнуто: «Ещё разделы» 1 ссылок → b\d+$/),
    'внешних: 1 → links{area:"внешние"}',
  ]);
  // The area is found although its first letter is written small here.
  const catalogue = await ask('links', { area: 'каталог' });
  expect(catalogue).toMatch(/\n§ Каталог \(50\):\n\[l\d+ Кофе сорт 0\] /);
  expect(Math.max(...catalogue.split('\n').map((line) => line.length))).toBeLessThan(130);
  expect(await ask('links', { area: 'внешние' })).toMatch(/\nшапка \(1\):\n\[l\d+ Партнёр\]$/);
  expect(await ask('links', { area: 'Цены' })).toContain('области «Цены» нет; области: шапка · § Каталог · § Помощь');
  const goal = (await ask('links', { goal: 'оплатить доставку' })).split('\n');
  // The words of the goal and of the link share only their beginnings: «оплатить» and «оплата»,
  // «доставку» and «Доставка».
  expect(goal[1]).toBe('цель «оплатить доставку»: совпало 1');
  expect(goal[2]).toMatch(/^\[l\d+ Доставка и оплата\] · § Помощь · видно$/);
  expect(await ask('links', { goal: 'оптовые цены' })).toMatch(
    /в свёрнутом «Ещё разделы»: «Оптовый кофе» → раскрыть b\d+/,
  );
});

test('knows the pages of a site that has them behind a "#"', async () => {
  document.body.innerHTML = `<a href="#/orders">Заказы</a> <a href="#!/bills">Счета</a> <a href="#inbox">Почта</a>
    <a href="#/orders">Все заказы</a> <a href="#top">Наверх</a> <a href="#%D0%B0">Глава</a><i id="а"></i>`;
  // Three links lead to pages. The other three are left out: a repeated address, the jump to the
  // top, and "#%D0%B0", which decoded is the id of the `<i>`.
  const links = String.raw`\[l\d+ Заказы\] \[l\d+ Счета\] \[l\d+ Почта\]`;
  expect(await ask('links', {})).toMatch(new RegExp(`^ссылок 3 .* 3\n§ начало \\(3\\): ${links}$`));
  expect(await ask('look', {})).toMatch(new RegExp(links));
});

test('finds a phrase that the source breaks over lines', async () => {
  document.body.innerHTML = '<p>Срок поставки\n      составляет <b>10 (десять)\n</b> дней.</p>';
  // The phrase runs over three text nodes and two line breaks, and its brackets and dot must be
  // taken literally.
  expect((await ask('find', { text: 'поставки составляет 10 (десять) дней.' })).text).toMatch(
    /совпадений 1\n1\. текст .* · «Срок поставки составляет 10 \(десять\) дней\.»$/,
  );
});

test('lists the links of a dialog alone', async () => {
  document.body.innerHTML = `${PAGE}<div role="dialog" aria-modal="true"><h2>Вход</h2><a href="/forgot">Забыли пароль?</a></div>`;
  // Asking for an area of the page changes nothing while the dialog is open: what lies under it is
  // only counted.
  expect(await ask('links', { area: 'Каталог' })).toMatch(
    /^окно «Вход» поверх страницы: \[l\d+ Забыли пароль\?\]\nпод окном: ссылок 52$/,
  );
});

test('finds words in names and texts, and says where they are', async () => {
  document.body.innerHTML = PAGE;
  const found = await ask('find', { text: 'привозит  КУРЬЕР' });
  // The heading repeats the request as it was typed, while the search ignores its capitals and
  // double space.
  expect(found).toEqual({
    text: 'find «привозит  КУРЬЕР»: совпадений 1\n1. текст · видно · § Помощь · «Доставка кофе по России. Кофе привозит курьер.»',
    needFields: false,
  });
  // 53 are the 50 sorts, two places in the paragraph and the hidden wholesale link. The input
  // matches too, but without a description it only sets `needFields`.
  expect((await ask('find', { text: 'кофе' })).text).toMatch(
    /совпадений 53\n1\. \[l\d+ Кофе сорт 0\] · видно · § Каталог\n/,
  );
  expect((await ask('find', { text: 'оптовый кофе' })).text).toMatch(/· скрыто в «Ещё разделы» → b\d+ · § Помощь$/);
  expect(await ask('find', { text: 'по названию', kind: 'f' })).toMatchObject({ needFields: true });
  expect(await ask('find', { text: ' ' })).toEqual({ text: '✗ find: нужен text', needFields: false });
  expect((await ask('find', { text: 'молоко' })).text).toBe('find «молоко»: нет совпадений');
});
