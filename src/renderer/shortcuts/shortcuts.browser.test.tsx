/*
 * Drives the app in a browser to check that key chords and application menu items act on the chat,
 * and that an open layer holds them back. Tests that need an open chat start with `openChat`,
 * which sends one message; they then press Ctrl+N through `pressN` or push a menu command through
 * the fake bridge. The result of `pressN` tells whether a handler took the key, so the tests can
 * see a chord being let through as well as one being used.
 */
import { afterEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { main } from '../testing/fake-bridge.ts';
import { messageField } from '../testing/message-field.ts';
import { openApp } from '../testing/open-app.tsx';
import { useOwnStorage } from '../testing/own-storage.ts';
import { modalOpen } from './use-shortcut.ts';

const chat = page.getByRole('log', { name: 'Переписка' });

async function openChat(): Promise<void> {
  // The focus has to be in the message field before typing, as `userEvent.keyboard` writes to
  // whatever has the focus.
  await openApp({ signedIn: true });
  await expect.element(messageField).toHaveFocus();
  await userEvent.keyboard('Привет{Enter}');
  await expect.element(chat).toBeVisible();
}

/** As the key that writes "т" on a Russian keyboard; gives whether the window has taken it. */
function pressN(more: KeyboardEventInit = {}): boolean {
  const press = { key: 'т', code: 'KeyN', ctrlKey: true, bubbles: true, cancelable: true, ...more };
  // `dispatchEvent` returns false once a handler has called `preventDefault`, so the negation
  // gives true for a chord that was taken.
  return !document.body.dispatchEvent(new KeyboardEvent('keydown', press));
}

function openLayer(): void {
  const layer = document.createElement('div');
  layer.ariaModal = 'true';
  // The mark lets the last test of such a layer name it as an exception to `modalOpen`.
  layer.toggleAttribute('data-search-palette');
  document.body.append(layer);
}

// The layer is appended to the body by hand, outside what the app renders; left there, it would
// hold back the chords of the tests that follow.
afterEach(() => document.querySelector('[aria-modal]')?.remove());

test.each([
  ['Ctrl+N', () => pressN()],
  ['the application menu', () => main.push('menuCommand', 'new-chat')],
])('%s starts a fresh chat, where one can write at once', async (_, start) => {
  await openChat();
  start();
  await expect.element(page.getByRole('heading', { name: 'Чем помочь?' })).toBeVisible();
  await expect.element(messageField).toHaveFocus();
  await userEvent.keyboard('Ещё{Enter}');
  // One session comes from `openChat` and the second from the message written here, so a count of
  // 2 shows that this message didn't go to the old chat.
  await expect.poll(() => main.received('chatCreateSession').length).toBe(2);
});

test('a key held down starts one chat, and what is written there stays', async () => {
  await openChat();
  pressN();
  await expect.element(messageField).toHaveFocus();
  await userEvent.keyboard('Начало');
  // A repeated press is still taken, because `useShortcut` prevents the default before it looks at
  // `repeat`; only the run is skipped, which is why the text written so far survives.
  expect(pressN({ repeat: true })).toBe(true);
  await userEvent.keyboard(' письма');
  await expect.element(messageField).toHaveValue('Начало письма');
});

test('under a modal layer neither chords nor menu commands act', async () => {
  await openChat();
  openLayer();
  expect(pressN()).toBe(false);
  main.push('menuCommand', 'new-chat');
  await userEvent.keyboard('Дальше');
  await expect.element(chat).toBeVisible();
  // The same layer blocks when nothing is excepted, but doesn't count once its attribute is
  // passed.
  expect(modalOpen(['data-search-palette'])).toBe(false);
});

test('an open menu has the keyboard to itself, until it begins to close', async () => {
  useOwnStorage();
  await openChat();
  await userEvent.click(page.getByRole('button', { name: 'orvanta.example.org' }));
  await expect.element(page.getByRole('menu')).toBeVisible();
  expect(pressN()).toBe(false);
  await expect.element(chat).toBeInTheDocument();
  await userEvent.keyboard('{Escape}');
  // Nothing waits for the menu to leave the page: a layer with `data-state="closed"` no longer
  // matches, so the chord works while it fades.
  expect(pressN()).toBe(true);
  await expect.element(messageField).toHaveFocus();
  await expect.element(chat).not.toBeInTheDocument();
});

test('the list of keys opens and closes by its own, and holds the others back', async () => {
  await openChat();
  await userEvent.keyboard('{Control>}/{/Control}');
  const list = page.getByRole('dialog', { name: 'Горячие клавиши' });
  // The text content joins the label and its keys without a space between them.
  await expect.element(list.getByRole('region', { name: 'Чаты' })).toHaveTextContent('Новый чатCtrl+N');
  expect(pressN()).toBe(false);
  await userEvent.keyboard('{Control>}/{/Control}');
  await expect.element(list).not.toBeInTheDocument();
  await expect.element(messageField).toHaveFocus();
  await expect.element(chat).toBeVisible();
});

test('whoever looks a key up while changing a message goes on there', async () => {
  await openChat();
  await userEvent.click(page.getByRole('button', { name: 'Изменить' }));
  const edit = page.getByRole('textbox', { name: 'Изменить сообщение' });
  await expect.element(edit).toHaveFocus();
  await userEvent.keyboard('{Control>}/{/Control}');
  await expect.element(page.getByRole('dialog')).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await expect.element(edit).toHaveFocus();
});

test('a sign-out from the application menu that fails is told', async () => {
  await openApp({ signedIn: true, answers: { authLogout: () => Promise.reject(new Error('No answer')) } });
  await expect.element(messageField).toHaveFocus();
  main.push('menuCommand', 'sign-out');
  await expect.element(page.getByRole('alert')).toHaveTextContent('Выйти не удалось');
});

test('the menu opens below its button', async () => {
  await openApp();
  const button = page.getByRole('button', { name: 'Меню' });
  await userEvent.click(button);
  const { left, bottom } = button.element().getBoundingClientRect();
  // The whole list of calls is compared, so a second popup for one click would fail here too.
  expect(main.received('menuPopup')).toEqual([{ left, bottom }]);
});
