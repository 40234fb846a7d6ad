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

test('a list that was put in place holds against whatever was being read; the counts are the latest told', async () => {
  const answers: ((reply: BoxReply) => void)[] = [];
  main.reset({ answers: { apiRequest: () => new Promise((resolve) => answers.push(resolve)) } });
  const list = createConnectorList();
  const reading = list.reread();
  await expect.poll(() => answers.length).toBe(1);
  list.replace([]);
  const body = { connectors: [{ id: 'old' }], searchableTools: 12, searchableSkills: -1 };
  answers[0]!({ outcome: 'response', status: 200, body });
  await reading;
  expect(list.state).toMatchObject({ views: [], searchable: { tools: 12, skills: null } });
});

test('a list that was read once stays when it can’t be read anew, and says why', async () => {
  main.reset({ answers: { apiRequest: () => reply({ id: 'crm' }) } });
  const list = createConnectorList();
  await list.reread();
  const failures = [];
  for (const answer of [{ outcome: 'unreachable' }, { outcome: 'response', status: 200, body: [] }] as const) {
    main.answers.apiRequest = () => answer;
    await list.reread();
    failures.push(list.state.failure);
  }
  expect(failures).toEqual(['Сервер недоступен', 'Сервер ответил не тем — список не разобрать']);
  expect(list.state.views.map(({ id }) => id)).toEqual(['crm']);
  main.answers.apiRequest = () => reply();
  await list.reread();
  expect(list.state).toMatchObject({ views: [], failure: null });
});

test('a connector is read as far as it makes sense', async () => {
  const connection = { status: 'expired', connectedAt: '2026-01-01', expiresAt: '', valuesSet: true };
  const login = { id: 'login', label: 'Логин', secret: false, linkParam: 'user' };
  const personalAccess = { fields: [login, { id: 'Key', label: 'Ключ' }, { id: 'key', label: ' ' }] };
  const tools = [{ name: 'search', description: 'Ищет' }, { name: '' }, null];
  const jira = { id: 'c1', name: 'Jira', slug: 'jira', authMode: 'shared', tools, personalAccess, connection };
  main.reset({ answers: { apiRequest: () => reply(jira, { name: 'nameless' }, { id: 'c2' }) } });
  const list = createConnectorList();
  await list.reread();
  expect(list.state.views).toEqual([
    {
      ...{ id: 'c1', name: 'Jira', slug: 'jira', description: null, authMode: 'shared' },
      tools: [{ name: 'search', description: 'Ищет', group: 'write', alwaysAsk: false }],
      personalAccess: { fields: [{ ...login, hint: '' }] },
      connection: { status: 'expired', connectedAt: '2026-01-01', expiresAt: null, valuesSet: true },
    },
    {
      ...{ id: 'c2', name: 'c2', slug: 'c2', description: null, authMode: 'per_user', tools: [] },
      connection: { status: 'not_connected', connectedAt: null, expiresAt: null },
    },
  ]);
});
