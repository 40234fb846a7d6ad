/*
 * Checks which sessions still trace back to their chat once a deletion or the size limit has cut
 * links out of the parent map.
 */
import { expect, test } from 'vitest';
import { readSessionKinshipUpdate, SessionKinship } from './session-kinship.ts';

const kin = (id: string, parentID: string | null) => ({ id, parentID });

test('a session deleted leaves its descendants on their own', () => {
  const kinship = new SessionKinship();
  kinship.seed([kin('deeper', 'subtask'), kin('subtask', 'chat'), kin('other', 'chat'), kin('chat', null)]);
  expect(['deeper', 'subtask', 'chat', 'stranger'].map((id) => kinship.rootOf(id))).toEqual([
    'chat',
    'chat',
    'chat',
    'stranger',
  ]);
  // The id is read from properties.info, as sessionID is null; the parentID beside it plays no
  // part in a deletion.
  const event = { type: 'session.deleted', sessionID: null, properties: { info: { id: 'subtask', parentID: 'chat' } } };
  kinship.apply(readSessionKinshipUpdate(event)!);
  expect(['deeper', 'subtask', 'other'].map((id) => kinship.rootOf(id))).toEqual(['deeper', 'subtask', 'chat']);
});

test('of a list too long to keep, the newest sessions are known', () => {
  const kinship = new SessionKinship();
  // seed records from the back, so subtask-2000 goes in first and is dropped when the 2001st link
  // passes the limit of 2000.
  kinship.seed(Array.from({ length: 2001 }, (_, index) => kin(`subtask-${index}`, 'chat')));
  expect(kinship.rootOf('subtask-0')).toBe('chat');
  expect(kinship.rootOf('subtask-2000')).toBe('subtask-2000');
});
