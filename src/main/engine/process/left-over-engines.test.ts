/*
 * Runs two starts in a row against a live process on a platform where its owner can't be proved,
 * with real record files in a temporary folder.
 */
import { expect, test } from 'vitest';
import { createTestLog } from '../../server/test-log.ts';
import { temporaryFolder } from '../test-engine.ts';
import { engineDirectories } from '../workspace/engine-directories.ts';
import { readOrphanFile, writeLockFile } from './engine-lock.ts';
import { createLeftOverEngines } from './left-over-engines.ts';

test('where nothing proves whose a process is, it is left alone and counted for as long as it lives', async () => {
  const directories = engineDirectories(temporaryFolder());
  const binary = { path: '/opt/engine', overrideActive: false, ripgrepDir: '/usr/bin' };
  const { logger, lines } = createTestLog();
  const leftOvers = createLeftOverEngines({ directories, binary, platform: 'darwin', logger });
  // The test's own process is certain to be alive throughout.
  const lock = { pid: process.pid, port: 1, binaryPath: binary.path, startedAt: 'before' };
  writeLockFile(directories.lockFile, lock);
  // The first round finds the process in the lock file and moves it to the orphans file; the
  // second finds it only there, and must neither lose it nor count it twice.
  for (let start = 0; start < 2; start += 1) {
    await leftOvers.evict(new AbortController().signal);
    expect([leftOvers.unverified(), readOrphanFile(directories.orphansFile)]).toEqual([1, [lock]]);
  }
  expect(lines).toHaveLength(2);
});
