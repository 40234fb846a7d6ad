/*
 * Plays the other side of the bridge through `main`, whose answers are exchanged between calls,
 * and checks what the list keeps when replies cross, get lost or have to wait. The first test
 * holds one reading open while a decision is made, then leaves decisions unanswered. The second
 * collects the pending decisions and releases them by hand.
 */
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
  // This reading stays open until after the decision. `decide` raises the counter of changes, so
  // when the old `ask` arrives, the reading finds its number outdated and drops it.
  const earlier = list.reread();
  main.answers.adminRequest = () => reply({ find: 'block', send: 'block' });
  await list.decide('crm', { group: 'write', decision: 'block' });
  answer(reply({ find: 'ask' }));
  await earlier;
  expect([decisionOf('find'), decisionOf('send')]).toEqual(['block', 'block']);

  // It may have been kept though nobody answered.
  main.answers.adminRequest = () => ({ outcome: 'unreachable' });
  main.answers.apiRequest = () => reply({ find: 'allow' });
  // Without an answer the list is read again. It says `allow`, so this decision counts as kept,
  // and the `block` after it doesn't.
  const kept = await list.decide('crm', { tool: 'find', decision: 'allow' });
  const lost = await list.decide('crm', { tool: 'find', decision: 'block' });
  expect([kept.ok, lost.ok, decisionOf('find')]).toEqual([true, false, 'allow']);
});

test('decisions are sent one after another', async () => {
  const answers: ((reply: BoxReply) => void)[] = [];
  main.reset({ answers: { adminRequest: () => new Promise<BoxReply>((resolve) => answers.push(resolve)) } });
  const list = createToolDecisionList();
  const made = (['ask', 'block', 'allow'] as const).map((decision) => list.decide('crm', { tool: 'find', decision }));
  // Sent all together, the three would make this count 3.
  await expect.poll(() => answers.length).toBe(1);
  answers[0]?.(reply({ find: 'ask' }));
  await expect.poll(() => answers.length).toBe(2);
  answers[1]?.(reply({ find: 'block' }));
  await expect.poll(() => answers.length).toBe(3);
  answers[2]?.(reply({ find: 'allow' }));
  expect((await Promise.all(made)).map(({ ok }) => ok)).toEqual([true, true, true]);
});
