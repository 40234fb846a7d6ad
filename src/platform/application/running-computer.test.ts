/*
 * Plays two computers on one folder by giving each a mark text of its own, and checks whom the
 * other sees there. The age of the mark is set by hand and `check` is called directly, so nothing
 * waits for the 30-second timer.
 */
import { mkdtemp, readdir, rm, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { markComputer, otherComputerIn } from './running-computer.ts';

test('of two computers with one folder, the second hears the name of the first until that has ended', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'computers-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const [first, second] = ['buh-1\na\n1', 'buh-1\nb\n2'];
  const nobody = () => expect.unreachable();

  const { leave } = await markComputer(folder, nobody, first);
  expect(await otherComputerIn(folder, first)).toBeNull();
  expect(await otherComputerIn(folder, 'renamed\na\n1')).toBeNull();
  // Name and machine agree, which is enough whatever the third line says; above, the equal third
  // line made up for the new name.
  expect(await otherComputerIn(folder, 'buh-1\na\nstarted again')).toBeNull();
  expect(await otherComputerIn(folder, second)).toBe('buh-1');
  leave();
  expect(await otherComputerIn(folder, second)).toBeNull();
  expect(await readdir(folder)).toEqual([]);
  await writeFile(join(folder, 'running-on'), '');
  expect(await otherComputerIn(folder, second)).toBeNull();

  const taken = vi.fn();
  const sleeping = await markComputer(folder, taken, first);
  const long = new Date(Date.now() - 10 * 60_000);
  // Ten minutes without a touch exceed the 90 seconds after which a mark counts as left behind.
  await utimes(join(folder, 'running-on'), long, long);
  expect(await otherComputerIn(folder, second)).toBeNull();
  const awake = await markComputer(folder, nobody, second);
  sleeping.check();
  await vi.waitFor(() => expect(taken).toHaveBeenCalledTimes(1));
  expect(await otherComputerIn(folder, first)).toBe('buh-1');
  awake.leave();
  // The mark is gone but its folder is there, so this counts as taken too.
  sleeping.check();
  await vi.waitFor(() => expect(taken).toHaveBeenCalledTimes(2));
  sleeping.leave();
});
