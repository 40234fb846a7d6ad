/*
 * Pins down how answerSource prepares the raw text of an answer for the Markdown parser. The first
 * three tables take finished answers: formulas get one form, lookalikes stay and comments go. The
 * last two take growing ones, where a half-written end is held back and an open fence is reported.
 */
import { expect, test } from 'vitest';
import { answerSource } from './answer-source.ts';

// A formula within a line gets double dollars; one that stands by itself gets them on lines of
// their own, each with the quote's sign if it is in a quote. In a list item it stays on its line.
// Double dollars that are never closed are escaped.
test.each([
  ['$x$', '$$x$$'],
  ['$a+b$ и $2x+1$, $3^2$', '$$a+b$$ и $$2x+1$$, $$3^2$$'],
  ['$\\text{цена} = 5$', '$$\\text{цена} = 5$$'],
  ['\\(a\\)', '$$a$$'],
  ['\\[ x \\]', '$$\nx\n$$'],
  ['> \\[x\\]', '> $$\n> x\n> $$'],
  ['- \\[x\\]', '- $$x$$'],
  ['\\[x\\] и дальше', '$$\nx\n$$\n и дальше'],
  ['$$x$$', '$$\nx\n$$'],
  ['$$x = 1', '\\$\\$x = 1'],
  ['\\(a\n  + b\\)', '$$a + b$$'],
  ['\\[ Чистая прибыль \\times 2 \\]', '$$\nЧистая прибыль \\times 2\n$$'],
  ['\\(x_{нач}\\)', '$$x_{нач}$$'],
])('a formula gets the form that the parser knows: %j', (raw, markdown) => {
  expect(answerSource(raw, false)).toEqual({ markdown, heldChars: 0 });
});

// Dollars make no formula when a blank stands just inside them or a letter touches them outside,
// nor around a bare number, name or word. Brackets with a backslash may also hold a placeholder or
// a link.
test.each([
  '$100$',
  '$5 and $10',
  '$user_id$',
  '$цена$',
  '$price$',
  'a$x$',
  '$x$y',
  '$ x$',
  '$x $',
  '\\$x$ и \\\\(a\\\\)',
  '\\(\\)',
  'Уважаемый \\[Имя клиента\\]! Dear \\[Client Name\\]!',
  '\\([сайт](https://example.org/a_b)\\), \\[https://example.org/?a=1\\]',
  '$$x$$ is the value',
  'text $$x$$',
  '`$x$` и ``a`$x$``',
  '[a](x/$y$)',
  '```\n$x$\n```\n',
  '- пункт\n  ~~~\n  \\(a\\)\n  ~~~',
  'Текст:\n\n    $x$\n\n    \\(a\\)',
  '```js\nне закрыт $x$',
])('prices, names, code and links stay as they are: %j', (raw) => {
  expect(answerSource(raw, false)).toEqual({ markdown: raw, heldChars: 0 });
});

// The second case has a fence inside a comment: it goes with the comment and doesn't turn the
// formula after it into code. A comment without an end stays in a finished answer.
test.each([
  ['Да<!-- нет -->, да', 'Да, да'],
  ['<!--\nнет\n\n```\n$x$\n```\n-->\n$x$', '\n$$x$$'],
  ['`<!-- a -->`\n\n    <!-- b -->', '`<!-- a -->`\n\n    <!-- b -->'],
  ['<!-- без конца\n\n$x$', '<!-- без конца\n\n$$x$$'],
])('comments go, but not from code: %j', (raw, markdown) => {
  expect(answerSource(raw, false).markdown).toBe(markdown);
});

// Held back is whatever the next characters could still turn into something else. A price shows at
// once, while a table's header waits until the line below has marks for both columns. Even a
// closed $$x$$ waits, as words after it would leave it plain text.
test.each([
  ['Цена: $', 'Цена: '],
  ['Цена: $5 за штуку', 'Цена: $5 за штуку'],
  ['Строка\\', 'Строка'],
  ['\\(a + b', ''],
  ['где $x + y', 'где '],
  ['где $f(', 'где '],
  ['где $\\text{це', 'где '],
  ['$$x$$', ''],
  ['$$\nx = ', ''],
  ['Да\n``', 'Да\n'],
  ['Да\n```', 'Да\n'],
  ['Да\n```merm', 'Да\n'],
  ['Да\n-', 'Да\n'],
  ['Да\n\n2. ', 'Да\n\n'],
  ['Да\n\n##', 'Да\n\n'],
  ['| a | b |', ''],
  ['| a | b |\n', ''],
  ['| a | b |\n|--', ''],
  ['| a | b |\n|---|:', ''],
  ['| a | b |\n|---|---|', '| a | b |\n|---|---|'],
  ['| a | b |\n|---|---|\n| x', '| a | b |\n|---|---|\n| x'],
  ['| a | b |\n|---|---|\n|', '| a | b |\n|---|---|\n'],
  ['| это не таблица |\nа текст', '| это не таблица |\nа текст'],
  ['[1]: https://exa', ''],
  ['[1]:\nhttps://exa', ''],
  ['[1]: https://example.org\n"Заго', ''],
  ['Уважаемый \\[Имя кли', 'Уважаемый '],
  ['Да <!-- нет', 'Да '],
  ['Да\n\n<detai', 'Да\n\n'],
  ['Да\n\n<details>\n<summ', 'Да\n\n'],
  ['Да\n\n[^1]', 'Да\n\n'],
])('the end of a growing answer shows no half-written marks: %j', (raw, markdown) => {
  // Nothing is lost, only counted: «Цена: $» has 7 characters, 6 are shown and 1 is held.
  expect(answerSource(raw, true)).toEqual({ markdown, heldChars: raw.length - markdown.length });
});

test.each([
  ['```py', '```py'],
  ['```mermaid\n', '```mermaid\n'],
  ['```\nкод\n``', '```\nкод\n'],
])('code that is still open shows, but not the marks that close it: %j', (raw, markdown) => {
  expect(answerSource(raw, true)).toMatchObject({ markdown, openFence: true });
  // The same text as a finished answer comes back whole, even with its two closing ticks, and
  // reports no open fence.
  expect(answerSource(raw, false)).toEqual({ markdown: raw, heldChars: 0 });
});
