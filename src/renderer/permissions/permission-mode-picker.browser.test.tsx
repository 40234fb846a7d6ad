/*
 * Opens the mode menu, chooses in it by keyboard and checks that the focus ends in the message
 * field.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { messageField } from '../testing/message-field.ts';
import { openThread } from '../testing/open-thread.tsx';
import { PermissionModePicker } from './permission-mode-picker.tsx';

test('the mode is chosen by keyboard on the way to writing', async () => {
  const onChange = vi.fn();
  await openThread([], { modePicker: <PermissionModePicker value="ask-edits" disabled={false} onChange={onChange} /> });
  await userEvent.click(page.getByRole('button', { name: 'Режим разрешений: Ручной' }));
  await expect.element(page.getByRole('menuitemradio', { name: /^Ручной/ })).toBeChecked();
  // The first arrow press lands on the first entry, «Авто», although «Ручной» is the one checked.
  await userEvent.keyboard('{ArrowDown}{Enter}');
  expect(onChange.mock.calls).toEqual([['auto']]);
  await expect.element(messageField).toHaveFocus();
});
