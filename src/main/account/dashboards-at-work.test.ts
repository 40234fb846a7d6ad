/*
 * Runs a whole account block against a test server and drives its chats with scripted prompts,
 * each of which spells out a show_artifact call with its arguments. The outcome is read back from
 * three sides: the receipts in the chat's history, the notices collected in told, and the
 * artifacts listed or loaded through the block. Both tests count the versions left behind when a
 * dashboard is shown more than once.
 */
import { expect, test, vi } from 'vitest';
import { historyReceipts } from '../../dashboard-spec/artifact-receipt.ts';
import { startTestBox } from '../server/test-box.ts';
import { openTestAccount } from './test-account.ts';
import { openTestChat, PATIENCE } from './test-chat.ts';

const revenue = { id: 'revenue', agg: 'sum', column: 'Выручка' };
const call = (args: object) => `вызови show_artifact ${JSON.stringify(args)}`;
const dashboard = (title: string) => ({
  version: 2,
  title,
  datasets: [{ id: 'ds_sales_2025', version: 1 }],
  slices: { total: { dataset: 'ds_sales_2025', measures: [revenue] } },
  blocks: [{ id: 'total', kind: 'number', title: 'Выручка', value: 'total.revenue' }],
});

test('the model shows a dashboard that the server has computed; what it changes in one turn is one version', async () => {
  const account = await openTestAccount(await startTestBox({ examples: true }));
  const chat = await openTestChat(account);
  const receipts = async () => {
    const loaded = await account.block.chat.loadMessages(chat);
    return loaded.ok ? historyReceipts(loaded.value) : [];
  };

  // The spec goes in as JSON text with its closing brace cut off, and the call is still expected
  // to save version 1.
  await chat.send(call({ spec: JSON.stringify(dashboard('Первый')).slice(0, -1) }));
  expect(await chat.answer()).toContain('Shown to the person');
  const [first] = await receipts();
  expect(first).toMatchObject({ version: 1, saved: true, title: 'Первый' });
  expect(account.told).toContain('artifactSaved');

  const artifactId = first?.artifactId;
  // Both calls stand in one message and name the same artifactId, so they change one artifact
  // within one turn.
  await chat.send(['Второй', 'Третий'].map((title) => call({ artifactId, spec: dashboard(title) })).join('\n'));
  await chat.answer(2);
  expect((await receipts()).map(({ version, title }) => [version, title])).toEqual([
    [1, 'Первый'],
    [2, 'Второй'],
    [2, 'Третий'],
  ]);
  // The sent spec holds no sliceResults, so the number in the row must have been computed after
  // the call. The title shows that the later call of the turn wins.
  expect(await account.block.artifacts.version(artifactId ?? '', 2)).toMatchObject({
    ok: true,
    value: { spec: { title: 'Третий', sliceResults: { slices: { total: { rows: [[expect.any(Number)]] } } } } },
  });
});

test('a turn that is stopped while its dashboard is saved leaves no second copy when it is asked for again', async () => {
  const account = await openTestAccount(await startTestBox({ examples: true }));
  const { block, box, told } = account;
  const chat = await openTestChat(account);
  // Holds the save open for half a second, so that the abort below falls in the middle of it.
  const mend = box.fail('POST /v1/artifacts', { delayMs: 500 });
  await chat.send(call({ spec: dashboard('Продажи') }));
  const isSaving = () => box.requests().some(({ method, path }) => method === 'POST' && path === '/v1/artifacts');
  // An abort before the request has reached the server would stop a turn that has nothing to save
  // yet.
  await vi.waitFor(() => expect(isSaving()).toBe(true), PATIENCE);
  expect(await block.chat.abort(chat)).toMatchObject({ ok: true });
  await vi.waitFor(() => expect(told).toContain('artifactSaved'), PATIENCE);
  mend();

  await chat.send(call({ spec: dashboard('Продажи') }));
  await chat.answer(2);
  const listed = await block.artifacts.list();
  // One entry at version 2: the repeated call went on with the artifact of the stopped turn
  // instead of adding another of the same title.
  expect(listed.ok && listed.value.filter(({ title }) => title === 'Продажи')).toMatchObject([{ headVersion: 2 }]);
});
