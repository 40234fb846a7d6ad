/*
 * Lets several starts compete for one lock and checks that one gets it, while the others are told
 * no or wait. Two ways are covered: sockets in a folder, whose owners agree among themselves, and
 * a name that the system gives to one listener. A release function means that the lock is held,
 * null that another start has it.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { holdPipe, takeSingleInstanceLock } from './single-instance-lock.ts';

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'lock-'));
});
afterEach(() => rm(folder, { recursive: true }));

const start = (place: string, onSecondStart = () => {}, isEnding = () => false) =>
  takeSingleInstanceLock({ folder: place, onSecondStart, isEnding });

async function startMany(place: string, count: number) {
  let told = 0;
  const locks = await Promise.all(Array.from({ length: count }, () => start(place, () => told++)));
  return { held: locks.filter((release) => release !== null), told: () => told };
}

// Longer than the path of a socket may be.
test.each(['data', 'data'.repeat(40)])('of many starts at one moment exactly one stays (%s)', async (name) => {
  // The second name has 160 characters, more than the 80 bytes up to which a folder's own path is
  // used for the sockets.
  const place = join(folder, name);
  const { held, told } = await startMany(place, 8);
  expect(held).toHaveLength(1);
  await expect.poll(told).toBe(7);
  held[0]?.();
  // The losers have removed their sockets before they got null, and the release removes the
  // winner's at once.
  expect(await readdir(place)).toEqual([]);
  const next = await start(place);
  expect(next).not.toBeNull();
  next?.();
});

test('what a killed process has left holds nobody up', async () => {
  // The name begins as those of real starts do, so they find this socket and ask it; the printed
  // line tells that it listens.
  const listen = `require('net').createServer().listen(${JSON.stringify(join(folder, 'instance-00000000'))}, () => console.log())`;
  const killed = spawn(process.execPath, ['-e', listen], { stdio: ['ignore', 'pipe', 'ignore'] });
  await once(killed.stdout, 'data');
  killed.kill('SIGKILL');
  await once(killed, 'exit');
  expect(await readdir(folder)).toHaveLength(1);
  const { held } = await startMany(folder, 3);
  expect(held).toHaveLength(1);
  held[0]?.();
});

test('who comes while the program ends waits for its end, and then starts', async () => {
  let told = 0;
  const first = await start(
    folder,
    () => told++,
    () => true,
  );
  const second = start(folder);
  // An ending holder answers 'wait', on which the second asks again after 20 ms: 100 ms leave time
  // for several rounds.
  expect(await Promise.race([second, new Promise((resolve) => setTimeout(resolve, 100, 'waits'))])).toBe('waits');
  first?.();
  const release = await second;
  expect([release !== null, told]).toEqual([true, 0]);
  release?.();
});

// Linux frees abstract names with their process, as Windows does its pipes.
test.skipIf(process.platform !== 'linux')(
  'where the system frees a name, whoever listens there holds the lock',
  async () => {
    // The leading zero byte makes the name an abstract one, without a file on the disk.
    const name = `\0${folder}`;
    let told = 0;
    let ending = false;
    const hold = () => holdPipe(name, { onSecondStart: () => told++, isEnding: () => ending });
    const locks = await Promise.all(Array.from({ length: 8 }, hold));
    const [first, ...others] = locks.filter((release) => release !== null);
    expect(others).toEqual([]);
    await expect.poll(() => told).toBe(7);
    ending = true;
    const next = hold();
    expect(await Promise.race([next, new Promise((resolve) => setTimeout(resolve, 100, 'waits'))])).toBe('waits');
    first?.();
    const release = await next;
    // Still 7, since the answer 'wait' doesn't call `onSecondStart`.
    expect([release !== null, told]).toEqual([true, 7]);
    release?.();
  },
);
