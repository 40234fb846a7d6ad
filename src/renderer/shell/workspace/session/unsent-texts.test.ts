import { expect, test } from 'vitest';
import { createThreadRuntime } from '../../../thread-runtime/thread-runtime.ts';
import { type ActiveChat, draftSession } from '../active-chat.ts';
import { createUnsentTexts } from './unsent-texts.ts';

function openWindow() {
  const unsent = createUnsentTexts();
  let leave = () => {};
  return {
    unsent,
    open(chat: ActiveChat) {
      leave();
      const runtime = createThreadRuntime({ adapter: { run: async function* () {} } });
      leave = unsent.hold(runtime, () => chat);
      return runtime.composer;
    },
  };
}

test('new chats share one place, in which nothing replaces what waits there', () => {
  const { unsent, open } = openWindow();
  const left = draftSession();
  open(left).setText('Сначала');
  const next = open(draftSession());
  expect(next.state.text).toBe('Сначала');
  unsent.bringBack(left, 'Не ушло');
  expect(next.state.text).toBe('Сначала');
  expect(open({ ...draftSession(), draft: false, id: 'chat' }).state.text).toBe('');
  expect(open(draftSession()).state.text).toBe('Не ушло\n\nСначала');
});

test('what got nowhere comes back at once where its chat is open again and nothing is written', () => {
  const { unsent, open } = openWindow();
  const left = draftSession();
  open(left);
  const next = open(draftSession());
  unsent.bringBack(left, 'Не ушло');
  expect(next.state.text).toBe('Не ушло');
});

test('of a temporary chat that was never made nothing stays', () => {
  const { unsent, open } = openWindow();
  const temporary = draftSession({ temporary: true });
  open(temporary).setText('Секрет');
  unsent.bringBack(temporary, 'Секрет');
  for (const chat of [draftSession(), draftSession({ temporary: true })]) expect(open(chat).state.text).toBe('');
});
