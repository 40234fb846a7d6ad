/*
 * Drives a thread in the browser up to the point where its message is held back by files, then
 * presses a button on the card that asks about it. `send` opens the thread, appends one message
 * and returns once the card is visible; the tests then check what reached `main`. `fileDecisions`
 * is state shared by the module, so both tests end by checking that the session has left its list.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { TablesWait } from '../../../shared/tables-wait.ts';
import { main } from '../../testing/fake-bridge.ts';
import { openThread } from '../../testing/open-thread.tsx';
import { createOpencodeAdapter } from '../following/opencode-adapter.ts';
import { fileDecisions } from '../following/outgoing-send.ts';

const decision = page.getByRole('region', { name: 'Сообщение ждёт вашего решения' });
const button = (name: string) => decision.getByRole('button', { name });
const messageField = page.getByRole('textbox', { name: 'Сообщение', exact: true });

const NAMES = ['Отчёт.docx', 'Смета.pdf'];
/**
 * Already settled with nothing ready and both names failed, so the card doesn't depend on timing.
 */
const UNREADABLE = {
  names: NAMES,
  documents: true,
  settled: Promise.resolve({ ready: [], failed: NAMES.map((name) => ({ name, reason: 'Файл пустой.' })) }),
  cancel() {},
};

async function send(documents: typeof UNREADABLE | null) {
  const { thread } = await openThread([], {
    run: createOpencodeAdapter({
      session: async () => ({ sessionID: 'session-1', directory: '' }),
      getModelId: () => 'model-1',
      getSkillNames: () => [],
      workingDirectory: () => null,
      documentsReady: () => documents,
    }).run,
  });
  thread.append({ text: 'Сверь' });
  await expect.element(decision).toBeVisible();
  expect(fileDecisions.state.sessions).toEqual(['session-1']);
  return thread;
}

test('a message whose documents can’t be read goes without them, or comes back', async () => {
  main.reset();
  await send(UNREADABLE);
  // The text content of list items is joined without a separator, hence no space between the two
  // rows.
  await expect.element(decision).toHaveTextContent('Отчёт.docx: Файл пустой.Смета.pdf: Файл пустой.');
  await expect.element(page.getByRole('button', { name: 'Отменить' })).toHaveLength(1);
  expect(main.prompts).toEqual([]);
  await userEvent.click(button('Продолжить без файла'));
  await expect.poll(() => main.prompts.length).toBe(1);
  await expect.element(decision).not.toBeInTheDocument();
  await expect.element(messageField).toHaveFocus();
  expect(fileDecisions.state.sessions).toEqual([]);
});

test.each([
  ['Работать с частями', 1],
  ['Отменить', 0],
])('a message whose tables don’t fit together waits for “%s”', async (choice, partsChosen) => {
  let status: TablesWait | null = { stage: 'refused', tables: [{ title: 'Продажи', why: 'Разные колонки.' }] };
  // The prompt stays pending until `accept` is called, which keeps the turn waiting while the card
  // is up.
  let accept = () => {};
  const prompt = new Promise<{ ok: true; value: null }>((resolve) => {
    accept = () => resolve({ ok: true, value: null });
  });
  const chatWorkWithParts = () => {
    status = null;
    accept();
  };
  main.reset({ prompt, answers: { chatTablesWaitStatus: () => status, chatWorkWithParts } });
  const thread = await send(null);
  await expect.element(decision).toHaveTextContent('Разные колонки.С частями ассистент');
  await userEvent.click(button(choice));
  await expect.element(decision).not.toBeInTheDocument();
  expect(main.received('chatWorkWithParts')).toHaveLength(partsChosen);
  // Going on gives 1 - 1 = 0 aborts, cancelling 1 - 0 = 1.
  expect(main.aborts).toBe(1 - partsChosen);
  // After a cancel nobody has resolved the prompt yet; after going on this second resolve does
  // nothing.
  accept();
  thread.cancel();
  await expect.poll(() => fileDecisions.state.sessions).toEqual([]);
});
