/*
 * Checks in a browser what the composer shows for its attachments. The tests open a thread, add
 * hand-made attachments straight to its composer, and read the texts, alerts and buttons back from
 * the page. Statuses and facts are given ready-made, so the states of reading can be shown without
 * any file being read by a server.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { drawnPicture } from '../../testing/drawn-picture.ts';
import { messageField } from '../../testing/message-field.ts';
import { openThread } from '../../testing/open-thread.tsx';
import type { Attachment, AttachmentStatus } from '../../thread-runtime/attachment.ts';
import type { AttachmentFacts } from './attachment-facts.ts';

const READING: AttachmentStatus = { type: 'running', reason: 'uploading', progress: 0 };
const WAITING: AttachmentStatus = { type: 'requires-action', reason: 'composer-send' };
const REFUSED: AttachmentStatus = { type: 'incomplete', reason: 'error' };

/**
 * The name doubles as the id, so names within one test must differ. The facts are spread last and
 * can replace the defaults, as the picture tests do with type and contentType.
 */
const chip = (name: string, status: AttachmentStatus, facts: AttachmentFacts & Partial<Attachment> = {}) => ({
  id: name,
  type: 'document' as const,
  name,
  contentType: 'text/plain',
  status,
  ...facts,
});

const files = page.getByRole('list', { name: 'Файлы сообщения' });

test('each file says how far it has got', async () => {
  const { composer } = await openThread([]);
  // Counts back from the present. 12.3 seconds shows as 12 and leaves 0.7 of a second before the
  // clock turns to 13 and the expected text no longer fits.
  const since = (seconds: number) => ({ preparing: { since: Date.now() - seconds * 1000 } });
  const told: [Attachment, string][] = [
    [chip('a', READING), 'читаю…'],
    [chip('b', READING, since(0)), 'готовлю…'],
    [chip('c', READING, since(12.3)), 'готовлю… 12 с'],
    [chip('d', WAITING, { ready: true }), 'готов'],
    [chip('e', WAITING, { ready: true, partial: true }), 'готовпрочитан не до конца'],
    [chip('f', WAITING, { stillPreparing: true }), 'ещё готовится'],
    [chip('g', REFUSED), 'Не удалось прочитать.'],
    [chip('h', { ...REFUSED, message: 'Файл пустой.' }), 'Файл пустой.'],
    [chip('i', WAITING), ''],
  ];
  await Promise.all(told.map(([attachment]) => composer.add(attachment)));
  // Name and state are separate elements that textContent joins without a space, so the chip d
  // reads «dготов». The list must also keep the order of the add calls, though none waited for
  // another.
  await expect
    .poll(() =>
      files
        .getByRole('listitem')
        .elements()
        .map(({ textContent }) => textContent),
    )
    .toEqual(told.map(([{ name }, state]) => name + state));
});

test('a file that can’t go says so at once, and a picture only while the model sees none', async () => {
  const said = async (seesPictures: boolean) => {
    const { composer, unmount } = await openThread([], { seesPictures });
    const waiting = (type: Attachment['type'], contentType: string) =>
      composer.add(chip(contentType, WAITING, { type, contentType }));
    await waiting('file', 'application/x-msdownload');
    await waiting('file', 'inode/directory');
    await waiting('image', 'image/png');
    // The alerts below are read once, with no retry, so all three chips have to be on the page by
    // then.
    await expect.poll(() => files.getByRole('listitem').elements()).toHaveLength(3);
    const reasons = files
      .getByRole('alert')
      .elements()
      .map(({ textContent }) => textContent);
    // `files` searches the whole page: without this, the second call would also find the chips of
    // the first.
    await unmount();
    return reasons;
  };
  // The picture is added last, so its reason, when there is one, follows these two.
  const always = ['такие файлы Orvanta не читает, их нужно убрать.', 'это папка, прикрепите файлы из неё.'];
  expect(await said(false)).toEqual([...always, 'эта модель не видит картинок, выберите другую.']);
  expect(await said(true)).toEqual(always);
});

test('the button that can’t send yet says why', async () => {
  const { composer } = await openThread([]);
  await composer.add(chip('a', READING));
  const send = page.getByRole('button', { name: 'Отправить' });
  await expect.element(send).toBeDisabled();
  await userEvent.hover(send, { force: true });
  await expect.element(page.getByRole('tooltip')).toHaveTextContent('Документ ещё читается');
});

test('a picture shows itself, a broken one its name; either can be taken back, and one writes on', async () => {
  const { composer } = await openThread([]);
  const drawn = await (await fetch(drawnPicture(300, 200))).blob();
  const picture = (name: string, contents: Blob) =>
    chip(name, WAITING, { type: 'image', contentType: 'image/png', file: new File([contents], name) });
  await composer.add(picture('вид.png', drawn));
  // Declared as a PNG, but its bytes are plain text: it can't be drawn, and the tile gives way to
  // a chip with the name.
  await composer.add(picture('сломана.png', new Blob(['no picture'])));
  await expect.element(files).toHaveTextContent('сломана.png');
  await userEvent.click(page.getByRole('button', { name: 'Открыть картинку вид.png' }));
  // Two pictures were attached, yet the viewer counts one: the broken one isn't among those it
  // pages through.
  await expect.element(page.getByRole('dialog')).toHaveAccessibleName('вид.png · 1 из 1');
  await userEvent.keyboard('{Escape}');
  // The broken picture was added second, so the last button is its own. Once it is gone a single
  // button is left, and the next click needs no `last`.
  await userEvent.click(page.getByRole('button', { name: 'Убрать файл' }).last());
  await expect.element(messageField).toHaveFocus();
  await userEvent.click(page.getByRole('button', { name: 'Убрать файл' }));
  await expect.element(files).not.toBeInTheDocument();
});
