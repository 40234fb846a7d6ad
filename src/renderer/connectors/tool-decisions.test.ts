import { expect, test } from 'vitest';
import type { BoxReply } from '../../shared/box-reply.ts';
import { main } from '../testing/fake-bridge.ts';
import { createToolDecisionList, toolKey } from './tool-decisions.ts';

const reply = (decisions: Readonly<Record<string, string>>): BoxReply => ({
  ...{ outcome: 'response', status: 200 },
  body: { decisions: Object.entries(decisions).map(([tool, decision]) => ({ connectorId: 'crm', tool, decision })) },
});

test('a decision holds at once, and no list that was asked for before takes it back', async () => {
  main.reset({ answers: { apiRequest: () => reply({ find: 'ask' }) } });
  const list = createToolDecisionList();
  const decisionOf = (tool: string) => list.state.decisions?.get(toolKey('crm', tool));
  await list.reread();

  let answer = (_reply: BoxReply) => {};
  main.answers.apiRequest = () => new Promise<BoxReply>((resolve) => (answer = resolve));
  const earlier = list.reread();
  main.answers.adminRequest = () => reply({ find: 'block', send: 'block' });
  await list.decide('crm', { group: 'write', decision: 'block' });
  answer(reply({ find: 'ask' }));
  await earlier;
  expect([decisionOf('find'), decisionOf('send')]).toEqual(['block', 'block']);

  // It may have been kept though nobody answered.
  main.answers.adminRequest = () => ({ outcome: 'unreachable' });
  main.answers.apiRequest = () => reply({ find: 'allow' });
  const lost = await list.decide('crm', { tool: 'find', decision: 'allow' });
  expect([lost.ok, decisionOf('find')]).toEqual([false, 'allow']);
});
