/*
 * Runs the folder chip in a real browser, once inside the whole app and twice by itself. The first
 * test follows a folder choice from the menu through to the bridge call, with remembered folders
 * seeded in localStorage and the main process answered by a fake. The other two render the chip
 * with fixed props, to check a locked chat and one without a chosen folder.
 */
import { expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { success } from '../../../../shared/result.ts';
import { main } from '../../../testing/fake-bridge.ts';
import { openApp } from '../../../testing/open-app.tsx';
import { session } from '../../../testing/sample-chats.ts';
import { FolderChip } from './folder-chip.tsx';

const entry = (name: string) => page.getByRole('menuitem', { name });

const rememberFolders = (...folders: readonly string[]) => {
  localStorage.setItem('orvanta.recent-folders', JSON.stringify(folders));
  onTestFinished(() => localStorage.removeItem('orvanta.recent-folders'));
};

test('a chat goes on in a folder that was used before, without asking for one', async () => {
  // One folder for each case: the chat's own, one that ends in a slash, and one that
  // chatExistingFolders doesn't give back.
  rememberFolders('/work/reports', '/work/letters/', '/work/gone');
  await openApp({
    signedIn: true,
    sessionStatus: success('idle'),
    answers: {
      chatListSessions: () => success([session('session-1', { workingDirectory: '/work/reports' })]),
      chatExistingFolders: (paths) => paths.filter((path) => path !== '/work/gone'),
      chatSetWorkingDirectory: ({ workingDirectory }) =>
        success({ workingDirectory, resolvedWorkingDirectory: workingDirectory }),
    },
  });
  const chip = page.getByRole('button', { name: 'Рабочая папка: /work/reports' });
  await userEvent.click(chip);
  await userEvent.click(entry('Сменить папку…'));
  await userEvent.click(entry('gone'));
  await expect.element(page.getByText('Папки больше нет на месте: /work/gone').first()).toBeVisible();
  await userEvent.click(chip);
  await userEvent.click(entry('Сменить папку…'));
  await expect.element(entry('letters')).toBeVisible();
  // Waiting for 'letters' first proves that the submenu is open; otherwise the missing 'reports'
  // could just mean that nothing is drawn yet.
  await expect.element(entry('reports')).not.toBeInTheDocument();
  await userEvent.click(entry('letters'));
  await expect
    .element(page.getByRole('button', { name: 'Рабочая папка: /work/letters/' }))
    .toHaveTextContent('letters');
  // The array must match in length too, so the click on the missing folder may not have sent a
  // call of its own.
  expect(main.received('chatSetWorkingDirectory')).toMatchObject([{ workingDirectory: '/work/letters/' }]);
  expect(main.received('chatPickFolder')).toEqual([]);
});

test('an old chat keeps the folder that it was made with', async () => {
  rememberFolders('/work/letters');
  // JSX attribute text has no backslash escapes, so this path really holds single backslashes and
  // ends in one. The remembered folder is there to show that a locked chat offers no submenu in
  // spite of it.
  await render(<FolderChip workingDirectory="C:\Работа\Отчёты\" directory="" legacy onChange={() => {}} />);
  const chip = page.getByRole('button', { name: /^Рабочая папка/ });
  await expect.element(chip).toHaveTextContent('Отчёты');
  await userEvent.click(chip);
  await expect.element(entry('Показать в файловом менеджере')).toBeEnabled();
  await expect.element(entry('Сменить папку…')).toHaveAttribute('aria-disabled', 'true');
  await expect.element(page.getByText(/начните новый чат/)).toBeVisible();
});

test('what the assistant has made in a chat without a folder is found in the chat’s own', async () => {
  const chip = page.getByRole('button', { name: /^Нет папки/ });
  // With neither a folder nor a directory there is no path to show, so the menu holds only the
  // choice of a folder.
  const inFolder = { workingDirectory: null, legacy: false, onChange: () => {} };
  const { rerender } = await render(<FolderChip {...inFolder} directory="" />);
  await userEvent.click(chip);
  await expect.element(entry('Выбрать папку…')).toBeVisible();
  expect(entry('Показать в файловом менеджере').query()).toBeNull();
  await userEvent.keyboard('{Escape}');

  main.reset({ answers: { chatRevealPath: () => success(null) } });
  await rerender(<FolderChip {...inFolder} directory="/chats/a" />);
  await userEvent.click(chip);
  await userEvent.click(entry('Показать в файловом менеджере'));
  await expect.poll(() => main.received('chatRevealPath')).toEqual(['/chats/a']);
});
