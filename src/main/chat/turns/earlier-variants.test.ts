/*
 * Keeps replaced messages in a temporary folder and reads them back through a second store, so the
 * results rest on the files alone. Each further read in a chat is handed the name that the one
 * before returned, which walks from the newest file to the oldest.
 */
import { mkdtempSync, readdirSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { EarlierVariant } from '../../../shared/earlier-variant.ts';
import { createTestLog } from '../../server/test-log.ts';
import { createEarlierVariants } from './earlier-variants.ts';

const message = (id: string) => ({ info: { id, role: 'user' }, parts: [{ type: 'text', text: id }] });
const variant = (...ids: string[]): EarlierVariant => ({
  after: null,
  isAskedAnew: false,
  messages: ids.map(message),
});

test('what was replaced is read back the latest first, past a damaged file, and goes with its chat alone', async () => {
  const root = join(mkdtempSync(join(tmpdir(), 'orvanta-variants-')), 'kept');
  const { logger } = createTestLog();
  const variants = createEarlierVariants(root, logger);
  expect(await variants.read('chat', null)).toBeNull();
  // The history names only the message being kept, so no earlier file is removed, and the files
  // become 1 a.json, 2 b.json and 3 c.json.
  for (const id of ['a', 'b', 'c']) await variants.keep('chat', variant(id, `${id}2`), [message(id)]);
  await variants.keep('other', variant('x'), []);
  const [folder = ''] = readdirSync(root).map((name) => join(root, name));
  expect(statSync(folder).mode & 0o777).toBe(0o700);
  writeFileSync(join(folder, '2 b.json'), '{"after":');

  const again = createEarlierVariants(root, logger);
  const latest = await again.read('chat', null);
  expect(latest).toMatchObject(variant('c', 'c2'));
  // After 3 c.json comes the damaged 2 b.json, which is skipped with a warning, so 1 a.json is
  // next.
  const first = await again.read('chat', latest!.name);
  expect(first).toMatchObject(variant('a', 'a2'));
  expect(await again.read('chat', first!.name)).toBeNull();

  again.forgetChat('chat');
  expect(await again.read('chat', null)).toBeNull();
  expect(await again.read('other', null)).toMatchObject(variant('x'));
});
