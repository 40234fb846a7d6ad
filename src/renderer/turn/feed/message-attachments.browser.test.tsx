/*
 * Tests in a real browser how attachments appear in the person's messages: the size of picture
 * frames, the element for the words, the notes at files, and that an edit keeps them. Chats are
 * built from the small helpers below and opened with openThread; then sizes and texts are read
 * from the page.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { AttachmentFacts } from '../../composer/attachments/attachment-facts.ts';
import { drawnPhoto, drawnPicture } from '../../testing/drawn-picture.ts';
import { asked, openThread } from '../../testing/open-thread.tsx';
import type { Attachment } from '../../thread-runtime/attachment.ts';

const sent = { type: 'document', contentType: 'text/plain', status: { type: 'complete' } } as const;
/**
 * The name doubles as the id, so names have to differ within one message.
 */
const file = (name: string, facts: AttachmentFacts = {}): Attachment => ({ ...sent, id: name, name, ...facts });
const picture = (name: string, image: string): Attachment => ({
  ...file(name),
  type: 'image',
  contentType: 'image/jpeg',
  content: [{ type: 'image', image }],
});

const message = page.getByRole('article', { name: 'Вы' });
const frameOf = (name: string) => {
  const { width, height } = page
    .getByRole('button', { name: `Открыть картинку ${name}` })
    .element()
    .getBoundingClientRect();
  return [width, height];
};

test('pictures of a message have their frames before they load, and no empty bubble', async () => {
  await page.viewport(1000, 800);
  const wide = drawnPicture(1000, 500);
  await openThread([
    asked('', { attachments: [picture('один', wide)] }),
    asked('Сравни', { attachments: [picture('a', wide), picture('b', drawnPhoto(800, 600, 8))] }),
  ]);
  // Alone, 1000 by 500 is fitted to a height of 200, hence 400 by 200; beside another picture the
  // height is 120, hence 240 by 120. The photo is expected as 90 by 120, upright, though made with
  // 800 by 600.
  expect([frameOf('один'), frameOf('a'), frameOf('b')]).toEqual([
    [400, 200],
    [240, 120],
    [90, 120],
  ]);
  expect(message.first().element().querySelector('[data-find-text]')).toBeNull();
  expect(message.last().element().querySelector('[data-find-text]')?.textContent).toBe('Сравни');
});

test('a message tells which files went with it and which did not, and keeps them when its words change', async () => {
  // This picture is expected to show as text, by its name, because it can't be drawn.
  const broken = picture('сломана.jpg', 'data:image/jpeg;base64,AAAA');
  const attachments = [file('договор.docx'), file('пустой.txt', { leftOut: 'Файл пустой.' }), broken];
  const { thread } = await openThread([asked('Проверь', { attachments })]);
  await expect.element(message).toHaveTextContent('сломана.jpg');
  await expect.element(message).toHaveTextContent('договор.docx');
  await expect.element(message).toHaveTextContent('пустой.txtне отправлен: Файл пустой.');

  await userEvent.click(page.getByRole('button', { name: 'Изменить' }));
  await expect.element(message).toHaveTextContent('договор.docx');
  await userEvent.keyboard(' ещё раз{Enter}');
  await expect.element(message).toHaveTextContent('Проверь ещё раз');
  // Compared by value, with the refused file and the broken picture included: only the words may
  // have changed.
  expect(thread.state.messages[0]?.attachments).toEqual(attachments);
});
