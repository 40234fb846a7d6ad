/*
 * Covers the way of a permission request to the window: the labels that the relay puts on its
 * metadata, the queue that keeps events in order while some labels are still being worked out, and
 * the listing of requests that a window missed. The relays are built for a named platform, so
 * Windows paths are judged by Windows rules wherever the tests run.
 */
import { expect, test } from 'vitest';
import type { EngineEvent, RelayedEvent } from '../../../shared/engine-event.ts';
import { appPlaces } from '../paths/app-places.ts';
import type { PathKnowledge } from '../permissions/label-permission-request.ts';
import { temporaryFolder } from '../test-engine.ts';
import { engineDirectories } from '../workspace/engine-directories.ts';
import { engineEventRelay, inEngineOrder } from './engine-event-relay.ts';
import { pendingPermissionEvents } from './pending-permission-events.ts';

function relayOn(platform: 'linux' | 'win32', shares?: PathKnowledge['shares']) {
  const data = platform === 'win32' ? 'C:\\Data' : temporaryFolder();
  const person = { home: null, temp: [], platform, programData: null };
  const places = appPlaces(data, person, engineDirectories(`${data}${platform === 'win32' ? '\\' : '/'}engine`));
  return engineEventRelay({ places, platform, hostNames: () => ['desk'], ...(shares && { shares }) });
}

const asked = (metadata: unknown, directory: string | null = null): EngineEvent => ({
  id: 'e1',
  type: 'permission.asked',
  sessionID: 's1',
  directory,
  project: null,
  properties: { id: 'p1', permission: 'read', metadata },
});

/**
 * The relay answers with a plain event or with a promise, depending on whether the labels need
 * one; awaiting takes both.
 */
async function metadataOf(event: RelayedEvent | Promise<RelayedEvent>) {
  return (await event).properties.metadata;
}

test('events pass as they are, and only requests are labelled', () => {
  const event = { ...asked({}), type: 'message.part.delta' };
  const relayed = relayOn('linux')(event);
  expect(relayed).toEqual({
    type: 'message.part.delta',
    sessionID: 's1',
    directory: null,
    properties: event.properties,
  });
  // `toEqual` would accept a copy; this holds that the properties are handed on as the same
  // object.
  expect((relayed as RelayedEvent).properties).toBe(event.properties);
});

// Metadata that is no object counts as empty, and an empty `filepath` gives way to `filePath`. A
// relative path is joined to the directory, `a.txt` in `/srv` giving `/srv/a.txt`; without a
// directory it is unverifiable.
test.each([
  [{ title: 'x' }, '/', { title: 'x', resolvedDirectory: '/' }],
  ['text', '/', { resolvedDirectory: '/' }],
  [
    { filepath: '', filePath: 'a.txt', directory: '' },
    '/srv',
    { resolvedDirectory: '/srv', resolvedPath: '/srv/a.txt', resolvedArea: 'elsewhere', resolvedGuards: [] },
  ],
  [{ filepath: 'a.txt' }, null, { resolvedArea: 'unverifiable', resolvedGuards: [] }],
  // What the engine says about itself decides nothing.
  [
    { filepath: '/dev/sda', resolvedPath: '/srv/a.txt', resolvedArea: 'sandboxes' },
    null,
    { resolvedArea: 'unverifiable', resolvedGuards: [] },
  ],
])('%j asked in %s', async (metadata, directory, labels) => {
  expect(await metadataOf(relayOn('linux')(asked(metadata, directory)))).toMatchObject(labels);
  // `toMatchObject` ignores extra keys, so a path that must be absent needs its own check. Rows
  // that do expect one look for `none`, a key that no row has.
  expect(await metadataOf(relayOn('linux')(asked(metadata, directory)))).not.toHaveProperty(
    'resolvedPath' in labels ? 'none' : 'resolvedPath',
  );
});

test('a share is followed only where the person has granted it', async () => {
  const seen: string[] = [];
  const shares = {
    granted: () => ['C:\\Docs', '\\\\server\\docs'],
    async resolve(path: string) {
      seen.push(path);
      // Null stands for a path that can't be resolved: the label then has no `resolvedPath`.
      return path.includes('gone') ? null : path.replace('docs', 'real');
    },
  };
  const relay = relayOn('win32', shares);
  const ask = (filepath: string) => metadataOf(relay(asked({ filepath }, '\\\\server\\docs')));
  expect(await ask('\\\\SERVER\\docs\\a.txt')).toMatchObject({
    resolvedArea: 'network',
    resolvedPath: '\\\\SERVER\\real\\a.txt',
  });
  expect(await ask('\\\\server\\docs\\gone.txt')).not.toHaveProperty('resolvedPath');
  // Begins with the same letters as the granted share but is another one, so a bare prefix
  // comparison would wrongly let it through.
  expect(await ask('\\\\server\\docs-old\\a.txt')).not.toHaveProperty('resolvedPath');
  expect(await ask('\\\\stranger\\docs\\a.txt')).not.toHaveProperty('resolvedPath');
  // Ungranted paths must not even reach `resolve`; a missing label alone would not show that. The
  // first entry also shows that a share's name is matched without regard to case.
  expect(seen).toEqual(['\\\\SERVER\\docs\\a.txt', '\\\\server\\docs\\gone.txt']);
});

test('what is ready later holds back what came after it, and a failure costs nobody else', async () => {
  const delivered: string[] = [];
  const deliver = inEngineOrder<{ name: string }>(
    ({ name }) => {
      if (name === 'thrown') throw new Error('thrown');
      delivered.push(name);
    },
    (error) => delivered.push(`failed: ${(error as Error).message}`),
  );
  // Only a placeholder: the promise below runs its executor at once and puts the real function
  // here.
  let resolve = (_: { name: string }) => {};
  deliver({ name: 'first' });
  deliver(
    new Promise((settled) => {
      resolve = settled;
    }),
  );
  deliver({ name: 'third' });
  // Rejects while `second` still holds the queue, so its failure has to be caught early but
  // reported only in its turn.
  deliver(Promise.reject(new Error('rejected')));
  deliver({ name: 'thrown' });
  deliver({ name: 'last' });
  // Time enough for the rejection to overtake, if it could: only `first`, which met an empty
  // queue, may have been delivered.
  await new Promise((settled) => setTimeout(settled, 5));
  expect(delivered).toEqual(['first']);
  resolve({ name: 'second' });
  await expect
    .poll(() => delivered)
    .toEqual(['first', 'second', 'third', 'failed: rejected', 'failed: thrown', 'last']);
  deliver({ name: 'at once' });
  // Checked without waiting: once the queue has run empty, a plain item is delivered within the
  // call again.
  expect(delivered.at(-1)).toBe('at once');
});

// Of the entries in `/a` only `p1` remains: `p2` has no session, `odd` is no object, and `prepare`
// drops the answered one. The failed permission list of `/b` marks that folder unread but doesn't
// cost it its question.
test('requests that a window missed are listed again, folder by folder', async () => {
  const listed: Record<string, unknown> = {
    '/a': [{ id: 'p1', sessionID: 's1' }, { id: 'p2' }, 'odd', { id: 'answered', sessionID: 's1' }],
    '/c': [{ id: 'p3', sessionID: 's3', metadata: { filepath: '/srv/x' } }],
  };
  const pending = await pendingPermissionEvents({
    folders: ['/a', '/b', '/c'],
    async listPermissions(folder) {
      if (folder === '/b') throw new Error('no answer');
      return { ok: true, value: listed[folder] };
    },
    listQuestions: async (folder) => ({ ok: true, value: folder === '/b' ? [{ id: 'q1', sessionID: 's2' }] : [] }),
    relay: relayOn('linux'),
    prepare: async (event) => (event.properties.id === 'answered' ? null : event),
  });
  expect(pending.unread).toEqual(['/b']);
  // Results follow the order of the folders, not that of the answers. `p1` came without metadata
  // and still gets its folder as `resolvedDirectory`.
  expect(pending.ok && pending.value).toMatchObject([
    { directory: '/a', sessionID: 's1', properties: { id: 'p1', metadata: { resolvedDirectory: '/a' } } },
    { type: 'question.asked', directory: '/b', sessionID: 's2', properties: { id: 'q1' } },
    { directory: '/c', sessionID: 's3', properties: { id: 'p3', metadata: { resolvedArea: 'elsewhere' } } },
  ]);
});
