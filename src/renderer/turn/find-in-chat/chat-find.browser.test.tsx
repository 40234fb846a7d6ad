/*
 * Drives the search bar of a chat in a real browser, from the chord that opens it to the Escape
 * that closes it. Each test opens a thread with given messages, types through find, and reads the
 * outcome from the counter, the named CSS highlights or the place of the current match. Searching
 * anew and drawing come with a delay, so outcomes that depend on them are polled.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { success } from '../../../shared/result.ts';
import { answered, asked, openThread } from '../../testing/open-thread.tsx';
import { text } from '../../testing/test-parts.ts';
import type { RunResult } from '../../thread-runtime/thread.ts';

const field = page.getByPlaceholder('Найти в чате');
/** By its mark: looking through a long chat for roles takes longer than searching it. */
const counter = () => document.querySelector('[data-find-counter]')?.textContent;
const feed = () => document.querySelector('[data-feed]') as HTMLElement;
const painted = (name: string) => [...(CSS.highlights.get(name) ?? [])] as Range[];
const currentBox = () => painted('chat-find-current')[0]?.getBoundingClientRect();
const nextFrame = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));

async function find(query: string) {
  // With the bar already open the chord selects the old query, so typing replaces it.
  await userEvent.keyboard('{Control>}f{/Control}');
  await expect.element(field).toHaveFocus();
  await userEvent.keyboard(query);
}

/** As high in the view as the bar leaves free. */
function expectInView() {
  const { top, bottom } = feed().getBoundingClientRect();
  // The clearances are those of show-match.ts and change with them. Without a current match the
  // comparison with undefined throws, so a poll goes on waiting.
  expect(currentBox()?.top).toBeGreaterThanOrEqual(top + 64);
  expect(currentBox()?.bottom).toBeLessThanOrEqual(bottom - 16);
}

test('a text is found, gone through in a circle, and left without a trace', async () => {
  await openThread([asked('Отчёт'), answered([text('Отчёт **готов**.\n\nЕщё отчёт')])]);
  const message = page.getByRole('textbox', { name: 'Сообщение' });
  await userEvent.click(message);
  await find('отчёт');
  await expect.poll(counter).toBe('1 из 3');
  await expect.poll(expectInView).toBeUndefined();
  // Back from the first: (0 - 1 + 3) % 3 = 2, which the counter shows as 3.
  await userEvent.keyboard('{Shift>}{Enter}{/Shift}');
  await expect.poll(counter).toBe('3 из 3');
  await userEvent.click(page.getByRole('button', { name: 'Следующее совпадение' }));
  await expect.poll(counter).toBe('1 из 3');
  await expect.element(field).toHaveFocus();
  expect(painted('chat-find-match')).toHaveLength(3);

  // Enter goes on to the second match, and the longer query then fits only there, across the edge
  // of the bold text.
  await userEvent.keyboard('{Enter} г');
  await expect.poll(counter).toBe('1 из 1');
  await find('ъ');
  await expect.poll(counter).toBe('0 из 0');
  await userEvent.keyboard('{Enter}{Escape}');
  await expect.element(field).not.toBeInTheDocument();
  await expect.element(message).toHaveFocus();

  await find('отчёт');
  await userEvent.click(message);
  await userEvent.keyboard('{Escape}');
  await expect.element(field).not.toBeInTheDocument();
  await expect.element(message).toHaveFocus();
  expect(CSS.highlights.size).toBe(0);
});

test('only what was written is searched, not what is drawn around it', async () => {
  const written = '```python\nprint(1)\n```\n\n![Снимок](data:image/png;base64,)\n\n| А | Б |\n|---|---|\n| 1 | 2 |';
  await openThread([asked('Код'), answered([text(written)])]);
  // Until this stands in the page, finding none of its text would prove nothing.
  await expect.element(page.getByText('Картинка недоступна')).toBeVisible();
  for (const [query, count] of [
    ['python', 0],
    ['Картинка', 0],
    ['Копировать', 0],
    ['print(1)', 1],
  ] as const) {
    await find(query);
    await expect.poll(counter).toBe(`${count} из ${count}`);
  }
});

test('while an answer streams the counter grows, and neither the current match nor the view moves', async () => {
  let write = (_content: RunResult['content']) => {};
  const { thread } = await openThread([asked('Давно'), answered([text('Строка\n\n'.repeat(30))])], {
    async *run() {
      for (;;) {
        // Each promise takes one write; a second before the loop comes round again would be lost,
        // hence the frame between writes.
        const content = await new Promise<RunResult['content']>((resolve) => {
          write = resolve;
        });
        yield { content, status: { type: 'running' } };
      }
    },
  });
  thread.append({ text: 'Ещё' });
  // Lets the run begin and put its resolver into write, which does nothing before.
  await nextFrame();
  write([text('Слово')]);
  await find('слово');
  await expect.poll(counter).toBe('1 из 1');
  const top = currentBox()?.top;
  for (let words = 2; words <= 40; words += 1) {
    write([text('Слово\n\n'.repeat(words))]);
    await nextFrame();
  }
  await expect.poll(counter).toBe('1 из 40');
  expect(currentBox()?.top).toBe(top);
});

test('in a long chat that is still being read, all is found, and shown wherever it is', async () => {
  const turns = (from: number, count: number) =>
    Array.from({ length: count }, (_, index) => [
      asked(`Вопрос ${from + index}.`),
      answered([text(`\`\`\`\n${'Строка\n'.repeat(150)}`)]),
    ]).flat();
  let arrive = () => {};
  const arrival = new Promise<void>((resolve) => (arrive = resolve));
  const read = async () => {
    await arrival;
    return success({ messages: turns(0, 100), earlier: null });
  };
  // Questions 100 to 249 are there at once; the 100 turns before them, which make 200 messages,
  // come when arrive is called.
  await openThread(turns(100, 150), { earlier: { count: 200, read } });
  await find('вопрос 7.');
  await expect.poll(counter).toBe('0 из 0');
  // Nothing was found in a chat still in part, so the rescan begins the search again and scrolls
  // to the match instead of only counting it.
  arrive();
  await expect.poll(counter).toBe('1 из 1');
  await expect.poll(expectInView).toBeUndefined();

  await find('вопрос');
  // Seven steps back from question 7 reach question 0, and the eighth wraps round to the last of
  // 250.
  await userEvent.keyboard('{Shift>}{Enter>8/}{/Shift}');
  await expect.poll(counter).toBe('250 из 250');
  await expect.poll(expectInView).toBeUndefined();
  await find('вопрос 120.');
  await expect.poll(expectInView).toBeUndefined();
  await userEvent.keyboard('{Escape}');
  // What is far above was never laid out, and may seem to reach down to here.
  const { top } = feed().getBoundingClientRect();
  const inView = [...feed().querySelectorAll('[data-user-message] p')]
    .filter((line) => line.checkVisibility({ contentVisibilityAuto: true }))
    .find((line) => line.getBoundingClientRect().bottom >= top);
  // The closed bar took its current match with it, so the new search starts from what is in view.
  await find('вопрос');
  expect(painted('chat-find-current')[0]?.startContainer.textContent).toBe(inView?.textContent);
});

test('a match at the far side of a wide table is scrolled to', async () => {
  const row = (cell: (column: number) => string) =>
    `|${Array.from({ length: 30 }, (_, index) => cell(index)).join('|')}|`;
  const table = [row((column) => `Столбец ${column}`), row(() => '---'), row((column) => `Ячейка ${column}`)].join(
    '\n',
  );
  await openThread([answered([text(table)])]);
  await find('ячейка 29');
  const scroller = page.getByRole('table').element().parentElement?.getBoundingClientRect();
  // Scrolling the feed alone wouldn't do: the match has to lie between the sides of the box around
  // the table.
  expect(currentBox()?.right).toBeLessThanOrEqual(scroller?.right ?? 0);
  expect(currentBox()?.left).toBeGreaterThan(scroller?.left ?? 0);
});
