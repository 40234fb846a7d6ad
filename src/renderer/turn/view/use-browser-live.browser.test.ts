import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { BROWSER_NAVIGATE } from '../../../contract/tool-names.ts';
import type { BrowserThread } from '../../../shared/browser-thread.ts';
import { main } from '../../testing/fake-bridge.ts';
import { messageField } from '../../testing/message-field.ts';
import { openApp } from '../../testing/open-app.tsx';

const waiting = (handover: 'save' | null) => ({ tabs: [{ handover: null }, { handover }] }) as unknown as BrowserThread;

test('a browser step says when the agent waits for the person to save a page', async () => {
  let tellFirst = (_: BrowserThread) => {};
  const browserThread = () => new Promise<BrowserThread>((resolve) => (tellFirst = resolve));
  await openApp({ signedIn: true, answers: { browserThread } });
  await expect.element(messageField).toHaveFocus();
  await userEvent.keyboard('Заполни{Enter}');
  await expect.poll(() => main.prompts.length).toBe(1);
  const { write } = main.beginAnswer();
  const call = { id: 'c', messageID: 'answer-1', type: 'tool', tool: BROWSER_NAVIGATE, callID: 'c' };
  main.event('message.part.updated', { part: { ...call, state: { status: 'running', input: {} } } });
  write('Открываю');

  const step = page.getByText('Жду, пока вы проверите и сохраните').first();
  main.push('browserThreadChanged', { sessionID: 'another', thread: waiting('save') });
  await expect.element(step).not.toBeInTheDocument();
  main.push('browserThreadChanged', { sessionID: 'session-1', thread: waiting('save') });
  await expect.element(step).toBeVisible();
  tellFirst(waiting(null));
  await new Promise(requestAnimationFrame);
  await expect.element(step).toBeVisible();
  main.push('browserThreadChanged', { sessionID: 'session-1', thread: waiting(null) });
  await expect.element(step).not.toBeInTheDocument();
});
