/*
 * Draws answers in a real browser and checks what a reader sees, selects, clicks and copies while
 * the text grows and once it has ended. A test hands Markdown to show, which renders into the
 * current root. Calling it again within a test updates the same component, and that is how
 * streaming is played: longer and longer prefixes with running set, then the whole without it.
 * What the page asks of the main process goes to the fake bridge, whose answers a test sets before
 * it clicks. Page, root, spies and bridge are renewed before each test.
 */
import '../theme.css';
import { flushSync } from 'react-dom';
import { createRoot, type Root } from 'react-dom/client';
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Toaster } from '../kit/toaster.tsx';
import { drawnPhoto } from '../testing/drawn-picture.ts';
import { main } from '../testing/fake-bridge.ts';
import { AnswerMarkdown } from './answer-markdown.tsx';

/**
 * The five formulas counted below are E = mc^2, a, f(x) = 2, x^2 inside the nested table and the
 * sum on its own lines; the dollar before 5 opens none. The last fence is left without an end, so
 * even the whole text finishes in an open block.
 */
const SAMPLE = `## Итоги *квартала*

Уважаемый [Имя], выручка выросла на **12 %**: см. [отчёт](https://example.org/a_(b)?q=1), \`a|b\`, $E = mc^2$, \\(a\\) и $f(x) = 2$ за $5.

1. Продажи
   - Москва, *120 млн*
     - ещё **глубже**

   | Регион | Факт |
   |:---|---:|
   | \`Омск\` | $x^2$ |
2. Закупки

   \`\`\`bash
   npm run report
   \`\`\`

$$
\\sum_{i=1}^{n} x_i
$$

- [x] сверить[^1]
- [ ] обновить

Текст прямо перед таблицей
| a | b | c |
|---|:-:|--:|
| 1 | ~~2~~ | 3 |

> Цитата с [ссылкой][2] для \\[Имя клиента\\],<br>10<sup>**3**</sup> и <u>далее</u><!-- нет -->

<details>
<summary>Как *считали*</summary>

По [отчёту][report].

</details>

2025 — новый год
***

[^1]: Приказ № 12

[2]:
https://example.org
'Заголовок
ссылки'
[report]: https://example.org/report

\`\`\`python
def growth():
    return "\`\`"
`;

let root: Root;

/**
 * flushSync has the DOM changed by the time this returns, so a test may query it on the next line
 * without waiting. What is set in effects or loaded later still needs a poll.
 */
function show(text: string, running = false): void {
  flushSync(() =>
    root.render(
      <>
        <AnswerMarkdown text={text} running={running} status={running ? 'running' : 'complete'} />
        <Toaster />
      </>,
    ),
  );
}

/**
 * Before anything is drawn this is the body, which the test of the wide table uses to add a place
 * of its own.
 */
const answer = () => document.querySelector('.answer') ?? document.body;
/**
 * Blocks sit two levels down, because the answer wraps each run of them in a div.
 */
const blocks = () => Array.from(answer().querySelectorAll(':scope > div > *'), ({ textContent }) => textContent);
/**
 * A mark is a run of Markdown characters with the one character after it, if that is no space: a|b
 * gives "|b", and $5 gives "$5".
 */
const marks = () =>
  blocks()
    .join('\n')
    .match(/[|$`*#~[\]\\]+\S?/g) ?? [];

beforeEach(() => {
  vi.restoreAllMocks();
  main.reset();
  const place = document.createElement('div');
  document.body.replaceChildren(place);
  root = createRoot(place);
});

test('no prefix of an answer shows a mark that the whole doesn’t have, or changes a block above its last', async () => {
  show(SAMPLE);
  await expect.poll(() => answer().querySelectorAll('.katex').length).toBe(5);
  const whole = { blocks: blocks(), marks: marks() };
  // These belong to the text itself: the brackets around the two names, the bar inside inline
  // code, the price and the two backticks in the Python string.
  expect(whole.marks).toEqual(['[И', '],', '|b', '$5', '[И', '],', '``"']);

  // The finished answer gives way to an empty running one, so that the prefixes grow from nothing
  // in the component that is already mounted.
  show('', true);
  for (let length = 1; length <= SAMPLE.length; length += 1) {
    show(SAMPLE.slice(0, length), true);
    const prefix = SAMPLE.slice(Math.max(0, length - 20), length);
    // A prefix may stop between a mark and the character after it, so a lone "$" passes as the
    // start of "$5", while "**" is the start of nothing allowed and fails.
    const wrong = marks().filter((mark) => !whole.marks.some((allowed) => allowed.startsWith(mark)));
    // The last twenty characters stand on both sides of the comparison just to show in a failure
    // where the text was cut.
    expect({ prefix, wrong }).toEqual({ prefix, wrong: [] });
    // The last block may still change its kind or its text, so it is left out; those above it must
    // already read as they do in the whole.
    const above = blocks().slice(0, -1);
    expect({ prefix, above }).toEqual({ prefix, above: whole.blocks.slice(0, above.length) });
  }
});

test('of HTML only a few elements are drawn, with nothing but their names', () => {
  show(`a<BR onclick="fail()">b <sup id="x">**2**</sup> \`<br>\` <u>без конца

<details class="fixed" ontoggle="fail()"><summary>Имя</summary>
Текст</details>

- <details><u onclick="fail()">x</u></details>`);
  const drawn = Array.from(answer().querySelectorAll(':scope > div > *'), ({ outerHTML }) => outerHTML);
  // The u without an end stays as text, attributes are dropped, and a details without a summary
  // gets one of its own.
  expect(drawn).toEqual([
    '<p>a<br>b <sup><strong>2</strong></sup> <code>&lt;br&gt;</code> &lt;u&gt;без конца</p>',
    '<details open=""><summary>Имя</summary><p>Текст</p></details>',
    '<ul><li><details open=""><summary>Подробнее</summary><p><u>x</u></p></details></li></ul>',
  ]);
  // Ten thousand elements nested in each other and never closed must neither throw nor lose the
  // text inside them.
  show(`${'<details><u>'.repeat(5000)}Текст`);
  expect(answer().textContent).toContain('Текст');
});

test('what is selected stays selected while more comes, and after the end', async () => {
  show('Добрый день, Анна', true);
  // The test of fading words below counts on the same wait for earlier words to be no longer
  // fresh, so the selection is also checked after their fade has ended.
  const settle = () => new Promise((resolve) => setTimeout(resolve, 160));
  const words = document.createTreeWalker(answer(), NodeFilter.SHOW_TEXT);
  // The loop has no body: it leaves the walker on the text node that is exactly this word, which
  // relies on the running text giving the word a node of its own.
  while (words.nextNode()?.textContent !== 'день,');
  document.getSelection()?.selectAllChildren(words.currentNode.parentNode ?? document.body);
  // The pieces stop after a word, inside an emphasis that is still open, and just after a new
  // paragraph has begun.
  for (const more of [' Ивановна', ' Ивановна! Ваш *заказ', ' Ивановна! Ваш *заказ* готов.\n\nС']) {
    await settle();
    show(`Добрый день, Анна${more}`, true);
    expect(`${document.getSelection()}`).toBe('день,');
  }
  show('Добрый день, Анна Ивановна! Ваш *заказ* готов.\n\nС уважением');
  await settle();
  expect(`${document.getSelection()}`).toBe('день,');
  expect(blocks()).toEqual(['Добрый день, Анна Ивановна! Ваш заказ готов.', 'С уважением']);
});

test('a long table grows without its finished rows being drawn again', () => {
  const rows = Array.from({ length: 230 }, (_, index) => `| ${index} | \`a\` |\n`);
  const source = `Текст\n| № | Имя |\n|---|---|\n${rows.join('')}`;
  const numbers = () =>
    Array.from(answer().querySelectorAll('td:first-child'), ({ textContent }) => Number(textContent));
  // The lines before the rows and rows 0 to 99 take 1,318 characters, so this cut falls in row
  // 148, right after the first backtick and the a.
  show(source.slice(0, 2000), true);
  const first = answer().querySelector('td');
  // A row with a three-digit number has 14 characters, so 70 more are five rows, and each cut
  // falls at the same place, inside unfinished inline code.
  for (let length = 2000; length < source.length; length += 70) show(source.slice(0, length), true);
  show(`${source}> Цитата`);
  expect(numbers()).toEqual([...rows.keys()]);
  // The very same element, not an equal one: had the first rows been mounted anew, this would
  // fail.
  expect(answer().querySelector('td')).toBe(first);
  expect(answer().querySelector('blockquote')?.textContent).toBe('Цитата');
  // Two header cells mean one header, however many parts the rows are drawn in.
  expect(answer().querySelectorAll('th')).toHaveLength(2);
});

test('HTML and links that lead anywhere else are text', async () => {
  const html = '<img src=x onerror="fail()"> и <b>жирный</b>';
  show(
    `${html}\n\n<script>fail()</script>\n\n[скрипт](javascript:fail()) [файл](file:///etc/passwd) [данные](data:text/html,x) [путь](a/b)`,
  );
  expect(blocks()).toEqual([html, '<script>fail()</script>', 'скрипт файл данные путь']);
  expect(answer().querySelectorAll('a, img, script, b')).toHaveLength(0);
});

test.each([
  'от «__» ______ 20__ г., __.__.20__ и "__"',
  '____/Иванов И.И./ и ____/Петров П.П./',
  '+7 (***) ***-**-45, **.**.1985',
  '2*3*4 = 24, S = a*b*c, x**2 + y**2, (a)*(b)*(c)',
])('gaps to fill in, hidden digits and products keep their marks: %s', (text) => {
  // Real emphasis follows the marks that must stay, so a reader that simply ignored asterisks and
  // underscores would fail too.
  show(`${text}, __**50 %**, «**.env**»__`);
  expect(answer().textContent).toBe(`${text}, 50 %, «.env»`);
});

test('a badge leads where the link around it leads, and nowhere else', async () => {
  main.answers = { browserOpenLinkOutside: () => null };
  show('[![Сборка](https://example.org/badge.svg)](https://example.org/builds)');
  await userEvent.click(page.getByText('Сборка'));
  // The list has one entry, so the click neither opened the badge's own address nor opened the
  // link twice.
  expect(main.received('browserOpenLinkOutside')).toEqual(['https://example.org/builds']);
});

test('a very long table keeps its columns in line, however wide its later rows are', () => {
  const names = Array.from({ length: 420 }, (_, index) => (index < 400 ? 'Стол' : 'Письменный стол'));
  const source = `| № | Имя | Цена |\n|---|---|---:|\n${names.map((name, index) => `| ${index * 5} | ${name} | 1 |\n`).join('')}`;
  for (let length = 2000; length < source.length; length += 500) show(source.slice(0, length), true);
  show(source);
  const rows = Array.from(answer().querySelectorAll('tr'));
  const lefts = (row: Element | undefined) =>
    Array.from(row?.children ?? [], (cell) => cell.getBoundingClientRect().left);
  expect(rows).toHaveLength(421);
  expect(lefts(rows.at(-1))).toEqual(lefts(rows[0]));
  // With the header there are 421 rows, so the thirtieth from the end is data row 390, which still
  // has the short name. Equal heights mean that the long name did not wrap.
  expect(rows.at(-1)?.offsetHeight).toBe(rows.at(-30)?.offsetHeight);
});

test('once it is complete, a wide table has the whole line, and who reads in it keeps their place', () => {
  const text = 'Покупатель оплачивает товар в течение 30 календарных дней с даты подписания накладной';
  const row = `| 4.2 | 1 235 млн ₽ | ${text} | ${text} | ${text} |\n`;
  const table = `| № | Сумма | Наша | Их | Итог |\n|---|---:|---|---|---|\n${row.repeat(20)}`;
  const place = answer().appendChild(document.createElement('div'));
  place.style.cssText = 'width: 44rem; height: 20rem; overflow-y: auto';
  // From here show draws into the scrolling place instead of the root that was made before the
  // test.
  root = createRoot(place);
  show(table, true);
  place.scrollTop = 1000;
  const cells = () => Array.from(place.querySelectorAll('td'), (cell) => cell.getBoundingClientRect());
  // The first cell whose lower edge is below the top of the place is the one being read; cells
  // above it are out of view.
  const read = cells().findIndex(({ bottom }) => bottom > place.getBoundingClientRect().top);
  const { top, height } = cells()[read]!;
  show(table);
  expect(cells()[read]?.height).toBeLessThan(height);
  // The rows above get lower as well when the columns widen, so without a correction of the scroll
  // position this cell would move up by all they lost.
  expect(Math.abs(cells()[read]!.top - top)).toBeLessThan(2);
  const scrolled = place.querySelector('.answer-table > div')!;
  expect(scrolled.scrollWidth).toBe(scrolled.clientWidth);
  expect(scrolled.clientWidth).toBeGreaterThan(answer().clientWidth - 4);
});

test('a web link opens outside, and a cell link in Excel, which may refuse', async () => {
  main.answers = {
    browserOpenLinkOutside: () => null,
    officeGoToCell: () => ({ ok: false, reason: 'Книга закрыта.' }),
  };
  // The scheme in capitals must be recognised, and the address is passed on as it was written. The
  // sheet's name is percent-encoded in the link and arrives decoded.
  show('[сайт](HTTPS://example.org/) и [ячейки](#excel-cell/Book.xlsx/%D0%9B%D0%B8%D1%81%D1%821/A1:C10)');
  await userEvent.click(page.getByRole('link', { name: 'сайт' }));
  expect(main.received('browserOpenLinkOutside')).toEqual(['HTTPS://example.org/']);
  const cells = page.getByRole('link', { name: 'ячейки' });
  await expect.element(cells).toHaveAttribute('title', 'Показать в Excel: Лист1!A1:C10');
  await userEvent.click(cells);
  expect(main.received('officeGoToCell')).toEqual([{ book: 'Book.xlsx', sheet: 'Лист1', range: 'A1:C10' }]);
  // The refusal is shown by the Toaster that show draws next to the answer.
  await expect.element(page.getByText('Книга закрыта.')).toBeVisible();
});

test('a table can be copied once the answer has ended, for spreadsheets and for documents', async () => {
  const write = vi.spyOn(navigator.clipboard, 'write').mockResolvedValue();
  const table =
    '| Имя | Знак |\n|---|---|\n| **a** | a<b & c |\n| $10^3$ | 120[^1] |\n| 10<sup>3</sup> | раз<br>два |\n\n[^1]: Без НДС';
  const copy = page.getByRole('button', { name: 'Копировать таблицу' });
  show(table, true);
  await expect.element(copy).toBeDisabled();
  show(table);
  await userEvent.click(copy);
  // The first call's first argument is a list of clipboard items, of which this is the first.
  const item = write.mock.calls[0]?.[0][0];
  const copied = async (type: string) => (await item?.getType(type))?.text();
  // Cells are parted by tabs and rows by line breaks, so a br inside a cell becomes a space. The
  // footnote's mark is left out, and both ways of writing a power come out as 10^3.
  expect(await copied('text/plain')).toBe('Имя\tЗнак\na\ta<b & c\n10^3\t120\n10^3\tраз два');
  expect(await copied('text/html')).toBe(
    '<table><thead><tr><th>Имя</th><th>Знак</th></tr></thead><tbody><tr><td>a</td><td>a&lt;b &amp; c</td></tr><tr><td>10^3</td><td>120</td></tr><tr><td>10^3</td><td>раз два</td></tr></tbody></table>',
  );
});

test('code gets its colours before one scrolls to it, and is copied as it was written', async () => {
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  // The place is made so low that the code starts below what can be seen, and nothing here scrolls
  // to it before the colours are expected.
  document.body.firstElementChild?.setAttribute('style', 'height: 100px; overflow: auto');
  show(`${'Абзац\n\n'.repeat(3)}\`\`\`python\nreturn 1  # *раз*\n\`\`\``);
  // The space belongs to the keyword's piece, because the code reader adds blank text to the piece
  // before it.
  await expect.poll(() => answer().querySelector('.text-code-keyword')?.textContent).toBe('return ');
  await userEvent.click(page.getByRole('button', { name: 'Копировать' }));
  expect(write).toHaveBeenCalledWith('return 1  # *раз*');
});

test('code that is wider than its place can be scrolled by the keyboard, and is no stop on its way otherwise', async () => {
  show(`\`\`\`text\n${'длинная строка '.repeat(99)}\n\`\`\`\n\n\`\`\`text\nстрока\n\`\`\``);
  const stops = () => Array.from(answer().querySelectorAll('pre'), ({ tabIndex }) => tabIndex);
  await expect.poll(stops).toEqual([0, -1]);
});

test('fresh words fade in, unless the person wants fewer movements', async () => {
  const fresh = () => Array.from(answer().querySelectorAll('[data-answer-word]'), ({ textContent }) => textContent);
  show('Добрый `день`,', true);
  // Inline code is no fresh word, so what is left of it are the word before it and the comma after
  // it.
  expect(fresh()).toEqual(['Добрый', ',']);
  await new Promise((resolve) => setTimeout(resolve, 160));
  show('Добрый `день`, Анна', true);
  expect(fresh()).toEqual(['Анна']);
  show('Добрый `день`, Анна');
  // The answer has ended, but its last word is still fading and keeps its mark until the fade is
  // over.
  expect(fresh()).toEqual(['Анна']);
  await expect.poll(fresh).toEqual([]);

  // From here any media query matches, the one for reduced motion among them.
  vi.spyOn(MediaQueryList.prototype, 'matches', 'get').mockReturnValue(true);
  show('Добрый `день`, Анна Ивановна', true);
  expect(fresh()).toEqual([]);
});

test('a picture has its place before all of it has come, and stays there while the answer goes on', async () => {
  // The camera was held upright.
  const photo = drawnPhoto(1600, 1200, 6);
  const source = `Вот:\n\n![Снимок](${photo})`;
  const frame = () => answer().querySelector('.answer-picture');
  const box = () => frame()?.getBoundingClientRect().toJSON();
  show(source.slice(0, 5000), true);
  const place = box();
  // 192 to 256 is 3 to 4, like 1200 to 1600: the place is already upright when the first 5,000
  // characters are there.
  expect(place).toMatchObject({ width: 192, height: 256 });
  expect(frame()?.querySelector('img')).toBeNull();
  show(source, true);
  expect(box()).toEqual(place);
  const image = frame()?.querySelector('img');
  await expect.poll(() => image?.naturalHeight).toBe(1600);
  show(`${source}\n\nИтог`);
  expect(box()).toEqual(place);
  // It is the same element, so the end of the answer does not make the browser load the picture
  // again.
  expect(frame()?.querySelector('img')).toBe(image);

  // The same cut text in an answer that has ended: no more will come, so a notice takes the
  // picture's place.
  show(source.slice(0, 5000));
  expect(blocks()).toEqual(['Вот:', 'Картинка недоступна']);
  const code = `![Снимок](${photo})`;
  show(`\`\`\`md\n${code}\n\`\`\`\n\n\`${code}\` и [это](${photo})`);
  // Comparing first and expecting true keeps the long data address out of the failure message.
  expect(answer().querySelector('pre')?.textContent === `${code}\n`).toBe(true);
  expect(answer().querySelector('p')?.textContent === `${code} и это`).toBe(true);
});

test('a picture from the web is fetched by nobody until the person asks for it', async () => {
  show('![фото](https://example.org/x.png?secret)');
  await expect.element(page.getByRole('link', { name: 'фото' })).toBeVisible();
  // An img element would make the browser fetch the address at once, so its absence is what
  // matters.
  expect(answer().querySelectorAll('img')).toHaveLength(0);
});
