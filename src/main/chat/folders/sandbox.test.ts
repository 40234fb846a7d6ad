/*
 * Copies a chat's folder full of links on the real file system, then changes a file in the copy
 * and reads it through each link to see which folder the link leads into.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../engine/test-engine.ts';
import { copySandbox, newSandbox } from './sandbox.ts';

test('links in a copied folder lead into the copy, and what is no file keeps nothing from being copied', async () => {
  const root = temporaryFolder();
  mkdirSync(join(root, 'real'));
  // The chats folder is itself a link, so the source has two absolute paths, and links by either
  // must be turned towards the copy.
  symlinkSync(join(root, 'real'), join(root, 'chats'));
  const chatsRoot = join(root, 'chats');
  const [source, copy] = [newSandbox(chatsRoot), newSandbox(chatsRoot)];
  mkdirSync(join(source, 'data'));
  writeFileSync(join(source, 'data', 'numbers'), 'source');
  writeFileSync(join(root, 'outside'), 'outside');
  // `roundabout` climbs out and comes back by the source's name, so copied unchanged it would
  // still lead to the source.
  const links = {
    absolute: join(source, 'data', 'numbers'),
    real: join(root, 'real', basename(source), 'data', 'numbers'),
    relative: 'data/numbers',
    roundabout: `../${basename(source)}/data/numbers`,
    out: join(root, 'outside'),
  };
  for (const [name, target] of Object.entries(links)) symlinkSync(target, join(source, name));
  symlinkSync(source, join(source, 'data', 'whole'));
  // A pipe has to be skipped without failing the copy.
  execFileSync('mkfifo', [join(source, 'pipe')]);

  await copySandbox(chatsRoot, source, copy);
  expect(readdirSync(copy)).toEqual(['absolute', 'data', 'out', 'real', 'relative', 'roundabout']);
  writeFileSync(join(copy, 'data', 'numbers'), 'copy');
  const read = [...Object.keys(links), 'data/whole/data/numbers'].map((name) => readFileSync(join(copy, name), 'utf8'));
  expect(read).toEqual(['copy', 'copy', 'copy', 'copy', 'outside', 'copy']);
  expect(readFileSync(join(source, 'data', 'numbers'), 'utf8')).toBe('source');
});
