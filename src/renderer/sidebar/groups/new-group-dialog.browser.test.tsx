/*
 * Drives the new group dialog in a real browser with the keyboard, against a fake main process.
 * One test goes through a refused creation and then a successful one, and checks the request, the
 * kept text, the callback and the focus.
 */
import '../../theme.css';
import { useQueryClient } from '@tanstack/react-query';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { ThreadGroupView } from '../../../contract/thread-groups.ts';
import { refusal, success } from '../../../shared/result.ts';
import { main } from '../../testing/fake-bridge.ts';
import { askNewGroup } from '../edits/group-edits.ts';
import { SidebarScope } from '../sidebar.tsx';
import { NewGroupDialogHost } from './new-group-dialog.tsx';

/**
 * Has to be rendered inside SidebarScope, because askNewGroup needs the query client.
 */
function Opener({ then }: { readonly then: (group: ThreadGroupView) => void }) {
  const cache = useQueryClient();
  return (
    <button type="button" onClick={() => askNewGroup(cache, then)}>
      Новая группа…
    </button>
  );
}

test('a group is made by keyboard alone; a failure keeps what was typed', async () => {
  const then = vi.fn();
  main.reset({ answers: { chatCreateThreadGroup: () => refusal('server_error') } });
  await render(
    <SidebarScope>
      <Opener then={then} />
      <NewGroupDialogHost />
    </SidebarScope>,
  );
  await userEvent.tab();
  await userEvent.keyboard('{Enter}');
  const create = page.getByRole('button', { name: 'Создать' });
  // Two spaces trim to nothing, so groupName gives null and the button stays disabled.
  await userEvent.keyboard('  ');
  await expect.element(create).toBeDisabled();
  // Goes on after the two spaces. Tab leads to the colors, the arrow moves one on from the
  // proposed color, and Enter submits from there.
  await userEvent.keyboard('Клиент{Tab}{ArrowRight}{Enter}');
  await expect.poll(() => main.received('chatCreateThreadGroup')).toEqual([{ name: 'Клиент', color: 'red' }]);
  // The field keeps the spaces, although the request went out with the trimmed name.
  await expect.element(page.getByRole('textbox')).toHaveValue('  Клиент');
  expect(then).not.toHaveBeenCalled();

  const made = { id: 'g', name: 'Клиент', color: 'red', position: 0, created_ms: 0 } as const;
  main.answers.chatCreateThreadGroup = () => success(made);
  // Focus is still within the form, so Enter alone tries again.
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  expect(then).toHaveBeenCalledWith(made);
  // Closing has to give focus back to the button that opened the dialog, or keyboard users would
  // lose their place.
  await expect.element(page.getByRole('button', { name: 'Новая группа…' })).toHaveFocus();
});
