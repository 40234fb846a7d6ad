/*
 * Feeds raw history entries to `threadMarkdown` and compares the text that comes out. The small
 * builders make entries in the engine's form, and `exported` fixes everything else, so the results
 * don't hang on the clock.
 */
import { expect, test } from 'vitest';
import { threadMarkdown } from './thread-markdown.ts';

const NOON = Date.UTC(2025, 2, 7, 12);
const written = (text: string) => ({ type: 'text', text });
const called = (tool: string, input: object, state: object) => ({
  ...{ type: 'tool', tool, callID: `${tool}-${JSON.stringify(input)}` },
  state: { input, ...state },
});
const done = (output: string, metadata = {}) => ({ status: 'completed', output, metadata });

/**
 * Gives each entry of this file an id of its own, across tests too.
 */
let entries = 0;
const entry = (info: object, ...parts: object[]) => {
  entries += 1;
  // `info` is spread last, so a test can replace the times: one without `completed` makes an
  // unfinished answer.
  return { info: { id: `message-${entries}`, time: { created: NOON, completed: NOON + 65_000 }, ...info }, parts };
};
const asked = (...parts: object[]) => entry({ role: 'user' }, ...parts);
const answered = (info: object, ...parts: object[]) => entry({ role: 'assistant', modelID: 'm1', ...info }, ...parts);

/**
 * The asterisks in the title and the underscore in the model's name must come out escaped. `m2`
 * has no name here and is shown by its id.
 */
const exported = (raw: readonly unknown[], running = false) =>
  threadMarkdown({
    title: 'Отчёт *за март*',
    raw,
    modelNames: new Map([['m1', 'Пробная_модель']]),
    connectors: [],
    exportedAt: NOON,
    running,
  });

// Among the edge cases are code left open before an attachment, a question with an empty list of
// answers, a blank question, a message that is nothing but a file, and a last question without an
// answer.
test('a chat reads as a document: who said what, which steps were made, and how it ended', async () => {
  const questions = [{ question: 'Какой месяц?' }, { question: 'Кому?' }, { question: ' ' }];
  const chat = [
    asked(written('Сверь **отчёт**\n\n```\nа | б'), {
      ...{ type: 'file', mime: 'text/plain', filename: 'план [1].txt', url: 'data:text/plain;base64,0JA=' },
    }),
    answered(
      {},
      { type: 'reasoning', text: 'Подумаю' },
      written('\nСмотрю файлы. '),
      called('read', { filePath: 'план_1.md' }, done('1')),
      called('question', { questions }, done('', { answers: [['Март', 'Апрель'], []] })),
      called('task', { description: 'Свести' }, done('<task_result>\n\n## Сошлось\nВсё</task_result>')),
      called('task', { description: 'Послать' }, { status: 'error', error: 'Error: нет сети' }),
      called('skill', { name: 'mail' }, { status: 'error', error: 'Skill "mail" not found' }),
      written('Готово.'),
    ),
    asked({ type: 'file', mime: 'image/png', filename: 'схема.png', url: 'data:image/png;base64,AA==' }),
    answered(
      { modelID: 'm2', error: { name: 'MessageAbortedError' } },
      written('Вот код:\n\n~~~~js\nconst fence = `\n~~~\n```'),
    ),
    asked(written('Дальше')),
  ];
  await expect(exported(chat)).toMatchFileSnapshot('sample-chat.txt');
});

test.each([
  ['```js\nа', '```js\nа\n```'],
  ['`````\n```\nа', '`````\n```\nа\n`````'],
  ['~~~\nа\n~~', '~~~\nа\n~~\n~~~'],
  ['```\nа\n```', '```\nа\n```'],
  // These end with the list or the quote that they stand in.
  ['- а\n  ```\n  б', '- а\n  ```\n  б'],
  ['> ```\n> а', '> ```\n> а'],
])('code in %j never takes in what follows', (text, closed) => {
  // The closing line has to match the opening one: five backticks aren't closed by the three
  // inside them, nor three tildes by two. Code that is closed already gets nothing more.
  expect(exported([asked(written(text)), answered({}, written('Да'))])).toContain(
    `## Пользователь\n\n${closed}\n\n## Ассистент\n\nДа\n`,
  );
});

test('a question waits for its answer only while the chat is at work', () => {
  const question = called('question', { questions: [{ question: 'Какой?' }] }, { status: 'running' });
  const chat = [asked(written('Сделай')), answered({ time: { created: NOON } }, question)];
  // Without the `m` flag `$` matches the very end, so no remark may follow the waiting question.
  // At rest the same history gets one.
  expect(exported(chat, true)).toMatch(/\*\*Ответ:\*\* ждёт ответа\n$/);
  expect(exported(chat)).toMatch(/\*\*Ответ:\*\* без ответа\n\n\*.+остановился посреди ответа.+\*\n$/);
});
