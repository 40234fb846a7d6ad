/*
 * Tests in a real browser where the feed stands when its content changes: growing answers, new
 * questions, earlier messages that arrive, cards that open, and the End key. A test opens a chat
 * with openFeed, notes the scroll position or the top of a line, changes something, waits for it
 * to be drawn and compares. Less than 2 pixels from the end counts as the end, since positions may
 * be rounded.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { success } from '../../../shared/result.ts';
import { answered, asked, openThread } from '../../testing/open-thread.tsx';
import { call, read, text } from '../../testing/test-parts.ts';
import type { RunResult } from '../../thread-runtime/thread.ts';
import type { MessageRecord } from '../../thread-runtime/thread-message.ts';

const button = (name: string | RegExp) => page.getByRole('button', { name });
/**
 * Measured from the top of the window, so it tells what the reader sees move, even where scrollTop
 * has changed to make up for new content.
 */
const topOf = (line: { element(): Element }) => line.element().getBoundingClientRect().top;
/** The frame in which the browser puts back what has moved. */
const nextFrame = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));

async function openFeed(messages: readonly MessageRecord[], options: Parameters<typeof openThread>[1] = {}) {
  const { thread } = await openThread(messages, options);
  const feed = page.getByRole('log').element() as HTMLElement;
  // `toEnd` measures anew at each call, so it can be polled; at the very end it gives 0.
  return { thread, feed, toEnd: () => feed.scrollHeight - feed.clientHeight - feed.scrollTop };
}

/** An answer that grows line by line. */
function growingAnswer() {
  // Does nothing until `run` waits for content, then holds the resolver of the promise it waits
  // for. A resolver works once, so each `grow` needs `run` to have come round again.
  let write = (_content: RunResult['content']) => {};
  let lines = 0;
  return {
    async *run() {
      // Has no end of its own, so the answer stays a running one for the whole test.
      for (;;) {
        const content = await new Promise<RunResult['content']>((resolve) => {
          write = resolve;
        });
        yield { content, status: { type: 'running' } } as const;
      }
    },
    async grow() {
      lines += 40;
      // Sends the whole answer so far, not just the addition: 40 lines at the first call, 80 at
      // the second.
      write([text('Строка\n\n'.repeat(lines))]);
      await expect.poll(() => page.getByText('Строка').elements().length).toBe(lines);
      await nextFrame();
    },
  };
}

test('the end of a growing answer is followed until one leaves it, and again from when one is back', async () => {
  const { run, grow } = growingAnswer();
  const { thread, feed, toEnd } = await openFeed([asked('Давно'), answered([text('Да')])], { run });
  thread.append({ text: 'Ещё' });
  await grow();
  expect(toEnd()).toBeLessThan(2);
  // An event made by a script scrolls nothing itself, so the upward turn alone has to stop the
  // following.
  feed.dispatchEvent(new WheelEvent('wheel', { deltaY: -1, bubbles: true }));
  // nth counts from 0, so this is the 35th of 40 lines, close enough to the end to be in view.
  const line = page.getByText('Строка').nth(34);
  const top = topOf(line);
  await grow();
  // The browser puts it back by whole pixels.
  expect(Math.abs(topOf(line) - top)).toBeLessThan(2);

  // The key goes to the focused element, so the feed needs the focus first.
  feed.focus();
  await userEvent.keyboard('{End}');
  await expect.poll(toEnd).toBeLessThan(2);
  await grow();
  expect(toEnd()).toBeLessThan(2);

  // As by the scrollbar.
  feed.scrollTop -= 200;
  const reading = feed.scrollTop;
  // The browser reports scrolling with the next frame. Without this wait the answer could grow
  // before the feed learns that the reader has moved.
  await nextFrame();
  await grow();
  expect(feed.scrollTop).toBe(reading);
  feed.scrollTop = feed.scrollHeight;
  await nextFrame();
  await grow();
  expect(toEnd()).toBeLessThan(2);
});

test('a new question goes to the end, an answer that only goes on doesn’t', async () => {
  const { thread, feed, toEnd } = await openFeed([answered([text('Давно\n\n'.repeat(60))]), asked('Ещё')]);
  // Away from the end, so that a jump there would show.
  feed.scrollTop = 300;
  // Continues from the last message without a new question, unlike the `append` below.
  thread.resume({
    parentId: thread.state.messages.at(-1)?.id ?? null,
    async *run() {
      yield { content: [text('Раньше начат')], status: { type: 'complete', reason: 'stop' } };
    },
  });
  await expect.element(page.getByText('Раньше начат')).toBeInTheDocument();
  await nextFrame();
  expect(feed.scrollTop).toBe(300);

  thread.append({ text: 'И ещё' });
  await expect.element(page.getByText('Новый ответ')).toBeInTheDocument();
  await expect.poll(toEnd).toBeLessThan(2);
});

test('what comes before the end of a long chat moves nothing, wherever one is', async () => {
  // One turn is two messages, so 13 earlier turns make the 26 that `count` announces. With the 24
  // already there that gives the 50 articles expected at the end.
  const turns = (name: string, count: number) =>
    Array.from({ length: count }, (_, index) => [
      asked(`${name} ${index}`),
      answered([text('Строка\n\n'.repeat(9))]),
    ]).flat();
  const read = async () => success({ messages: turns('Давно', 13), earlier: null });
  const { thread, feed, toEnd } = await openFeed(turns('Недавно', 12), { earlier: { count: 26, read } });
  expect(toEnd()).toBeLessThan(2);
  const { scrollHeight } = feed;
  // A row is empty until it is drawn. Once none is, a later shift can't come from rows that were
  // still being filled.
  await expect.poll(() => feed.querySelectorAll('article:empty').length).toBe(0);
  const first = page.getByText('Недавно 0', { exact: true });
  const row = first.element();
  row.scrollIntoView();
  // Puts the first loaded message 100 pixels below the upper edge, so the space kept for the
  // missing ones is partly in view.
  feed.scrollTop -= 100;
  await nextFrame();
  const top = topOf(first);
  await thread.whole();
  await nextFrame();
  // The very same element: putting messages in front must not build the existing rows anew.
  expect(first.element()).toBe(row);
  expect(Math.abs(topOf(first) - top)).toBeLessThan(2);
  expect(feed.querySelectorAll('article').length).toBe(50);
  // The space kept for missing messages is only an estimate, so the total height may change, but
  // by less than a fifth.
  expect(Math.abs(feed.scrollHeight / scrollHeight - 1)).toBeLessThan(0.2);
});

test('what one opens at the end of a chat stays under the pointer', async () => {
  // The long text makes the feed scroll and puts the card at its end, where following the end
  // would pull the card up as it opens.
  await openFeed([asked('Давно'), answered([text('Строка\n\n'.repeat(60)), read('f.txt', { result: '1\n2\n3\n4' })])]);
  const card = button('Прочитал 1 файл');
  await expect.element(card).toBeInViewport();
  const top = topOf(card);
  await userEvent.click(card);
  await userEvent.click(button('Прочитал «f.txt»'));
  await expect.element(page.getByRole('group', { name: 'Вывод шага' })).toBeInTheDocument();
  await nextFrame();
  expect(topOf(card)).toBe(top);
});

test('a picture at the end of a chat grows where it stands', async () => {
  // Far taller than the preview, so enlarging it adds much height at the end of the chat.
  const canvas = Object.assign(document.createElement('canvas'), { width: 600, height: 2000 });
  const shot = call('navigate', {}, { result: 'ok', artifact: { images: [canvas.toDataURL()] } });
  const { feed } = await openFeed([asked('Давно'), answered([text('Строка\n\n'.repeat(60)), shot])]);
  await userEvent.click(button('Открыл страницу'));
  const picture = button(/снимок/i);
  await expect.element(picture).toBeVisible();
  feed.scrollTop = feed.scrollHeight;
  await nextFrame();
  const top = topOf(picture);
  (picture.element() as HTMLElement).click();
  await expect.element(picture).toHaveAttribute('aria-pressed', 'true');
  await nextFrame();
  expect(topOf(picture)).toBe(top);
});

test('End goes to the end of what one reads first, and of the chat from there', async () => {
  // Two hundred lines give the output a scroll range of its own once it is shown in full.
  const result = Array.from({ length: 200 }, (_, line) => `Строка ${line}`).join('\n');
  const { feed, toEnd } = await openFeed([answered([read('f.txt', { result }), text('Дальше\n\n'.repeat(60))])]);
  feed.scrollTop = 0;
  await userEvent.click(button('Прочитал 1 файл'));
  await userEvent.click(button('Прочитал «f.txt»'));
  await userEvent.click(button('Показать полностью'));
  const output = page.getByRole('group', { name: 'Вывод шага' }).element() as HTMLElement;
  output.focus();
  await userEvent.keyboard('{End}');
  await expect.poll(() => output.scrollHeight - output.clientHeight - output.scrollTop).toBeLessThan(2);
  // The first End was used up by the output. Only the second, with the output already at its end,
  // goes on to the feed.
  expect(feed.scrollTop).toBe(0);
  await userEvent.keyboard('{End}');
  await expect.poll(toEnd).toBeLessThan(2);
});

test('what changes above the line one reads leaves it where it is', async () => {
  const long = answered([read('f.txt'), text('Раньше\n\n'.repeat(30)), text('Здесь'), text('Дальше\n\n'.repeat(60))]);
  const { thread, feed } = await openFeed([asked('Давно'), long]);
  const line = page.getByText('Здесь');
  // Brings the line to 200 pixels below the top of the window: if it stood at 900, the feed
  // scrolls by 700.
  feed.scrollTop += topOf(line) - 200;
  await nextFrame();
  const top = topOf(line);

  // Clicked on the element itself, since a click by userEvent would first scroll the button into
  // view and so move the line.
  (button('Прочитал 1 файл').element() as HTMLElement).click();
  await expect.element(button('Прочитал «f.txt»')).toBeInTheDocument();
  await nextFrame();
  expect(topOf(line)).toBe(top);

  const summary = call('orvanta-compaction', { summary: 'Речь шла о сроках.' });
  thread.reset([...thread.state.messages, answered([summary])]);
  await expect.element(button('Контекст сжат')).toBeInTheDocument();
  await nextFrame();
  expect(topOf(line)).toBe(top);
});

test('a long chat has all its messages in the page, and shows those at once that one goes to', async () => {
  const turns = Array.from({ length: 200 }, (_, turn) => [
    asked(`Вопрос ${turn}.`),
    answered([text(`Ответ ${turn}.`)]),
  ]);
  const { feed, toEnd } = await openFeed(turns.flat());
  expect(toEnd()).toBeLessThan(2);
  await expect.element(page.getByText('Ответ 199.')).toBeInViewport();
  expect(page.getByRole('article').elements()).toHaveLength(400);

  feed.scrollTop = 0;
  await nextFrame();
  // Asked after one frame and without polling, so the message must be visible at once; the
  // remaining rows may take their time.
  expect(page.getByText('Вопрос 0.').query()?.checkVisibility()).toBe(true);
  await expect.poll(() => feed.querySelectorAll('article:empty').length).toBe(0);
  // Far from both ends and never scrolled to, yet drawn by now.
  expect(page.getByText('Ответ 100.').query()).not.toBeNull();
});
