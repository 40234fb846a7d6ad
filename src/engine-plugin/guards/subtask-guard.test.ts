/*
 * Checks which tool rules of a turn are carried into a subtask that is taken up again, and when
 * taking it up is refused. rulesToCarry is tested on bare lists, guardSubtask against a host that
 * records the rules written to it.
 */
import { expect, it } from 'vitest';
import type { PermissionRule } from '../engine-conversations.ts';
import { testHost } from '../test-host.ts';
import { guardSubtask, rulesToCarry } from './subtask-guard.ts';

/**
 * Short form of a rule for any pattern: "a deny" becomes permission "a", pattern "*", action
 * "deny".
 */
const rule = (text: string): PermissionRule => {
  const [permission = '', action = ''] = text.split(' ');
  return { permission, pattern: '*', action: action as PermissionRule['action'] };
};
const rules = (...texts: string[]) => texts.map(rule);

// Columns: title, rules of the turn, rules of the subtask, rules to add. In the last row the turn
// says nothing about connectors, so the subtask's own "deny" gives way to "ask".
it.each([
  ['nothing when both agree', ['screenshot deny'], ['screenshot deny'], []],
  [
    'what the subtask lacks or has otherwise',
    ['a deny', 'b allow', 'c ask'],
    ['b deny', 'c ask'],
    ['a deny', 'b allow'],
  ],
  ['what counts, not what was overruled', ['a allow', 'a deny'], ['a deny'], []],
  ['a question before connectors', ['a deny'], ['orvanta_* deny'], ['a deny', 'orvanta_* ask']],
])('carries %s into a subtask', (_, turn, subtask, carried) => {
  expect(rulesToCarry(rules(...turn), rules(...subtask))).toEqual(rules(...carried));
});

it('takes up only subtasks of the same chat, with the rules of the turn', async () => {
  const { host, written } = await testHost({
    conversations: {
      chat: { permission: rules('screenshot deny') },
      own: { parentID: 'chat' },
      deeper: { parentID: 'own' },
      foreign: { parentID: 'other' },
      other: {},
    },
  });
  const guard = (task_id?: string) => guardSubtask(host.client, 'chat', { task_id });

  // Without a task_id there is nothing to carry over, so the single write below comes from
  // "deeper", which reaches the chat through "own".
  await guard();
  await guard('deeper');
  expect(written).toEqual([{ sessionID: 'deeper', permission: rules('screenshot deny') }]);
  await expect(guard('foreign')).rejects.toThrow('This task_id is not a subtask of this chat.');
  // An id that the engine doesn't know gets the same refusal as another chat's subtask.
  await expect(guard('never-there')).rejects.toThrow('This task_id is not a subtask of this chat.');
});

it('refuses a subtask while nobody can tell whose it is, or while its rules cannot be set', async () => {
  const { host } = await testHost({
    conversations: { own: { parentID: 'chat' }, chat: { permission: rules('a deny') } },
  });
  const { session } = host.client;
  // Status 500 leaves open whether the conversation exists, unlike a 404, so the refusal has its
  // own message.
  const down = async () => ({ error: 'down', response: { status: 500 } });
  const guard = (changed: Partial<typeof session>) =>
    guardSubtask({ session: { ...session, ...changed } }, 'chat', { task_id: 'own' });

  await expect(guard({ get: down })).rejects.toThrow('Orvanta could not check which chat this task_id belongs to.');
  // Here the subtask is known to be the chat's, but it lacks "a deny"; it must not run without
  // that rule.
  await expect(guard({ update: down })).rejects.toThrow("Orvanta could not carry this turn's tool rules over");
});
