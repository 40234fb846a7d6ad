import { mkdtemp, readdir, rm, utimes } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { markComputer, otherComputerIn } from './running-computer.ts';

test('of two computers with one folder, the second hears the name of the first until that has ended', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'computers-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const [first, second] = ['buh-1\na', 'buh-1\nb'];

  const leave = await markComputer(folder, first);
  expect(await otherComputerIn(folder, first)).toBeNull();
  expect(await otherComputerIn(folder, second)).toBe('buh-1');
  leave();
  expect(await otherComputerIn(folder, second)).toBeNull();
  expect(await readdir(folder)).toEqual([]);

  const leaveLate = await markComputer(folder, first);
  const long = new Date(Date.now() - 10 * 60_000);
  await utimes(join(folder, 'running-on'), long, long);
  expect(await otherComputerIn(folder, second)).toBeNull();
  const leaveSecond = await markComputer(folder, second);
  leaveLate();
  expect(await otherComputerIn(folder, first)).toBe('buh-1');
  leaveSecond();
});
