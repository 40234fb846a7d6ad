/*
 * Checks which chats the thread reader hands out, which it withholds as null and when it throws
 * instead. The tests build a reader over an engine faked by a table of paths, then look at the
 * result and, where it matters, at the recorded requests and the chats reported as unsyncable. The
 * folder test works on real temporary directories, because there the entries on disk decide.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { orvantaMetadata } from '../../../contract/chat-metadata.ts';
import { createTestLog } from '../../server/test-log.ts';
import { createEngineThreads } from './engine-threads.ts';
import { createKnownChats } from './known-chats.ts';

const CHAT = { id: 'chat', directory: '/work', time: { updated: 1 } };
const MESSAGE = { info: { id: 'm1' }, parts: [{ id: 'p1' }] };

/** An engine that answers from a table of paths; everything else is unknown to it. */
function open(answers: Readonly<Record<string, unknown>>) {
  // Requests in the order they came, with the folder if one was given, so that a test can also
  // show that nothing was asked.
  const asked: string[] = [];
  const unsyncable: string[] = [];
  const chatsRoot = mkdtempSync(join(tmpdir(), 'orvanta-chats-'));
  const request = async ({ path, query }: { path: string; query?: Readonly<Record<string, string>> }) => {
    asked.push(query?.directory ? `${path} in ${query.directory}` : path);
    // A path outside the table gets 404, which the reader takes for a chat that is gone and not
    // for a failure.
    return path in answers ? { status: 200, body: answers[path] } : { status: 404, body: undefined };
  };
  const threads = createEngineThreads({
    engine: { client: () => ({ request }) },
    chatsRoot,
    knownChats: createKnownChats(),
    onUnsyncable: (id) => unsyncable.push(id),
    logger: createTestLog().logger,
  });
  return { threads, asked, unsyncable, chatsRoot };
}

test('a chat is read whole or not at all, and one that is gone is no fault', async () => {
  const path = '/session/chat';
  // The second message has no info and null parts. It is filled up with empty values rather than
  // dropped, so the server gets as many messages as the engine has.
  const { threads, asked } = open({ [path]: CHAT, [`${path}/message`]: [MESSAGE, { parts: null }] });
  expect(await threads.read('chat', '/work')).toEqual({ session: CHAT, messages: [MESSAGE, { info: {}, parts: [] }] });
  expect(asked).toEqual([`${path} in /work`, `${path}/message in /work`]);
  const damaged = open({ [path]: CHAT, [`${path}/message`]: { error: 'busy' } });
  await expect(damaged.threads.read('chat', '/work')).rejects.toThrow('no whole chat');
  // First neither path answers, then the session does while its messages get 404. One missing half
  // is enough for null.
  for (const gone of [{}, { [path]: CHAT }]) {
    expect(await open(gone).threads.read('chat', '/work')).toBeNull();
  }
});

test('nothing that belongs to a temporary chat is read, nor what may belong to one', async () => {
  const temporary = { ...CHAT, id: 'secret', metadata: orvantaMetadata(null, true) };
  const child = { ...CHAT, id: 'child', parentID: 'part' };
  const part = { ...CHAT, id: 'part', parentID: 'secret' };
  const messages = { '/session/child': child, '/session/child/message': [MESSAGE] };
  // The line child, part, secret ends in three ways: at a chat marked temporary, at a 404 for
  // secret, and in a ring where part names child as its parent. The last two can't be followed to
  // an end, so they count as temporary too.
  for (const line of [
    { '/session/part': part, '/session/secret': temporary },
    { '/session/part': part },
    { '/session/part': { ...part, parentID: 'child' } },
  ]) {
    expect(await open({ ...messages, ...line }).threads.read('child', '/work')).toBeNull();
  }
  // A parent that isn't a string ends the line, and with no temporary chat on it the child may be
  // read.
  const known = open({ ...messages, '/session/part': { ...part, parentID: null } });
  expect(await known.threads.read('child', '/work')).not.toBeNull();

  // The child comes before its ancestors and is still marked, since the whole list is learned
  // before its rows are judged. The row with a numeric id is left out.
  const { threads } = open({ '/session': [child, part, temporary, { id: 7 }] });
  expect((await threads.list()).map(({ sessionID, temporary }) => [sessionID, temporary])).toEqual([
    ['child', true],
    ['part', true],
    ['secret', true],
  ]);
});

test('the engine is never led into a folder that brings rules of its own', async () => {
  const answers = { '/session/chat': CHAT, '/session/chat/message': [MESSAGE] };
  const { threads, asked, unsyncable, chatsRoot } = open(answers);
  // A relative name lands under the chats root, an absolute one stays outside it. Entries are made
  // as directories, even AGENTS.MD.
  const folder = (name: string, ...entries: string[]) => {
    const directory = join(name.startsWith('/') ? name : join(chatsRoot, name));
    for (const entry of entries) mkdirSync(join(directory, entry), { recursive: true });
    return directory;
  };
  const outside = mkdtempSync(join(tmpdir(), 'orvanta-work-'));
  expect(await threads.read('chat', folder('own', 'AGENTS.MD'))).toBeNull();
  expect(await threads.read('chat', folder(outside, '.opencode/plugin'))).toBeNull();
  expect(unsyncable).toEqual(['chat', 'chat']);
  // The folder is checked before the first request, because the request itself would name that
  // folder to the engine.
  expect(asked).toEqual([]);

  const work = mkdtempSync(join(tmpdir(), 'orvanta-work-'));
  writeFileSync(join(work, 'opencode.json'), '{}');
  expect(await threads.read('chat', work)).not.toBeNull();
});

test('an engine that can not list its chats is no engine without chats', async () => {
  // The 404 for the list becomes null, which is no array, so both calls throw. An empty answer
  // would look as if all chats were gone.
  const { threads } = open({});
  await expect(threads.list()).rejects.toThrow('Engine could not list sessions');
  await expect(threads.ids()).rejects.toThrow('Engine could not list sessions');
});
