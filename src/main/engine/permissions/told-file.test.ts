/*
 * Plays through one waiting question against a real folder: the same told path is checked again
 * after a file appears there, and again after a link takes its place.
 */
import { realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { engineEventRelay } from '../events/engine-event-relay.ts';
import { appPlaces } from '../paths/app-places.ts';
import { temporaryFolder } from '../test-engine.ts';
import { engineDirectories } from '../workspace/engine-directories.ts';
import { isAsTold } from './told-file.ts';

test('a file is what the person was told of until it comes into being or a link leads elsewhere', async () => {
  // The temporary folder may itself be reached through a link; without its real path, the expected
  // path could differ from the resolved one before anything has changed.
  const folder = realpathSync(temporaryFolder());
  const person = { home: null, temp: [], platform: 'linux', programData: null } as const;
  const places = appPlaces(join(folder, 'data'), person, engineDirectories(join(folder, 'data/engine')));
  const relay = engineEventRelay({ places, platform: 'linux', hostNames: () => [] });
  const resolvedPath = join(folder, 'new.md');
  const look = (isNew: boolean) => isAsTold({ path: 'new.md', folder, resolvedPath, isNew }, relay);
  expect(await look(true)).toBe(true);
  writeFileSync(resolvedPath, 'text');
  // The path still resolves to itself, so only the claim that the file is new has become false.
  expect([await look(true), await look(false)]).toEqual([false, true]);
  rmSync(resolvedPath);
  // The link's target does not exist, and need not: with isNew false, the differing resolved path
  // alone decides.
  symlinkSync(join(folder, 'other.md'), resolvedPath);
  expect(await look(false)).toBe(false);
});
