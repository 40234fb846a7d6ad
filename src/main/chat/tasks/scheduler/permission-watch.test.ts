/*
 * Feeds made-up engine events to a permission watch that follows one chat, and checks the changes
 * it reports. A request passes through three steps: the engine asks, the person is shown it, and
 * an answer comes back. The ends of turns are tested apart from that, as is the link from subtasks
 * to their chat.
 */
import { expect, test } from 'vitest';
import { PermissionWatch } from './permission-watch.ts';

function watchedChat() {
  const watch = new PermissionWatch();
  watch.watch('chat');
  // The event's own session is null, so the watch has to find it in the properties.
  const tell = (type: string, properties: Readonly<Record<string, unknown>>) =>
    watch.apply({ id: null, type, sessionID: null, directory: null, project: null, properties });
  return { watch, tell };
}

const born = (id: string, parentID: string) => ({ info: { id, parentID } });

test("a subtask's request counts for its chat once the person sees it, and until all are answered", () => {
  const { watch, tell } = watchedChat();
  tell('session.created', born('subtask', 'chat'));
  // Two steps lie between this session and the chat, so the root has to be found through
  // "subtask".
  tell('session.updated', born('deeper', 'subtask'));
  tell('permission.asked', { sessionID: 'deeper', id: 'one' });
  tell('permission.asked', { sessionID: 'chat', id: 'two' });
  tell('permission.asked', { sessionID: 'stranger', id: 'three' });
  expect(watch.waiting('chat')).toBe(false);

  expect(watch.shown('one')).toEqual({ kind: 'asked', root: 'chat' });
  // Showing a request uses it up, so a second time reports nothing. Request "three" was never
  // noted, as its session leads to no watched chat.
  expect(watch.shown('one')).toBeNull();
  expect(watch.shown('three')).toBeNull();
  watch.shown('two');
  // Request "two" is still open, so this answer clears nothing yet. The two replies name their
  // request under different keys, and both are understood.
  expect(tell('permission.replied', { sessionID: 'deeper', requestID: 'one' })).toBeNull();
  expect(watch.waiting('chat')).toBe(true);
  expect(tell('permission.replied', { sessionID: 'chat', id: 'two' })).toEqual({ kind: 'cleared', root: 'chat' });
  expect(watch.waiting('chat')).toBe(false);
});

test.each([
  ['session.idle', {}, 'idle'],
  ['session.error', { error: { name: 'MessageAbortedError' } }, 'stopped'],
  ['session.error', { error: { name: 'ProviderError' } }, 'error'],
])('%s with %j ends a turn as "%s", if the chat was seen at work', (type, details, how) => {
  const { tell } = watchedChat();
  const end = () => tell(type, { sessionID: 'chat', ...details });
  // Not seen busy since the watch began, the chat can only be ending an earlier turn.
  expect(end()).toBeNull();
  tell('session.created', born('subtask', 'chat'));
  tell('session.status', { sessionID: 'subtask', status: { type: 'busy' } });
  // A subtask at work doesn't count as the chat at work, and further down its end isn't the chat's
  // end either.
  expect(end()).toBeNull();
  tell('session.status', { sessionID: 'chat', status: { type: 'busy' } });
  expect(tell(type, { sessionID: 'subtask', ...details })).toBeNull();
  expect(end()).toEqual({ kind: 'ended', root: 'chat', how });
});

test('sessions that name each other as parents stop nothing', () => {
  const { tell } = watchedChat();
  tell('session.created', born('one', 'other'));
  tell('session.created', born('other', 'one'));
  // The search for a root has to stop by itself here; following the parents blindly would go round
  // for ever.
  expect(tell('session.idle', { sessionID: 'one' })).toBeNull();
});

test('of too many subtasks, the one that was met first is forgotten', () => {
  const { watch, tell } = watchedChat();
  for (let count = 0; count < 2000; count += 1) tell('session.created', born(`subtask-${count}`, 'chat'));
  // An update doesn't make a subtask count as newer: "subtask-0" is still the oldest of the 2000
  // and gives way to the next one, while "subtask-1" stays.
  tell('session.updated', born('subtask-0', 'chat'));
  tell('session.created', born('one-more', 'chat'));
  for (const id of ['subtask-0', 'subtask-1']) tell('permission.asked', { sessionID: id, id });
  expect(watch.shown('subtask-0')).toBeNull();
  expect(watch.shown('subtask-1')).toEqual({ kind: 'asked', root: 'chat' });
});
