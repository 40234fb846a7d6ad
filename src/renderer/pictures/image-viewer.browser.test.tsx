/*
 * Runs the picture viewer in a browser on a thread opened with made-up messages, finding buttons
 * by their Russian labels and reading the place of a picture from the accessible name of the
 * dialog. One test walks round a small gallery, one follows the notices after saving and copying,
 * and one opens a picture while earlier messages are still held back. The fake main process is
 * reset before each test, so answers and recorded calls don't carry over.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { drawnPicture } from '../testing/drawn-picture.ts';
import { main } from '../testing/fake-bridge.ts';
import { answered, asked, openThread } from '../testing/open-thread.tsx';
import { text } from '../testing/test-parts.ts';
import type { Attachment } from '../thread-runtime/attachment.ts';

/**
 * All pictures share these bytes, so only their names tell them apart in the assertions.
 */
const PICTURE = drawnPicture(64, 64);
const photo = (name: string): Attachment => ({
  id: name,
  type: 'image',
  name,
  contentType: 'image/png',
  status: { type: 'complete' },
  content: [{ type: 'image', image: PICTURE }],
});
const chart = (name: string) => answered([text(`Вот:\n\n![${name}](${PICTURE})`)]);

const viewer = page.getByRole('dialog');
const picture = (name: string) => page.getByRole('button', { name: `Открыть картинку ${name}` });
const press = (name: string) => userEvent.click(viewer.getByRole('button', { name }));

beforeEach(() => main.reset());

test('one goes round through all pictures of a chat, and back to the one that was pressed', async () => {
  await openThread([asked('Сравни', { attachments: [photo('a.png'), photo('b.png')] }), chart('График')]);
  await userEvent.click(picture('b.png'));
  await expect.element(viewer).toHaveAccessibleName('b.png · 2 из 3');
  await userEvent.keyboard('{ArrowRight}');
  await expect.element(viewer).toHaveAccessibleName('График · 3 из 3');
  // From the third of three the step wraps: (2 + 1 + 3) % 3 = 0, the first picture.
  await press('Следующая картинка');
  await expect.element(viewer).toHaveAccessibleName('a.png · 1 из 3');
  await userEvent.keyboard('{ArrowLeft}');
  await expect.element(viewer).toHaveAccessibleName('График · 3 из 3');
  await userEvent.keyboard('{Escape}');
  await expect.element(viewer).not.toBeInTheDocument();
  // Focus returns to the button that was pressed, though another picture was shown last.
  await expect.element(picture('b.png')).toHaveFocus();
});

test('a picture is saved as it came, and what became of it is said', async () => {
  const outcomes = [{ state: 'saved', path: '/a.png' }, { state: 'cancelled' }, { state: 'failed' }] as const;
  let saves = 0;
  // Each call takes the next outcome, so the three presses below meet saved, cancelled and failed
  // in that order.
  main.answers.chatSaveImage = () => outcomes[saves++] ?? { state: 'failed' };
  await openThread([asked('Вот', { attachments: [photo('a.png')] })]);
  await userEvent.click(picture('a.png'));
  await expect.element(viewer).toHaveAccessibleName('a.png · 1 из 1');
  // The word is part of the labels of both arrows, and neither is drawn for a single picture.
  expect(viewer.getByRole('button', { name: 'картинка' }).elements()).toEqual([]);

  // The clock has to be replaced before the first press, or the timer of the notice would run in
  // real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const notice = viewer.getByRole('status');
  await press('Скачать');
  await expect.element(notice).toHaveTextContent('Сохранено');
  vi.advanceTimersByTime(2500);
  await expect.element(notice).toBeEmptyDOMElement();
  await press('Скачать');
  // The notice is empty already, so the next check would prove nothing before the second save has
  // been asked for.
  await expect.poll(() => saves).toBe(2);
  await expect.element(notice).toBeEmptyDOMElement();
  await press('Скачать');
  await expect.element(notice).toHaveTextContent('Не удалось сохранить');
  expect(main.received('chatSaveImage')).toEqual(Array(3).fill({ filename: 'a.png', dataUrl: PICTURE }));

  vi.spyOn(navigator.clipboard, 'write').mockRejectedValue(new Error('No access'));
  await press('Копировать');
  await expect.element(notice).toHaveTextContent('Не удалось скопировать');
});

test('in a long chat a picture opens at once, and its place is said when the beginning is there', async () => {
  // The promise runs its callback at once, so read is its resolver by the time it is called below.
  let read = () => {};
  const beginning = new Promise<void>((resolve) => {
    read = resolve;
  });
  // Forty turns of a question and a picture: turns(40) holds pictures 40 to 79, and turns(0)
  // brings 0 to 39 as 80 earlier messages.
  const turns = (from: number) =>
    Array.from({ length: 40 }, (_, index) => [
      asked(`Вопрос ${from + index}`),
      chart(`Картинка ${from + index}`),
    ]).flat();
  await openThread(turns(40), {
    earlier: {
      count: 80,
      async read() {
        await beginning;
        return { ok: true, value: { messages: turns(0), earlier: null } };
      },
    },
  });
  await userEvent.click(picture('Картинка 79'));
  // The name has no number yet, because the messages before it are still missing.
  await expect.element(viewer).toHaveAccessibleName('Картинка 79');
  read();
  await expect.element(viewer, { timeout: 10_000 }).toHaveAccessibleName('Картинка 79 · 80 из 80');
  await userEvent.keyboard('{ArrowRight}');
  await expect.element(viewer).toHaveAccessibleName('Картинка 0 · 1 из 80');
});
