/*
 * Runs the chat's actions menu in a browser against a faked bridge, through three saves and then
 * two copies. Each round swaps in the next answer of the bridge, presses an entry and polls for
 * the request and the toast, because both arrive asynchronously. The rounds share one open app and
 * its list of toasts, so their order matters.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { refusal, success } from '../../../shared/result.ts';
import { main } from '../../testing/fake-bridge.ts';
import { openApp } from '../../testing/open-app.tsx';
import { session } from '../../testing/sample-chats.ts';

/**
 * Title and description are separate elements, and textContent joins them without a space, which
 * is why the expected strings look run together.
 */
const toasts = () =>
  [...document.querySelectorAll('[data-slot="toast"][data-state="open"]')].map((each) => each.textContent);

async function choose(entry: string) {
  await userEvent.click(page.getByRole('button', { name: 'Действия с чатом' }).last());
  await userEvent.click(page.getByRole('menuitem', { name: entry }));
}

test('the whole chat is saved or copied, and whatever goes wrong is told', async () => {
  const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  const history = [{ info: { id: 'q', role: 'user' }, parts: [{ type: 'text', text: 'Привет' }] }];
  await openApp({
    signedIn: true,
    sessionStatus: success('idle'),
    history,
    answers: { chatListSessions: () => success([session('session-1', { title: 'Отчёт' })]) },
  });
  // The cancelled save comes first, while no toast is up, so that an empty list can show that
  // cancelling tells nothing.
  const outcomes = [
    [{ state: 'cancelled' }, []],
    [{ state: 'failed' }, ['Не удалось сохранить чатПопробуйте ещё раз или выберите другую папку.']],
    [{ state: 'saved', path: '/home/Отчёт.md' }, ['Чат сохранён/home/Отчёт.md']],
  ] as const;
  for (const [index, [outcome, told]] of outcomes.entries()) {
    main.answers.chatSaveMarkdown = () => outcome;
    await choose('Скачать как Markdown');
    await expect.poll(() => main.received('chatSaveMarkdown').length).toBe(index + 1);
    // Earlier toasts may still be open, so just the first is compared; slice gives an empty list
    // where there is none.
    await expect.poll(() => toasts().slice(0, 1)).toEqual(told);
  }
  const { title, markdown } = main.received('chatSaveMarkdown')[0]!;
  expect(title).toBe('Отчёт');
  expect(markdown).toContain('# Отчёт\n\n- Дата: ');
  expect(markdown).toContain('\n\n## Пользователь\n\nПривет\n\n');

  await choose('Копировать как Markdown');
  // One call with the very text that was saved: both entries must compose the same Markdown.
  await expect.poll(() => writeText.mock.calls).toEqual([[markdown]]);
  await expect.poll(() => toasts()[0]).toBe('Скопировано');
  main.answers.chatLoadMessages = () => refusal('Нет связи.');
  await choose('Копировать как Markdown');
  await expect.poll(() => toasts()[0]).toBe('Не удалось выгрузить чатПопробуйте ещё раз.');
});
