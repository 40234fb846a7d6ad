import { randomUUID } from 'node:crypto';
import { existsSync, readFileSync, rmSync } from 'node:fs';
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

export interface ComputerMark {
  /** Looks whether the data is still this computer's. */
  readonly check: () => void;
  readonly leave: Dispose;
}

/** The name of another computer on which the program runs in this folder; null when there is none. */
export async function otherComputerIn(folder: string, own = describeComputer()): Promise<string | null> {
  const mark = join(folder, MARK);
  const running = await readFile(mark, 'utf8').catch(() => own);
  // A full disk leaves an empty one.
  if (running === '' || isSame(running, own)) return null;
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

/**
 * Tells other computers that the program runs on this one, until it leaves. While this one slept, another may have
 * begun, and ended since: what this one remembers of the data is old then, and `onTaken` is called.
 */
export async function markComputer(
  folder: string,
  onTaken: () => void,
  own = describeComputer(),
): Promise<ComputerMark> {
  const mark = join(folder, MARK);
  await mkdir(folder, { recursive: true, mode: 0o700 });
  await writeFile(mark, own, { mode: 0o600 });
  const touch = async () => {
    const running = await readFile(mark, 'utf8').catch((error: NodeJS.ErrnoException) => {
      // A disk that is away for a moment has been nobody's.
      if (error.code !== 'ENOENT' || !existsSync(folder)) throw error;
      return null;
    });
    if (running === own) await writeFile(mark, own, { flag: 'r+' });
    else if (!left) onTaken();
  };
  let left = false;
  const check = () => void touch().catch(() => {});
  const timer = setInterval(check, TOUCH_MS).unref();
  return {
    check,
    leave() {
      left = true;
      clearInterval(timer);
      try {
        if (readFileSync(mark, 'utf8') === own) rmSync(mark);
      } catch {
        // It has gone with its folder.
      }
    },
  };
}

/** Its name for people, what tells it from one of the same name, and which of its lives this is. */
function describeComputer(): string {
  const known = (path: string) => {
    try {
      return readFileSync(path, 'utf8').trim();
    } catch {
      return '';
    }
  };
  return [hostname(), known('/etc/machine-id'), known('/proc/sys/kernel/random/boot_id')].join('\n');
}

/** A computer may get another name while it runs. */
function isSame(one: string, other: string): boolean {
  const [name, machine, life] = one.split('\n');
  const [otherName, otherMachine, otherLife] = other.split('\n');
  return (name === otherName && machine === otherMachine) || Boolean(life && life === otherLife);
}
