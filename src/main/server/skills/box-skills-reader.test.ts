/*
 * Checks the skills reader from two sides: against a test box with real sign-ins, and against a
 * stub that gives fixed answers by path. The stub covers what a well-behaved server wouldn't send,
 * such as entries with wrong types, failing statuses and bodies of another shape. Log lines are
 * compared as well as results, because some failures are told nowhere but in the log.
 */
import { expect, test } from 'vitest';
import { asJsonObject } from '../../../contract/json-object.ts';
import { addSkill, administer, startTestBox } from '../test-box.ts';
import { createTestLog } from '../test-log.ts';
import { serve, type TestAnswer } from '../test-server.ts';
import { boxSkillsReader } from './box-skills-reader.ts';

/** A server that gives these answers by path, and not found for every other. */
async function readerOf(answers: Record<string, TestAnswer>, token: string | null = 'token') {
  // The lookup key is the request line without its method, so paths in the tables must be written
  // as they are sent, with a slash in a name encoded as %2F.
  const { address, seen } = await serve(({ line }) => answers[line.replace('GET ', '')] ?? { status: 404 });
  const { logger, lines } = createTestLog();
  return { reader: boxSkillsReader({ address, getToken: () => token }, logger), lines, seen };
}

test('what an administrator adds reaches the person, with its folder and its files', async () => {
  const { signIn } = await startTestBox();
  // Two accounts, so that the test reads as a person who didn't add the skill.
  const [admin, member] = [await signIn('admin'), await signIn()];
  const folder = await administer(admin, {
    operation: 'skillFolderCreate',
    body: { name: 'Продажи', scope: { kind: 'box' } },
  });
  const { id: folderId } = folder as { id: string };
  const references = [{ path: 'logo.png', content: 'iVBORw==', encoding: 'base64' }];
  const id = await addSkill(admin, 'offer', { references, folderId });

  const { logger, lines } = createTestLog();
  const reader = boxSkillsReader(member, logger);
  expect(await reader.list()).toEqual([{ name: 'offer', description: 'Пишет предложения', folder: 'Продажи' }]);
  expect(await reader.folders()).toEqual([{ id: folderId, name: 'Продажи', scopeKey: 'box' }]);
  expect(await reader.shelf()).toMatchObject([{ id, name: 'offer', folderId }]);
  const bundle = await reader.fetchBundle('offer');
  expect(bundle).toMatchObject({ name: 'offer', references });
  // The catalogue's contentHash and the bundle's content_hash must agree, though they come from
  // two endpoints.
  expect(await reader.listOffered()).toMatchObject([{ name: 'offer', contentHash: asJsonObject(bundle).content_hash }]);
  expect(await reader.fetchBundleById(id)).toEqual({ ok: true, value: bundle });
  expect(await reader.fetchBundleById('missing')).toEqual({ ok: true, value: null });
  expect(await reader.fetchBundle('missing')).toBeNull();
  // Both lookups of a missing bundle stay silent too: a 404 is an answer, not trouble.
  expect(lines).toEqual([]);
});

test('entries are taken as far as they can be understood', async () => {
  // Of the five catalogue entries, three have no usable name: an empty object, an empty name and
  // null. On the shelf the last entry falls out because its id is a number, and among the folders
  // the last one has no name.
  const { reader } = await readerOf({
    '/v1/skills': {
      body: {
        skills: [{ name: 'b', orvanta: false, contentHash: 7 }, {}, { name: '' }, null, { name: 'a', folderId: 'f' }],
      },
    },
    '/v1/me/skills': {
      body: {
        skills: [
          { id: 'a', name: 'a', mine: false, folder: { id: 'f', name: 'F' }, scopeKey: 'box', author: 'Анна' },
          { id: 'b', name: 'b', mine: true, shadowed: true, author: { name: 'Анна', id: 1 }, updatedAt: 5 },
          { id: 7, name: 'c' },
        ],
      },
    },
    '/v1/skill-folders': {
      body: {
        folders: [
          { id: 'f', name: 'F', scope: { kind: 'group' } },
          { id: 'g', name: 'G', scope: { kind: 'group', groupId: 'sales' } },
          { id: 'p', name: 'P', scope: { kind: 'personal' } },
          { id: 'x' },
        ],
      },
    },
  });
  // The server's order is kept, b before a. Skill a gets its folder name by looking up f in the
  // folder list.
  expect(await reader.list()).toEqual([
    { name: 'b', description: null, folder: null },
    { name: 'a', description: null, folder: 'F' },
  ]);
  // toStrictEqual also tells a missing key from one set to undefined, so the second entry must
  // have no orvanta at all.
  expect(await reader.listOffered()).toStrictEqual([
    { name: 'b', contentHash: null, orvanta: false },
    { name: 'a', contentHash: null },
  ]);
  const unknown = { description: null, folderId: null, updatedAt: null };
  // For a, the folder has no scopeKey and is dropped whole, the author is a bare string and is
  // dropped, and mine: false leaves no key. For b, the author loses its id and the numeric
  // updatedAt becomes null.
  expect(await reader.shelf()).toStrictEqual([
    { id: 'a', name: 'a', ...unknown, scopeKey: 'box' },
    { id: 'b', name: 'b', ...unknown, author: { name: 'Анна' }, mine: true, shadowed: true },
  ]);
  // The first folder is of kind group but names no group, so its key falls back to box.
  expect((await reader.folders()).map(({ scopeKey }) => scopeKey)).toEqual(['box', 'group:sales', 'personal']);
});

test('a list that the server did not give is no empty list; folders are only missed', async () => {
  const { reader, lines } = await readerOf({
    '/v1/skills': { body: { skills: [{ name: 'a', folderId: 'f' }] } },
    '/v1/skill-folders': { status: 500 },
    '/v1/me/skills': { status: 502 },
  });
  // The skill still arrives when the folder request fails with 500; it loses just its folder name.
  expect(await reader.list()).toEqual([{ name: 'a', description: null, folder: null }]);
  expect(lines).toEqual(['Skill folders answered with status 500; showing a flat list']);
  await expect(reader.shelf()).rejects.toThrow('Own shelf answered with status 502');

  const odd = await readerOf({ '/v1/skills': { body: [] }, '/v1/me/skills': { body: '' } });
  await expect(odd.reader.listOffered()).rejects.toThrow('Skill catalog answered with an unexpected shape');
  expect(await odd.reader.shelf()).toEqual([]);

  const signedOut = await readerOf({}, null);
  // The same missing session makes the list throw, while folders swallow it and leave a warning.
  await expect(signedOut.reader.list()).rejects.toThrow('Skill provisioning needs a session; sign in first');
  expect(await signedOut.reader.folders()).toEqual([]);
  expect(signedOut.lines).toEqual(['Skill folders did not answer; showing a flat list']);
});

test('a bundle that does not come is told in the log, unless there is none; it may come later', async () => {
  const { reader, lines, seen } = await readerOf({
    '/v1/skills/a%2Fb/bundle': { status: 503 },
    '/v1/skills/odd/bundle': { body: { name: 'odd' } },
    '/v1/skills/by-id/7/bundle': {
      body: { name: 'a', description: '', content_hash: 'abc', skillMd: 'text', references: [] },
    },
  });
  // The 503 may pass, so it gives later; the 404 and the misshapen bundle both give null. The
  // method is handed to map unbound, which works because it doesn't use this.
  expect(await Promise.all(['a/b', 'missing', 'odd'].map(reader.fetchBundle))).toEqual(['later', null, null]);
  await reader.fetchBundle('..');
  // Asked by id, a misshapen bundle is a refusal for the person instead of null.
  expect(await reader.fetchBundleById('7')).toMatchObject({ ok: false });
  expect(lines).toEqual([
    'Skill bundle "a/b" answered with status 503; skipping it',
    'Skill bundle "odd" has an unexpected shape; skipping it',
    'Skill bundle ".." did not reach the box: Refusing ".." as a path segment',
    'Skill bundle by id "7" has an unexpected shape; skipping it',
  ]);
  // Five bundles were asked for but four requests arrived: the name .. is refused while the path
  // is built, before anything is sent.
  expect(seen).toHaveLength(4);
  expect(seen[0]?.headers).toMatchObject({
    'x-orvanta-client-features': 'skill-binary',
    authorization: 'Bearer token',
  });
});
