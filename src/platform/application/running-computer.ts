import { randomUUID } from 'node:crypto';
import { readFileSync, rmSync } from 'node:fs';
import { mkdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { hostname } from 'node:os';
import { join } from 'node:path';
import type { Dispose } from '../listeners.ts';

/** Names the computer on which the program runs: where several share a home, none reaches the sockets of another. */
const MARK = 'running-on';
const TOUCH_MS = 30_000;
/** One that was left by a crash holds nobody up for long. */
const LEFT_BEHIND_MS = 3 * TOUCH_MS;

/** Two would write over each other's files. */
export class RunsElsewhere extends Error {
  readonly computer: string;

  constructor(computer: string) {
    super(`It runs with the same data on another computer: ${computer}`);
    this.computer = computer;
  }
}

/** The name of another computer on which the program runs in this folder; null when there is none. */
export async function otherComputerIn(folder: string, own = describeComputer()): Promise<string | null> {
  const mark = join(folder, MARK);
  const running = await readFile(mark, 'utf8').catch(() => own);
  if (running === own) return null;
  // The clocks of the computers, and that of the disk between them, may differ.
  const probe = join(folder, `${MARK}-${randomUUID()}`);
  try {
    await writeFile(probe, '');
    const [touched, now] = await Promise.all([stat(mark), stat(probe)]);
    return now.mtimeMs - touched.mtimeMs < LEFT_BEHIND_MS ? (running.split('\n')[0] ?? null) : null;
  } catch {
    return null; // It has just ended, or nothing can be written here, which the start will tell.
  } finally {
    await rm(probe, { force: true });
  }
}

/** Tells other computers that the program runs on this one, until what it gives is called. */
export async function markComputer(folder: string, own = describeComputer()): Promise<Dispose> {
  const mark = join(folder, MARK);
  await mkdir(folder, { recursive: true, mode: 0o700 });
  await writeFile(mark, own, { mode: 0o600 });
  const isOwn = (text: string) => text === own;
  const touch = async () => {
    // While this one slept, another may have begun.
    if (isOwn(await readFile(mark, 'utf8'))) await writeFile(mark, own, { flag: 'r+' });
  };
  const timer = setInterval(() => void touch().catch(() => {}), TOUCH_MS).unref();
  return () => {
    clearInterval(timer);
    try {
      if (isOwn(readFileSync(mark, 'utf8'))) rmSync(mark);
    } catch {
      // It has gone with its folder.
    }
  };
}

/** Its name for people, and what tells it from one of the same name. */
function describeComputer(): string {
  try {
    return `${hostname()}\n${readFileSync('/etc/machine-id', 'utf8').trim()}`;
  } catch {
    return hostname();
  }
}
