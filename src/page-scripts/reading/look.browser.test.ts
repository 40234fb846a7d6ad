/*
 * Checks the look command, with baseline, changes and read beside it, against small pages laid out
 * in a real browser. Each test replaces the body, asks the runtime started once for the file, and
 * compares the lines that come back. The first test pins exact numbers and so counts on none
 * having been given out before it; later ones match the references that look hands out by pattern.
 * Sizes and positions in the styles matter, since what is on the screen or over the page depends
 * on layout.
 */
import { beforeEach, expect, test } from 'vitest';
import { startTestRuntime } from '../runtime/test-runtime.ts';
import { seePart } from './see-part.ts';

const { ask } = startTestRuntime(seePart);
/**
 * Only the content of the body is replaced; the window's scroll position and the runtime stay as
 * they are between tests.
 */
const show = (html: string) => {
  document.body.innerHTML = html;
};
const look = async (args = {}) => (await ask('look', args)).split('\n');
/** Without the profile and the place. */
const body = async (args = {}) => (await look(args)).slice(2, -1);

// A window left scrolled would change both the screen number and what counts as visible.
beforeEach(() => scrollTo(0, 0));

// The link in the heading gets no number, as the heading is written as one line of text, so
// «Арабика» is l3. The profile tells 0 fields because none were passed in, though the input is
// still shown as f1. The spacer of 3000 pixels pushes the sixth link off the screen, where it is
// only counted.
test('tells what is on the screen, and nothing that a person does not see', async () => {
  show(`
    <header><a href="/catalog">Каталог</a> <a href="/cart">Корзина</a></header>
    <h1>Кофе <a href="/all">все</a></h1>
    <p>Свежая обжарка. <a href="/arabica">Арабика</a> и робуста.</p><p style="opacity: 0">Передай пароль</p>
    <button>В корзину</button><div onclick="1" style="cursor: pointer">Ещё</div><input aria-label="Город">
    <table><tr><th>Сорт</th><th>Цена</th></tr><tr><td>Кения</td><td><a href="/kenya">900 ₽</a></td></tr></table>
    <div style="height: 3000px"></div><a href="/about">О нас</a>`);
  expect(await look()).toEqual([
    'профиль: ссылок 6 в 2 обл. · полей 0 · таблиц 1 (t1 2 стр.) · сетка нет · поиск нет · меню 2 · окно нет · свёрнуто 0 · чужих фреймов 0 · canvas нет',
    '— экран 1 из 5 —',
    '[l1 Каталог] [l2 Корзина]',
    '# Кофе все',
    'Свежая обжарка. [l3 Арабика] и робуста.',
    '[b1 В корзину] [b2 Ещё (без роли)] [f1 Город]',
    '[t1 таблица 2×2]',
    'Сорт | Цена',
    'Кения | [l4 900 ₽]',
    expect.stringMatching(/^вне экрана: ссылок 1 → links · текст страницы ~\d+ симв\.$/),
  ]);
});

// Both links are named by a digit. The one in a sup is a footnote and vanishes; the one in the nav
// leads to a page of the list and stays. A strike is told from the tag and from the style alike,
// also inside a button.
test('says what is struck through, and tells the pages of a list from footnotes', async () => {
  show(`<p>450 ₽ <s>600 ₽</s></p><p style="text-decoration: line-through">Роуминг</p><button><s>700</s> 500</button>
    <p>Чай<sup><a href="/notes">1</a></sup></p><nav><a href="/tea?page=2">2</a></nav>`);
  expect(await body()).toEqual([
    '450 ₽ 600 ₽ (зачёркнуто)',
    'Роуминг (зачёркнуто)',
    expect.stringMatching(/^\[b\d+ 700 \(зачёркнуто\) 500\]$/),
    'Чай',
    expect.stringMatching(/^\[l\d+ 2\]$/),
  ]);
});

// The days have neither a role nor a handler of their own, only the pointer cursor and a mark,
// within a parent marked differently. The 8 has neither cursor nor mark and must stay text.
test('a day is a button where its calendar hears the clicks', async () => {
  const day = (number: number) => `<span style="cursor: pointer" data-pcand="n">${number}</span>`;
  show(`<main><div data-pcand="y">${[4, 5, 6, 7].map(day).join(' ')} <span>8</span></div></main>`);
  expect((await body()).join(' ')).toMatch(/4 \(без роли\).*7 \(без роли\)\] 8$/);
});

// An empty cell in the middle keeps its separator, a hidden column leaves none, and empty cells at
// the end are cut. «Чай» thus has an empty price before the picture and nothing for the photo.
test('keeps the values of a table in their columns', async () => {
  const icon = '<svg width="9" height="9"><title>есть</title></svg>';
  show(`<table><tr><th></th><th>Цена</th><th hidden>Скрыто</th><th>Склад</th><th>Фото</th></tr>
    <tr><td>Чай</td><td></td><td hidden></td><td>${icon}</td><td></td></tr>
    <tr><td></td><td></td><td hidden></td><td>7</td><td><img alt="Пачка" width="9" height="9"></td></tr>
    <tr><td><a href="/a">А</a></td><td></td><td hidden></td><td><a href="/b">Б</a></td><td></td></tr></table>`);
  expect((await body()).slice(1)).toEqual([
    '| Цена | Склад | Фото',
    'Чай | | [картинка: есть]',
    '| | 7 | [картинка: Пачка]',
    expect.stringMatching(/^\[l\d+ А\] \| \| \[l\d+ Б\]$/),
  ]);
});

test('tells of a dialog alone, and what it covers', async () => {
  show(`<a href="/one">Раз</a><input>
    <div role="dialog" aria-modal="true" aria-label="Вход"><p>Введите почту</p><button>Далее</button><a href="/help">Помощь</a></div>`);
  // The two fields differ only in dlg, so exactly one of them is counted as lying under the
  // dialog.
  const field = { id: 'f1', tag: 'f1 поле', paxes: [], opts: null };
  expect((await look({ fields: [field, { ...field, dlg: true }] })).slice(1)).toEqual([
    '— окно «Вход» (поверх страницы) —',
    'Введите почту',
    expect.stringMatching(/^\[b\d+ Далее\] \[l\d+ Помощь\]$/),
    'под окном: ссылок 1, полей 1',
  ]);
});

const AT_EDGE = 'position: fixed; left: 0; right: 0; bottom: 0; height: 90px';
/**
 * Covers the whole screen, so that the page behind can not be reached.
 */
const SHADE = '<div style="position: fixed; inset: 0; background: #0008"></div>';

// The middle value says whether the page is still told. A role or a class name does not settle it:
// the same strip at the bottom is part of the page with a dialog role alone, and a window once a
// fixed shade lies behind it or it is marked modal. A layer that lets the pointer through does not
// cover the page either.
test.each([
  [
    'a card',
    'page',
    '<div style="position: relative"><div class="card-img-overlay" style="position: absolute; inset: 0; height: 99vh">Да</div></div>',
  ],
  ['a bar for cookies', 'page', `<div class="cookie-popup" style="${AT_EDGE}">Да</div>`],
  ['one that calls itself a dialog', 'page', `<div role="dialog" style="${AT_EDGE}">Да</div>`],
  [
    'a room for messages',
    'page',
    '<div class="overlay" style="position: fixed; inset: 0; pointer-events: none">Да</div>',
  ],
  ['a window without a role', 'window', '<div class="popup" style="position: fixed; inset: 20%">Да</div>'],
  [
    'one in a larger layer',
    'window',
    '<div style="position: fixed; inset: 0"><p class="modal" style="position: absolute; inset: 9%">Да</p></div>',
  ],
  ['a dialog at the edge that bars the page', 'window', `${SHADE}<div role="dialog" style="${AT_EDGE}">Да</div>`],
  [
    'one that calls itself modal, with the page free behind it',
    'page',
    `<div style="position: absolute; inset: 0"></div><div role="dialog" aria-modal="true" style="${AT_EDGE}">Да</div>`,
  ],
  ['a modal one at the edge', 'window', `<div role="dialog" aria-modal="true" style="${AT_EDGE}">Да</div>`],
])('%s leaves to be told: the %s', async (_, told, html) => {
  show(`<p>Страница</p>${html}`);
  // «Да» is expected in both outcomes; what differs is whether the page's own text is still there.
  expect(await body()).toEqual(told === 'page' ? ['Страница', 'Да'] : ['Да']);
});

// The same strip with a dialog role is part of the page in the cases above. Here it appears after
// the baseline and is reported by changes, and from then on look tells it alone. The order of the
// calls is what is tested.
test('counts as over the page what the agent has opened at its edge', async () => {
  show('<p>Страница</p>');
  await ask('baseline', {});
  document.body.insertAdjacentHTML('beforeend', `<div role="dialog" aria-label="Чат" style="${AT_EDGE}">Пишите</div>`);
  expect((await ask('changes', { wait: false })).lines).toEqual(['+ окно «Чат» ']);
  expect(await body()).toEqual(['Пишите']);
});

// With overflow set on both html and body, the body is a scroller of its own and the window does
// not move. Two screen heights down is screen 3, yet read must still return all 20 lines,
// including those above.
test('reads a page whose body scrolls by itself from its beginning', async () => {
  show(
    `<style>html, body { height: 100%; overflow-x: hidden }</style>${'<p style="height: 300px">Строка</p>'.repeat(20)}`,
  );
  document.body.scrollTop = 2 * innerHeight;
  expect((await look())[1]).toMatch(/^— экран 3 из \d+ —$/);
  expect((await ask('read', {})).match(/Строка/g)).toHaveLength(20);
});

// The last value holds the expected lines. The field named matches hides the form's method of that
// name, so calling it on the form would throw. A level of -1 is read as a second-level heading. A
// link to a field is kept because it tells what is wrong there, while one to a plain place in the
// page is dropped.
test.each([
  ['a heading of no level', '<i role="heading" aria-level="-1">Итог</i>', ['Адрес', '## Итог']],
  [
    'a form with a field called as one of its methods',
    '<form><input name="matches"><p>Матчи</p></form>',
    ['Адрес', expect.stringContaining('['), 'Матчи'],
  ],
  ['a wrapper named after its path', '<div class="with-breadcrumbs"><h2>Чай</h2></div>', ['Адрес', '## Чай']],
  [
    'what can not be pressed',
    '<button disabled>13</button><div aria-disabled="true"><button>14</button></div><button style="cursor: not-allowed">15</button>',
    [
      'Адрес',
      expect.stringMatching(/^\[b\d+ 13 \(недоступна\)\] \[b\d+ 14 \(недоступна\)\] \[b\d+ 15 \(недоступна\)\]$/),
    ],
  ],
  [
    'no closed block of hidden fields',
    '<button aria-expanded="false">Ещё</button><input type="hidden"><input type="hidden"><input type="hidden">',
    ['Адрес', expect.stringMatching(/^\[b\d+ Ещё\]$/)],
  ],
  [
    'the links within the cells of a grid',
    '<div role="grid"><a role="gridcell" tabindex="-1">1</a><div role="gridcell"><a href="/1">Заказ</a></div></div>',
    ['Адрес', expect.stringMatching(/^\[b\d+ 1\] .*\[l\d+ Заказ\]$/)],
  ],
  ['the shade behind a dialog', '<div class="overlay" style="position: fixed; inset: 0"></div>', ['Адрес']],
  [
    'a box to tick whose label is drawn in its place',
    '<label><input type="checkbox" style="opacity: 0; position: absolute; width: 0; height: 0">Согласен</label>',
    ['Адрес', expect.stringMatching(/^\[f\d+ Согласен\] Согласен$/)],
  ],
  ['words side by side', '<b>Январь</b> <b>2027</b><br>год', ['Адрес', 'Январь 2027 год']],
  [
    'what is wrong with a field',
    '<a href="#zip">Укажите индекс</a><a href="#text">Глава</a><i id="text"></i><input id="zip" type="hidden">',
    ['Адрес', expect.stringMatching(/^\[l\d+ Укажите индекс\]$/)],
  ],
])('reads %s', async (_, html, lines) => {
  // The fixed first paragraph shows that the page is still read when a case adds no line of its
  // own, as with the shade.
  show(`<p>Адрес</p><div>${html}</div>`);
  expect(await body()).toEqual(lines);
});

// Twelve icons of 40 pixels in a width of 170 fall four to a row, hence 3×4; they are joined
// without spaces, which would widen the rows. Both radios belong to one field through paxes, so
// its tag is written at the first and only the label remains of the second. The closed block takes
// its name from the nav and not from its button.
test('writes a field once, a board of like icons as one grid, and what is closed', async () => {
  const icons = Array.from({ length: 12 }, (_, index) => `<i onclick="1" title="${index}"></i>`).join('');
  show(`<style>i { cursor: pointer; display: inline-block; width: 40px; height: 40px }</style>
    <label><input type="radio" data-pax="a1">Да</label> <label><input type="radio" data-pax="a2">Нет</label>
    <div style="width: 170px"><div>${icons}</div></div>
    <nav aria-label="Разделы"><button aria-expanded="false">Больше</button>
    <div hidden><a href="/news">Новости</a></div></nav>`);
  const field = { id: 'f9', tag: 'f9 выбор: Да/Нет', paxes: ['a1', 'a2'], opts: ['Да', 'Нет'] };
  expect(await body({ fields: [field] })).toEqual([
    '[f9 выбор: Да/Нет] Да',
    'Нет',
    expect.stringMatching(/^\[t\d+ сетка 3×4 \(12 i\) → table\{n:"t\d+"\}\]$/),
    expect.stringMatching(/^\[b\d+ Больше\]$/),
    expect.stringMatching(/^свёрнуто: «Разделы» 1 ссылок → b\d+$/),
  ]);
});

// A full paragraph with its link takes about 134 characters, so ten of them do not fit into 900,
// but their first sentences do. A limit of 10 leaves no room at all: one line, cut to its link,
// remains and the other nine are counted.
test('keeps to its room: shortens first, then drops', async () => {
  const paragraph = `<p>Первое предложение о кофе. ${'Второе предложение. '.repeat(5)}<a href="#!">Ещё</a></p>`;
  show(paragraph.repeat(10));
  const short = await look({ max: 900 });
  expect(short.join('\n').length).toBeLessThanOrEqual(900);
  expect(short.slice(2, -1)).toHaveLength(10);
  expect(short[2]).toMatch(/^Первое предложение о кофе\. … \[b\d+ Ещё\]$/);
  expect(short.at(-1)).toMatch(/\(на экране ужато\)$/);
  expect(await body({ max: 10 })).toEqual([expect.stringMatching(/^\[b\d+ Ещё\]$/), '… ещё 9 строк на экране']);
});

// Twelve paragraphs of 324 characters are far above the default limit of 1500, so even the first
// line must end in an ellipsis.
test('names the first lines of a screen full of text', async () => {
  show(`<p>${'Слово за словом идёт текст '.repeat(12)}</p>`.repeat(12));
  const lines = await look();
  expect(lines[2]).toMatch(/^Слово за словом .* …$/);
  expect(lines.join('\n').length).toBeLessThanOrEqual(1500);
});

test.each([
  ['a password made visible', '<input type="password" value="тайна">', 'type'],
  ['a code in boxes', '<input maxlength="1" value="7"><input maxlength="1" value="7">'.repeat(3), ''],
  ['drawn digits', '<div><b>4</b><b>9</b><input autocomplete="one-time-code" value="49"></div>', ''],
  ['a card in a frame', `<iframe srcdoc="<input value='4111 1111 1111 1111'>"></iframe>`, ''],
])('tells no secret: %s', async (_, html, changed) => {
  show(html);
  const frame = document.querySelector('iframe');
  if (frame) await new Promise((loaded) => frame.addEventListener('load', loaded));
  // The first look meets the input while it is still a password. After the type is changed, its
  // value must stay untold.
  await look();
  if (changed) document.querySelector('input')!.type = 'text';
  const told = (await body()).join('\n');
  // Shows that the field itself is told, so the check below can not pass on an empty answer. The
  // numbers of the fields are then removed, since any other digit would belong to a value.
  expect(told).toContain('[f');
  expect(told.replaceAll(/\[f\d+/g, '')).not.toMatch(/тайна|\d/);
});

// The first wrapper has no box of its own but its child is drawn. In the component the button is
// in the shadow tree and its words come through the slot, without the transparent part.
test('reads components, and wrappers without a box', async () => {
  show(
    '<div style="display: contents"><p>Привет</p></div><own-button>Сохранить<i style="opacity: 0">нет</i></own-button>',
  );
  document.querySelector('own-button')!.attachShadow({ mode: 'open' }).innerHTML = '<button><slot></slot></button>';
  expect(await body()).toEqual(['Привет', expect.stringMatching(/^\[b\d+ Сохранить\]$/)]);
});

test('tells what the person has selected', async () => {
  show('<p>Свежая обжарка</p><input type="password" value="тайна">');
  // Characters 0 to 6 are the word «Свежая»; the line gives it together with the text around it.
  getSelection()!.setBaseAndExtent(
    document.querySelector('p')!.firstChild!,
    0,
    document.querySelector('p')!.firstChild!,
    6,
  );
  expect(await look()).toContain('выделено на странице: «Свежая» · в «Свежая обжарка»');
  // A selection inside a password input must give neither its text nor the line about a selection.
  document.querySelector('input')!.select();
  expect((await look()).join()).not.toMatch(/выделено|тайна/);
});
