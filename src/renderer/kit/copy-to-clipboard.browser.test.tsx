/*
 * Checks in a real browser what reaches the clipboard, by pasting it back. A button inside an open
 * dialog runs whatever `copy` holds, and a text field beside it reports the text, HTML and file of
 * each paste. Single clipboard calls are made to refuse, to see what still arrives.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { copyImageToClipboard, copyRichToClipboard, copyToClipboard } from './copy-to-clipboard.ts';
import { Dialog, DialogContent, DialogTitle } from './dialog.tsx';
import { Toaster } from './toaster.tsx';

/**
 * Rejects as a browser does when it denies the page its clipboard.
 */
const refused = () => Promise.reject(new DOMException('', 'NotAllowedError'));
const copyButton = page.getByRole('button', { name: 'Копировать' });

/**
 * Read at the time of the click, so a test can change it after the dialog is drawn.
 */
let copy: () => Promise<boolean>;
const copied = vi.fn<(done: boolean) => void>();
const pasted = vi.fn<(clipboard: { text: string; html: string; picture: File | undefined }) => void>();

// In a dialog, which gives the focus to nothing outside of it.
beforeEach(async () => {
  await render(
    <Dialog open>
      <DialogContent>
        <DialogTitle>Ключ</DialogTitle>
        <button type="button" onClick={async () => copied(await copy())}>
          Копировать
        </button>
        <textarea
          aria-label="Сюда"
          onPaste={({ clipboardData }) =>
            pasted({
              text: clipboardData.getData('text/plain'),
              html: clipboardData.getData('text/html'),
              picture: clipboardData.files[0],
            })
          }
        />
      </DialogContent>
    </Dialog>,
  );
});

// The clipboard functions get their own behaviour back, and the recorded calls go, because
// `copyAndPaste` waits on the last of them.
afterEach(() => {
  vi.restoreAllMocks();
  copied.mockClear();
  pasted.mockClear();
});

async function copyAndPaste(what: typeof copy) {
  copy = what;
  await userEvent.click(copyButton);
  await expect.poll(() => copied.mock.lastCall, { timeout: 10_000 }).toEqual([true]);
  // Copying may move the focus on its way, but has to leave it where the person pressed.
  await expect.element(copyButton).toHaveFocus();
  await userEvent.click(page.getByRole('textbox', { name: 'Сюда' }));
  await userEvent.keyboard('{Control>}v{/Control}');
  // The paste event comes in its own time, so its record is awaited. A test that pastes twice
  // clears `pasted` in between, or this would be met by the first paste.
  await expect.poll(() => pasted.mock.lastCall).toBeDefined();
  return pasted.mock.lastCall?.[0];
}

test('a text is copied, also where the clipboard refuses the page', async () => {
  expect(await copyAndPaste(() => copyToClipboard('первый'))).toMatchObject({ text: 'первый' });
  // From here on the text has to get there without `writeText`.
  vi.spyOn(navigator.clipboard, 'writeText').mockImplementation(refused);
  pasted.mockClear();
  expect(await copyAndPaste(() => copyToClipboard('второй\nи третий'))).toMatchObject({ text: 'второй\nи третий' });
});

test('a formatted text keeps its form, or at least its words', async () => {
  const copyTitle = () => copyRichToClipboard('Итог', '<b>Итог</b>');
  const rich = await copyAndPaste(copyTitle);
  expect(rich).toMatchObject({ text: 'Итог', html: expect.stringContaining('<b>Итог</b>') });
  // With `write` refused only the plain words are left, so the pasted HTML is empty.
  vi.spyOn(navigator.clipboard, 'write').mockImplementation(refused);
  pasted.mockClear();
  expect(await copyAndPaste(copyTitle)).toMatchObject({ text: 'Итог', html: '' });
});

test('a picture of any kind is copied as PNG in its own size', async () => {
  // 30 by 20, two unequal sides, so that swapped or default measures would show in the result.
  const canvas = new OffscreenCanvas(30, 20);
  canvas.getContext('2d')?.fillRect(0, 0, 30, 20);
  const jpeg = new FileReader();
  jpeg.readAsDataURL(await canvas.convertToBlob({ type: 'image/jpeg' }));
  // The reader's result is null until it has finished.
  await expect.poll(() => jpeg.result).not.toBeNull();

  const picture = (await copyAndPaste(() => copyImageToClipboard(String(jpeg.result))))?.picture;
  expect(picture?.type).toBe('image/png');
  expect(await createImageBitmap(picture ?? new Blob())).toMatchObject({ width: 30, height: 20 });
  // Content that can't be decoded gives false and doesn't throw.
  expect(await copyImageToClipboard('data:image/png;base64,????')).toBe(false);
});

test('who can’t copy is told once', async () => {
  await render(<Toaster />);
  // All three ways are closed, `execCommand` included, so that the failure has to be told.
  vi.spyOn(navigator.clipboard, 'write').mockImplementation(refused);
  vi.spyOn(navigator.clipboard, 'writeText').mockImplementation(refused);
  vi.spyOn(document, 'execCommand').mockReturnValue(false);
  expect(await copyRichToClipboard('Итог', '<b>Итог</b>')).toBe(false);
  await expect.element(page.getByRole('alert')).toHaveTextContent('Оболочка не дала доступ к буферу обмена.');
});
