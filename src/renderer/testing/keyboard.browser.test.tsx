/*
 * Plays one scenario twice, in a light narrow window and a dark wide one, with key presses as the
 * person's only input. It signs in, sends a message, lets the fake engine write an answer with a
 * failed step, copies that answer, and opens and closes a list. Along the way the page is polled
 * until no text is too faint.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { emulateMedia } from './emulate-media.ts';
import { faintTexts } from './faint-texts.ts';
import { main } from './fake-bridge.ts';
import { messageField } from './message-field.ts';
import { openApp } from './open-app.tsx';

const answer = page.getByRole('article', { name: 'Ассистент' });
const button = (name: string) => page.getByRole('button', { name });
const back = (times: number) => userEvent.keyboard('{Shift>}{Tab}{/Shift}'.repeat(times));
/**
 * Link, table, code and quote each get their contrast checked, and the plain copy must equal this
 * Markdown source.
 */
const TEXT = 'См. [отчёт](https://example.org):\n\n| Регион | Факт |\n|---|---|\n| `Омск` | 3 |\n\n> Итого';

/**
 * The message id is the default one of `beginAnswer`, which places the step in that same answer.
 */
const failedStep = {
  ...{ id: 'step', messageID: 'answer-1', type: 'tool', tool: 'read', callID: 'call' },
  state: { status: 'error', input: { filePath: 'план.md' }, error: 'План не найден' },
};

afterEach(async () => {
  // The size of the page outlasts a test.
  await page.viewport(1280, 800);
});

test.each([
  ['light', 700],
  ['dark', 1600],
])(
  'in %s, %i wide, one gets from the sign-in to a copied answer by keyboard, and can read all',
  async (theme, width) => {
    // Keeps the real clipboard untouched and records the items for the check below.
    const copied = vi.spyOn(navigator.clipboard, 'write').mockResolvedValue();
    await emulateMedia({ 'prefers-color-scheme': theme, 'prefers-reduced-motion': 'reduce' });
    await page.viewport(width, 800);
    await openApp();
    await expect.element(page.getByLabelText('Почта')).toHaveFocus();
    await expect.poll(faintTexts).toEqual([]);
    await userEvent.keyboard('anna@example.org{Tab}right{Tab}{Enter}');
    await expect.element(messageField).toHaveFocus();
    await expect.poll(faintTexts).toEqual([]);

    await userEvent.keyboard('Привет{Enter}');
    await expect.poll(() => main.prompts.length).toBe(1);
    const { write, finish } = main.beginAnswer();
    main.event('message.part.updated', { part: failedStep });
    write(TEXT);
    finish();
    await expect.element(button('Сгенерировать заново')).toBeVisible();
    await back(3);
    await expect.element(answer.getByRole('button', { name: 'Скопировать' })).toHaveFocus();
    await userEvent.keyboard('{Enter}');
    const plain = await copied.mock.calls[0]?.[0][0]?.getType('text/plain');
    expect(await plain?.text()).toBe(TEXT);
    await expect.poll(faintTexts).toEqual([]);

    // Three tabs undo `back(3)`; two more reach the control that opens the list.
    await userEvent.keyboard('{Tab}{Tab}{Tab}{Tab}{Tab}{Enter}');
    await expect.element(page.getByRole('listbox')).toBeVisible();
    await expect.poll(faintTexts).toEqual([]);
    await userEvent.keyboard('{Escape}');
    await expect.element(messageField).toHaveFocus();
  },
);
