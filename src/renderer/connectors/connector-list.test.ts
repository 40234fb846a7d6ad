import { expect, test } from 'vitest';
import type { BoxReply } from '../../shared/box-reply.ts';
import { main } from '../testing/fake-bridge.ts';
import { createConnectorList } from './connector-list.ts';

const reply = (...connectors: unknown[]): BoxReply => ({ outcome: 'response', status: 200, body: { connectors } });

test('the reading that began last holds, whichever answers first', async () => {
  const answers: ((reply: BoxReply) => void)[] = [];
  main.reset({ answers: { apiRequest: () => new Promise((resolve) => answers.push(resolve)) } });
  const list = createConnectorList();
  const readings = [list.reread(), list.reread(), list.reread()];
  await expect.poll(() => answers.length).toBe(3);
  answers[1]!(reply({ id: 'new' }));
  answers[0]!(reply({ id: 'old' }));
  answers[2]!({ outcome: 'response', status: 200, body: {} });
  await Promise.all(readings);
  expect(list.state.views.map(({ id }) => id)).toEqual(['new']);
});

test('a connector is read as far as it makes sense', async () => {
  const connection = { status: 'expired', connectedAt: '2026-01-01', expiresAt: '' };
  const tools = [{ name: 'search', description: 'Ищет' }, { name: '' }, null];
  const jira = { id: 'c1', name: 'Jira', slug: 'jira', authMode: 'shared', tools, connection };
  const body = { connectors: [jira, { name: 'nameless' }, { id: 'c2' }], searchableTools: 5, searchableSkills: -1 };
  main.reset({ answers: { apiRequest: () => ({ outcome: 'response', status: 200, body }) } });
  const list = createConnectorList();
  await list.reread();
  expect(list.state.searchable).toEqual({ tools: 5, skills: null });
  expect(list.state.views).toEqual([
    {
      ...{ id: 'c1', name: 'Jira', slug: 'jira', description: null, authMode: 'shared' },
      tools: [{ name: 'search', description: 'Ищет' }],
      connection: { status: 'expired', connectedAt: '2026-01-01', expiresAt: null },
    },
    {
      ...{ id: 'c2', name: 'c2', slug: 'c2', description: null, authMode: 'per_user', tools: [] },
      connection: { status: 'not_connected', connectedAt: null, expiresAt: null },
    },
  ]);
});
