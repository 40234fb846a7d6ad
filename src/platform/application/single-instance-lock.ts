import { createHash, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { rmSync } from 'node:fs';
import { mkdir, mkdtemp, readdir, rm, stat, symlink } from 'node:fs/promises';
import { connect, createServer, type Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { setTimeout as pause } from 'node:timers/promises';
import type { Dispose } from '../listeners.ts';

/** What one start of the program says to a later one. */
type Answer = 'mine' | 'wait' | 'go ahead';

/** Another start of the program holds the lock, and is too busy to show itself. */
export class SilentInstance extends Error {
  constructor() {
    super('Another instance is running and does not answer.');
  }
}

const PREFIX = 'instance-';
const ANSWER_LIMIT_MS = 3000;
const ASK_AGAIN_MS = 20;
/** A socket that nobody answers may belong to a start that is about to listen. */
const LEFT_BEHIND_MS = 1000;

interface Holder {
  onSecondStart(): void;
  isEnding(): boolean;
}

interface LockNeeds extends Holder {
  readonly folder: string;
}

/** Gives what releases the lock, or null when another start of the program holds it and has been told of this one. */
export async function takeSingleInstanceLock({ folder, ...holder }: LockNeeds): Promise<Dispose | null> {
  await mkdir(folder, { recursive: true, mode: 0o700 });
  if (process.platform !== 'win32') return agreeOnLock({ folder, ...holder });
  return holdPipe(`\\\\.\\pipe\\instance-${createHash('sha256').update(folder).digest('hex').slice(0, 16)}`, holder);
}

/** For names that the system frees with their process: whoever listens there holds the lock. */
export async function holdPipe(path: string, { onSecondStart, isEnding }: Holder): Promise<Dispose | null> {
  const now = () => performance.now();
  for (let heardAt = now(); now() - heardAt < ANSWER_LIMIT_MS; await pause(ASK_AGAIN_MS)) {
    const server = answerOthers(() => (isEnding() ? 'wait' : 'mine'), onSecondStart);
    try {
      await once(server.listen(path), 'listening');
      server.unref();
      return () => void server.close();
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error;
    }
    const answer = await ask(path, PREFIX);
    if (answer === 'mine') return null;
    if (answer === 'wait') heardAt = now();
  }
  throw new SilentInstance();
}

/**
 * Each start listens on a socket of its own and asks all others. The lock is what they agree on, so nothing that a
 * killed process leaves on the disk can hold it.
 */
async function agreeOnLock({ folder, onSecondStart, isEnding }: LockNeeds): Promise<Dispose | null> {
  const own = PREFIX + randomBytes(4).toString('hex');
  let held = false;
  let gaveWay = false;

  const answer = (other: string): Answer => {
    // Told that the lock is taken, it would end too, and nothing would run.
    if (held) return isEnding() ? 'wait' : 'mine';
    if (other > own) return 'wait';
    gaveWay = true;
    return 'go ahead';
  };
  const server = answerOthers(answer, onSecondStart);
  const release = () => {
    server.close();
    rmSync(join(folder, own), { force: true });
  };

  return atShortPath(folder, async (place) => {
    await once(server.listen(join(place, own)), 'listening');
    // Nobody stays because of the lock alone.
    server.unref();
    while (!held) {
      gaveWay = false;
      const others = (await readdir(place)).filter((name) => name.startsWith(PREFIX) && name !== own);
      const answers = await Promise.all(others.map((name) => ask(join(place, name), own)));
      if (answers.includes('mine')) {
        release();
        return null;
      }
      if (answers.includes('silent')) {
        release();
        throw new SilentInstance();
      }
      if (gaveWay || answers.includes('wait')) await pause(ASK_AGAIN_MS);
      else held = true;
    }
    return release;
  });
}

function answerOthers(answer: (other: string) => Answer, onSecondStart: () => void): Server {
  return createServer((peer) => {
    peer.on('error', () => {});
    peer.setEncoding('utf8').once('data', (other: string) => {
      const word = answer(other);
      peer.end(word);
      if (word === 'mine') onSecondStart();
    });
  });
}

/** Null when nobody listens there. */
async function ask(path: string, own: string): Promise<Answer | 'silent' | null> {
  const peer = connect(path);
  // It has taken the question and is busy: it lives.
  const limit = new Promise<'silent'>((resolve) => peer.setTimeout(ANSWER_LIMIT_MS, () => resolve('silent')));
  try {
    await once(peer, 'connect');
    peer.write(own);
    return await Promise.race([text(peer) as Promise<Answer>, limit]);
  } catch (error) {
    // More are asking than it can take.
    if ((error as NodeJS.ErrnoException).code === 'EAGAIN') return 'mine';
    await removeLeftBehind(path);
    return null;
  } finally {
    peer.destroy();
  }
}

async function removeLeftBehind(path: string): Promise<void> {
  const { mtimeMs } = await stat(path).catch(() => ({ mtimeMs: Number.POSITIVE_INFINITY }));
  if (Date.now() - mtimeMs > LEFT_BEHIND_MS) await rm(path, { force: true });
}

/** A socket's path may have about 100 bytes. To a folder with a longer one leads a link in the temporary folder. */
async function atShortPath<Result>(folder: string, act: (path: string) => Promise<Result>): Promise<Result> {
  if (Buffer.byteLength(folder) <= 80) return act(folder);
  const place = await mkdtemp(join(tmpdir(), 'instance-'));
  try {
    await symlink(folder, join(place, 'data'));
    return await act(join(place, 'data'));
  } finally {
    await rm(place, { recursive: true });
  }
}
