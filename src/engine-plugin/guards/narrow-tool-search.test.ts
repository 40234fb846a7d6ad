/*
 * Checks that the tool search is limited to reading tools unless the application clearly says that
 * the chat has read no page.
 */
import { expect, it } from 'vitest';
import { testHost } from '../test-host.ts';
import { narrowToolSearch } from './narrow-tool-search.ts';

it.each([
  ['has read no page', { body: { read: false } }, {}],
  ['has read a page', { body: { read: true } }, { readOnly: true }],
  ['has no browser to ask', { status: 404 }, { readOnly: true }],
])('when the chat %s, the tool search asks with %o', async (_, answer, added) => {
  // The call comes from a subtask, yet the browser's route must be asked about "chat", its parent.
  const { host, calls } = await testHost({ answer: () => answer, conversations: { subtask: { parentID: 'chat' } } });
  const args = { query: 'почта' };
  await narrowToolSearch(host, 'subtask', args);
  expect(args).toEqual({ query: 'почта', ...added });
  expect(calls).toEqual([{ route: 'browser', secret: 'the secret', body: { sessionID: 'chat', tool: 'page_read' } }]);
});
