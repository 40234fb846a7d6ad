/*
 * Runs the `table`, `commands` and menu requests against HTML put into a real document, and
 * compares the Russian answers almost word for word. Each test writes its page with `show`, then
 * asks; numbers such as t1 or r1 that one answer gives out stay valid for later requests of the
 * same test. The order of requests therefore matters: what is asked first takes the lower numbers.
 * The builders for rows, goods and the board are shared, so a change in their counts changes the
 * expected sizes, too.
 */
import { beforeEach, expect, test } from 'vitest';
import { startTestRuntime } from '../runtime/test-runtime.ts';
import { seePart } from './see-part.ts';

const { ask } = startTestRuntime(seePart);
const show = (html: string) => {
  document.body.innerHTML = html;
};
const table = async (args = {}) => (await ask('table', args)).split('\n');

let pages = 0;
// The tests expect numbering to begin at 1 (t1, r1, b1), so each one gets an address of its own
// instead of carrying on with the numbers of the test before.
beforeEach(() => {
  pages += 1;
  history.pushState(null, '', `?page=${pages}`);
});

/**
 * The attributes go on every row, which is how whole groups get hidden. The name counts from 1 and
 * the second cell from 0: row 120 reads "Чай 120 | 119".
 */
const rows = (count: number, attributes = '') =>
  Array.from({ length: count }, (_, index) => `<tr ${attributes}><td>Чай ${index + 1}</td><td>${index}</td></tr>`).join(
    '',
  );
/**
 * One head row and 120 + 3 + 2 body rows make the 126 of the title. The last five are hidden in
 * two ways, by attribute and by opacity, and both must count as filtered.
 */
const goods = `<table><caption>Товары</caption><thead><tr><th>Имя</th><th>Цена</th></tr></thead>
  <tbody>${rows(120)}${rows(3, 'hidden')}${rows(2, 'style="opacity: 0"')}</tbody></table>`;

// The first answer has 43 lines: title, head, 40 rows and the call for the rest.
test('shows a table in parts, without the rows that a filter hides', async () => {
  show(goods);
  // Index 0 is the head row, so index 2 is "Чай 2", the row that gets the tick.
  document.querySelectorAll('tr')[2]?.classList.add('row-selected');
  const first = await table();
  expect(first).toHaveLength(43);
  expect(first.slice(0, 4)).toEqual([
    '[t1 таблица 126×2 «Товары»] строки 1–40 из 120 (скрыто фильтром 5) · выделено 1',
    '     Имя | Цена',
    '[r1] Чай 1 | 0',
    '[r2] ✓ Чай 2 | 1',
  ]);
  expect(first.at(-1)).toBe('ещё 80 строк → table{n:"t1", from:41}');
  // `from` may come as text, and 100 rows are cut to 40: rows 81–120 follow title and head, and no
  // call for more is left.
  const last = await table({ n: 't1', from: '81', rows: 100 });
  expect(last).toHaveLength(42);
  // Row numbers go by the order in which rows are told, not by their place: the first answer used
  // r1–r40, this one r41–r80, so row 120 is r80.
  expect(last.at(-1)).toBe('[r80] Чай 120 | 119');
});

test('says that a site shows its table in pages', async () => {
  // The pager lies outside the direct parent of the table, so the search has to climb. Page 1 is
  // the active one and must not be offered.
  show(`<div><div><table>${rows(3)}</table></div>
    <ul class="pagination"><li class="active"><a href="/?1">1</a></li><li><a href="/?2">2</a></li></ul></div>`);
  expect((await table()).at(-1)).toBe('на сайте это одна из страниц таблицы, другие: [l1 2]');
});

test('lists several tables, and says what is none', async () => {
  // A single cell doesn't make a table.
  show('<table><tr><td>А</td></tr></table>');
  expect(await table()).toEqual(['таблиц и сеток на странице нет']);
  // The 120 visible rows of the first table push the second below the screen.
  show(`${goods}<table><tr><td>А</td><td>Б</td></tr><tr><td>1</td><td>2</td></tr></table><button>Да</button>`);
  expect(await table()).toEqual([
    'таблиц 2 — выбери номер: table{n:"tK"}',
    '[t1 таблица 126×2 «Товары»] Имя | Цена · видно',
    '[t2 таблица 2×2] А | Б · вне экрана',
  ]);
  // This gives the button the number b1, so that the next request names a known element of the
  // wrong kind; t9 stands for a number that was never given.
  await ask('commands', {});
  expect(await table({ n: 'b1' })).toEqual(['✗ b1 — не таблица и не сетка на этой странице']);
  expect(await table({ n: 't9' })).toEqual(['✗ номера t9 нет на этой странице']);
});

// The nine equal square buttons, three in each row, must not turn the table into a board. They
// have no names, so their column stays empty.
test('reads a table that is built of other elements, whatever its buttons look like', async () => {
  const row = (...cells: string[]) =>
    `<div role="row">${cells.map((cell) => `<div role="gridcell" style="display: inline-block; width: 80px; height: 20px; overflow: hidden">${cell}</div>`).join('')}</div>`;
  const buttons = '<button style="width: 20px; height: 20px"></button>'.repeat(3);
  // Only the first row becomes headings; without them it would count among the rows.
  show(`<div role="grid">${row('Номер', 'Клиент', 'Сумма', '').replaceAll('gridcell', 'columnheader')}
    ${row('Заказ 1', 'Анна', '', buttons)}${row('Заказ 2', 'Пётр', '200 ₽', buttons)}${row('Заказ 3', 'Вера', '300 ₽', buttons)}</div>`);
  expect(await table()).toEqual([
    '[t1 таблица 4×4] строки 1–3 из 3',
    '     Номер | Клиент | Сумма | ',
    '[r1] Заказ 1 | Анна |  | ',
    '[r2] Заказ 2 | Пётр | 200 ₽ | ',
    '[r3] Заказ 3 | Вера | 300 ₽ | ',
  ]);
});

test('tells more of each cell, the fewer rows are asked for', async () => {
  show(`<table>${`<tr><td>Да</td><td>${'слово '.repeat(100)}</td></tr>`.repeat(60)}</table>`);
  // Forty of the 60 rows share the room, which leaves 40 characters for a cell of some 600.
  expect((await table())[1]).toHaveLength('[r1] Да | '.length + 40);
  // A single row has all the room to itself, so its hundred words come through whole.
  expect((await table({ from: 7, rows: 1 }))[1]).toMatch(/^\[r\d+\] Да \| (слово ?){100}$/);
});

const svg = `data:image/svg+xml;base64,${btoa('<svg xmlns="http://www.w3.org/2000/svg"><text>7</text></svg>')}`;
/**
 * Row by row, three to a line: 1 1 2, then picture, svg and an empty cell, then two empty ones and
 * 2.
 */
const looks = ['1', '1', '2', '<img src="/mine.png?1">', `<img src="${svg}">`, '', '', '', '2'];
/**
 * Cells are placed by style alone, without rows in the markup: index 5 gets left 40px and top
 * 20px, the third column of the second row.
 */
const board = (left: string) =>
  `<style>i { position: absolute; width: 20px; height: 20px } img { pointer-events: none }</style>
  <div>${looks
    .map((look, index) => {
      const place = `left: ${(index % 3) * 20}px; top: ${Math.floor(index / 3) * 20}px`;
      return `<i role="button" class="cell" style="${place}" onclick="1">${look}</i>`;
    })
    .join('')}${left}</div>`;

// Signs that can be read stay as they are, the 7 inside the svg included; the picture and the
// empty cells get letters that the legend explains.
test('draws a board, and keeps its signs and numbers', async () => {
  show(`<div role="grid">${board('')}</div>`);
  const picture = [
    '[t1 сетка 3×3 (9 i)] клетки c1–c9 по строкам: номер = c(строка−1)×3+столбец',
    '    1 2 3',
    '  1 1 1 2',
    '  2 A 7 B',
    '  3 B B 2',
    expect.stringMatching(
      /^легенда: 1 = текст «1» ×2 · 2 = текст «2» ×2 · 7 = svg «7» #\w{5} ×1 · A = картинка «mine\.png» \.cell ×1 · B = класс «cell» ×3$/,
    ),
  ];
  expect(await table()).toEqual(picture);
  expect(await table({ n: 't1' })).toEqual(picture);
  // By the formula, row 2 and column 3 give c(2−1)×3+3 = c6, the same cell that is listed here as
  // B.
  expect((await table({ as: 'rows' }))[1]).toBe('строка 2: [c4 A] [c5 7] [c6 B]');
});

test('gives no formula for a board whose numbers have none', async () => {
  show(`<div role="grid">${board('')}</div>`);
  // Asked for first, the commands give out numbers before the board is drawn, and its first line
  // then points to the listing by rows.
  await ask('commands', {});
  expect((await table())[0]).toBe('[t1 сетка 3×3 (9 i)] клетки см. table{n, as:"rows"}');
});

test('lists the commands by their bars, with what they work on', async () => {
  show(`<header><button>Войти</button></header>
    <div role="toolbar"><button>Создать</button><button disabled>Удалить</button><button aria-haspopup="menu"
      aria-expanded="true" aria-controls="more">Ещё</button></div>
    <div id="more" role="menu"><a role="menuitem" href="/archive">В архив</a><button hidden>Нет</button></div>
    <ul role="listbox"><li role="option" aria-selected="true">Заказ 7</li></ul>`);
  expect(await ask('commands', {})).toEqual({
    text: [
      'команды:',
      'панель: [b1 Создать] [b2 Удалить ⚠ (недоступна)] [b3 Ещё · меню]',
      '[l1 В архив ⚠]',
      'выделено: [b4 Заказ 7]',
      '⚠ — меняет данные: только по прямой просьбе пользователя и после проверки выделенного, иначе handoff',
    ].join('\n'),
    menus: [{ ref: 'b3', name: 'Ещё' }],
  });
  // The item keeps the number l1 from the list of commands, and the hidden button is left out here
  // as well.
  expect(await ask('menuItems', { ref: 'b3' })).toEqual({ open: true, items: ['[l1 В архив ⚠]'] });
  expect([await ask('menuOpen', { ref: 'b3' }), await ask('menuOpen', { ref: 'b9' })]).toEqual([true, false]);

  // With a modal dialog open, the answer is about its commands, and its button is listed although
  // no toolbar holds it.
  document.body.insertAdjacentHTML(
    'beforeend',
    '<div role="dialog" aria-modal="true"><h2>Точно?</h2><button>Menubar</button></div>',
  );
  expect((await ask('commands', {})).text.split('\n').slice(0, 2)).toEqual([
    'команды окна «Точно?»:',
    expect.stringMatching(/^поверх страницы «Точно\?»: \[b\d+ Menubar\]$/),
  ]);
});
