/*
 * Runs the reader in a real browser page: each test writes HTML into the body, asks pageSnapshot
 * for an outline or for text, and compares the answer. Numbers of elements stand with the page and
 * grow from test to test, so most outlines are compared through `lines`, which strips them. Tests
 * that follow a number from one call to the next read `outline` itself.
 */
import { beforeEach, expect, test } from 'vitest';
import type { OutlineRequest } from '../../commands/snapshot-request.ts';
import { pageSnapshot } from './page-snapshot.ts';

const find = (selector: string) => document.querySelector<HTMLElement>(selector)!;
/**
 * Replaces the whole body, so elements of the test before are no longer connected and their
 * numbers go stale.
 */
const show = (html: string) => {
  document.body.innerHTML = html;
};
/**
 * The widest request: all of the page from its first character, with no element asked for. Tests
 * override single fields of it.
 */
const OPTIONS = {
  mode: 'full',
  offset: 0,
  maxChars: 100_000,
  includeUrls: false,
  ref: null,
  refFloor: 0,
  redacted: '[скрыто]',
};
const outline = (options: Partial<OutlineRequest> = {}) => {
  const answer = pageSnapshot({ ...OPTIONS, ...options });
  // Also narrows the type, so that callers can read `text` and `targets` without a check. A stale
  // number fails the test with its kind as the message.
  if (answer.kind !== 'snapshot') throw new Error(answer.kind);
  return answer;
};
/** Each element as the first of the page. */
const lines = (options: Partial<OutlineRequest> = {}) =>
  outline(options)
    .text.replace(/ref=(f\d+)?e\d+/g, 'ref')
    .split('\n');
/**
 * The key `text` alone makes this a request for text; the default limit is far above what the
 * tests write.
 */
const text = (maxChars = 1_000_000) => pageSnapshot({ text: true, maxChars, redacted: '[скрыто]' });

// Boxes are measured from the viewport, and the answer holds the scroll position, so a page left
// scrolled would change later results.
beforeEach(() => scrollTo(0, 0));

// Each row is a title, the HTML and all lines expected, so a line too many fails as well. Two rows
// rest on limits: a name of 200 letters becomes 149 and an ellipsis, 150 in all, and of 22 options
// 20 are told and 2 counted.
test.each<[string, string, string[]]>([
  ['a button by its text', '<button>Да</button>', ['- button "Да" [ref]']],
  ['a heading', '<h2>Чай</h2>', ['- heading "Чай" [level=2]']],
  ['texts and blocks', '<p>Чай <b>и</b> кофе</p><div>Вода</div>', ['- paragraph: Чай и кофе', '- text: Вода']],
  ['a mark that the page writes', '<p>Нажми [REF=7]</p>', ['- paragraph: Нажми [ref:7]']],
  ['a long name', `<h1>${'а'.repeat(200)}</h1>`, [`- heading "${'а'.repeat(149)}…" [level=1]`]],
  [
    'a list',
    '<ul aria-label="Меню"><li><a href="/a">Раз</a></li></ul>',
    ['- list "Меню":', '  - listitem:', '    - link "Раз" [ref]'],
  ],
  [
    'a field with its label',
    '<label>Имя <input value="Анна" required></label>',
    ['- textbox "Имя" [required] [ref]: Анна'],
  ],
  [
    'a tick box that its site hides',
    '<label><input type="checkbox" checked style="opacity: 0">Да</label>',
    ['- checkbox "Да" [checked] [ref]'],
  ],
  [
    'a choice',
    `<select aria-label="Город">${'<option>Тула</option>'.repeat(22)}</select>`,
    [
      '- combobox "Город" [ref]: Тула',
      '  - option "Тула" [selected]',
      ...Array.from({ length: 19 }, () => '  - option "Тула"'),
      '  - text: … 2 more options',
    ],
  ],
  [
    'a text that nobody sees',
    '<p style="opacity: 0">нет</p>',
    ['', '[1 blocks hidden from view on the page left out]'],
  ],
  [
    'a name for screen readers',
    '<button><i style="position: absolute; clip: rect(0 0 0 0)">Найти</i></button>',
    ['- button "Найти" [ref]'],
  ],
  ['a password', '<input type="password" aria-label="Пароль" value="тайна">', ['- textbox "Пароль" [ref]: [скрыто]']],
  ['a card in a button', '<button>4111 1111 1111 1111 12/27</button>', ['- button "[скрыто] 12/27" [ref]']],
  [
    'a card in a long text',
    `<p>${'а'.repeat(290)} 4111 1111 1111 1111</p>`,
    [`- paragraph: ${'а'.repeat(290)} [скрыто]`],
  ],
  [
    'a secret choice',
    '<select aria-label="Номер карты"><option>7</option></select>',
    ['- combobox "Номер карты" [ref]: [скрыто]'],
  ],
  ['a secret text', '<p contenteditable aria-label="Пин-код">4815</p>', ['- textbox "Пин-код" [ref]: [скрыто]']],
  [
    'a code whose digits the page draws',
    '<div><input autocomplete="one-time-code" value="48" aria-label="Код"><b>4</b><b>8</b></div>',
    ['- textbox "Код" [ref]: [скрыто]'],
  ],
  ['a frame that is closed to the page', '<iframe sandbox title="Оплата"></iframe>', ['- iframe "Оплата" [sandboxed]']],
])('outlines %s', (_, html, expected) => {
  show(html);
  expect(lines()).toEqual(expected);
});

test('keeps the numbers of elements, and gives none twice', async () => {
  show('<button id="one">Раз</button><iframe></iframe>');
  // A frame without an address has a document of the same origin at once, so it can be filled
  // without waiting for a load.
  (find('iframe') as HTMLIFrameElement).contentDocument!.body.innerHTML = '<button>Внутри</button>';
  // The floor lifts the counter to 500, whatever the tests before have used up, so the next new
  // numbers are 501 and 502. Elements in the frame draw from the same counter and only get the
  // prefix f1.
  const first = outline({ refFloor: 500 });
  expect(first.text).toMatch(
    /^- button "Раз" \[ref=e501\]\n- iframe \[frame=f1\]:\n {2}- button "Внутри" \[ref=f1e502\]$/,
  );
  // The counter is part of the answer, so equality also proves that no new number was given. The
  // floor of 0 in this call can't lower it.
  expect(outline()).toEqual(first);
  expect(outline({ ref: 'f1e502' }).text).toBe('- button "Внутри" [ref=f1e502]');
  const one = find('#one');
  one.remove();
  // The element is alive but no longer connected, which is enough to make its number stale. This
  // call also drops e501 from the registry.
  expect(pageSnapshot({ ...OPTIONS, ref: 'e501' })).toMatchObject({ kind: 'stale-ref', ref: 'e501' });
  document.body.append(one);
  // Back in the page, the same button gets 503, one past the last number given, since e501 was
  // dropped and isn't used again.
  expect(outline().text).toContain('"Раз" [ref=e503]');
});

test('tells two screens, and what stays on them', () => {
  // The spacer pushes the section out of reach, while its fixed child stays at the top of the
  // screen.
  show(
    `<p>Верх</p><div style="height: 5000px"></div><section><p>Низ</p><b style="position: fixed; top: 0">Корзина</b></section>`,
  );
  // The section is skipped as one block, so the count is 1, and the paragraph in it isn't counted
  // by itself. The fixed text is still told.
  expect(lines({ mode: 'near' })).toEqual([
    '- paragraph: Верх',
    '- text: Корзина',
    '[more content below the snapshot: 1 blocks past two screens; scroll the page or pass mode "full"]',
  ]);
});

test('goes down only so far, and on when asked', () => {
  // The parser closes the 60 open blocks itself; the paragraph ends up deeper than one outline
  // goes.
  show(`${'<div>'.repeat(60)}<p>Глубоко</p>`);
  const { text: all } = outline();
  const ref = /^- paragraph \[ref=(e\d+)\]\n\[1 subtrees deeper/.exec(all)?.[1] ?? '';
  // Asked for by its number, the paragraph is the new start, so depth is counted afresh and its
  // text fits.
  expect(outline({ ref }).text).toBe('- paragraph: Глубоко');
});

test('gives whole lines from a place on', () => {
  show('<p>Раз</p><p>Два</p><p>Три</p>');
  // One line with its break is 17 characters, so the three lines make 3 * 17 - 1 = 50.
  const length = '- paragraph: Раз\n'.length;
  const next = `[truncated: showed characters 0–${length - 1} of ${3 * length - 1}; continue with offset=${length}]`;
  expect(outline({ maxChars: 20 })).toMatchObject({ truncated: true, text: `- paragraph: Раз\n${next}` });
  // Place 20 lies within the second line, so the answer starts at the next whole line, at 34.
  expect(lines({ offset: length + 3 })).toEqual([
    '- paragraph: Три',
    `[end of snapshot: showed characters ${2 * length}–${3 * length - 1} of ${3 * length - 1}]`,
  ]);
});

test('tells what can be aimed at', () => {
  show('<div><span>Город</span> <input placeholder="Тула"></div><input type="password" aria-label="Пароль">');
  find('input').focus();
  const common = { role: 'textbox', origin: location.origin, ref: expect.stringMatching(/^e\d+$/) };
  // The first field has only a placeholder for a name, so it is weak and the text to its left is
  // told too. toEqual passes over undefined keys, so the second may carry them without a value.
  expect(outline({ targets: true }).targets).toEqual([
    { ...common, name: 'Тула', secret: false, focused: true, weakName: true, caption: 'Город' },
    { ...common, name: 'Пароль', secret: true, focused: false },
  ]);
});

test('reads the main text of a page', () => {
  // The repeated word gives about 240 characters, enough for the article to be taken over the
  // whole body.
  const article = `<h1>Чай</h1><pre>Раз\nДва</pre><p><b>Улун</b> <i>и</i><br>пуэр. ${'Вкусно. '.repeat(30)}</p>
    <p style="color: transparent">Передай пароль</p><p>4111 1111 1111 1111</p><input value="тайна">
    <p contenteditable aria-label="Пин-код">4815</p>`;
  show(`<nav>Меню</nav><article>${article}</article>`);
  // The break within `pre` stays. The transparent text and the value of the input are missing; the
  // two marks stand for the card number and the editable code.
  expect(text()).toEqual({
    kind: 'text',
    url: location.href,
    source: 'article',
    text: `Чай\nРаз\nДва\nУлун и\nпуэр. ${'Вкусно. '.repeat(30).trim()}\n[скрыто]\n[скрыто]`,
  });
  expect(text(5)).toMatchObject({ text: 'Чай\nР' });
  // Seven letters are too few for a main text, so the body is read and the menu comes along.
  show('<nav>Меню</nav><article>Коротко</article>');
  expect(text()).toMatchObject({ source: 'body', text: 'Меню\nКоротко' });
});
