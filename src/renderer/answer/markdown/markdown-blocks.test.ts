/*
 * Checks how an answer's Markdown is cut into blocks that can be parsed one by one. The splitter
 * hands out blocks grouped in runs, along with the definitions of links. It is called again with
 * the longer text as an answer grows, so the tests compare its later results with a fresh
 * splitter's and with a parse of the whole text.
 */
import { expect, test } from 'vitest';
import { createBlockSplitter } from './markdown-blocks.ts';
import { parseBlocks, readDefinitions } from './parse-markdown.ts';

/**
 * A new splitter for each text, so nothing carries over from an earlier case.
 */
const blocksOf = (text: string) => createBlockSplitter()(text, false).runs.flat();

// Joined with one line break, the blocks give the text again: that is why `Один` keeps one of its
// two breaks.
test.each([
  ['a paragraph after a blank line', 'Один\n\nДва', ['Один\n', 'Два']],
  ['quotes with a blank line between them', '> a\n\n> b', ['> a\n', '> b']],
  [
    'code, also without blank lines around it',
    'Код:\n```\na\n\nb\n```\nи текст',
    ['Код:', '```\na\n\nb\n```', 'и текст'],
  ],
  ['what follows a list that holds code', '- a\n  ```\n  b\n  ```\n\nтекст', ['- a\n  ```\n  b\n  ```\n', 'текст']],
  ['footnotes', 'a[^1]\n\n[^1]: b\n[^2]: c', ['a[^1]\n', '[^1]: b', '[^2]: c']],
])('a block begins with %s', (_what, text, blocks) => {
  expect(blocksOf(text)).toEqual(blocks);
});

// Blank lines alone end no block here. In the second text the backticks after four spaces don't
// close the code, and in the last one the `</details>` within the fence doesn't count.
test.each([
  'Текст\n\n- пункт\n\n- ещё пункт\n\n  его абзац\n\n1. третий',
  '```\na\n\nb\n    ```\n\n> ```\n\nc',
  '$$\na\n\nb',
  'Текст\n\n    код\n\n    ещё код',
  '<!-- a\n\n```\n\nb -->',
  '- a\n  <details>\n\n  b\n\n  </details>\n\n  c\n- d',
  '<details>\n\n```\n</details>\n```\n\n<details>a</details>\n\nb\n</details>',
])('what belongs together stays one block: %j', (text) => {
  expect(blocksOf(text)).toEqual([text]);
});

const ANSWER = `# Ответ
Текст с [ссылкой][1]
и второй строкой

1. Пункт

   \`\`\`js
   код
   \`\`\`
2. Пункт
\`\`\`
a

b
\`\`\`
| a | b |
|---|---|
| 1 | 2 |

> цитата
> - пункт

 ~~~
 код

 ~~~

[1]: https://example.org
`.repeat(8);

// Only type and content are compared, block after block, against one parse of all eight copies.
test('the blocks mean one by one what the whole text means', () => {
  const meaning = (text: string) => parseBlocks(text).map(({ type, content }) => `${type} ${content}`);
  expect(blocksOf(ANSWER).flatMap(meaning)).toEqual(meaning(ANSWER));
});

// `toBe` asks for the very same array, not an equal one; the last two runs are left out, since
// they may still change.
test('a growing text is cut as if it had come at once, and its finished runs stay the same', () => {
  const split = createBlockSplitter();
  let earlier = split('', true);
  // Each copy of the answer is cut in other places.
  for (let length = 1; length <= ANSWER.length; length += 7) {
    const now = split(ANSWER.slice(0, length), true);
    expect(now).toEqual(createBlockSplitter()(ANSWER.slice(0, length), true));
    for (const [index, run] of earlier.runs.slice(0, now.runs.length - 2).entries()) expect(now.runs[index]).toBe(run);
    earlier = now;
  }
  // This text doesn't continue the earlier one, so the same splitter must drop all it had kept.
  expect(split('Другой текст', false).runs).toEqual([['Другой текст']]);
});

// Should `. b` follow, the 2 would go on with the list, and a cut before it would split that list
// in two.
test('a number that may become a list item begins no block yet', () => {
  expect(createBlockSplitter()('1. a\n\n2', true).runs.flat()).toEqual(['1. a\n\n2']);
});

// Each address ends in its link's letter. `e` is missing from the result because a definition
// can't interrupt a paragraph, and `Текст` stands right above it.
test('a link’s address and title may stand on lines of their own', () => {
  const answer = `[a]:
  https://example.org/a
[b]: https://example.org/b
  "Два
  слова"
> [c]:
> https://example.org/c

[^1]: Не ссылка
[d]: https://example.org/d

Текст
[e]: https://example.org/e`;
  const { links } = readDefinitions(createBlockSplitter()(answer, false).definitions, false);
  expect(Object.values(links).map(({ href }) => href.slice(-1))).toEqual(['a', 'b', 'c', 'd']);
});
