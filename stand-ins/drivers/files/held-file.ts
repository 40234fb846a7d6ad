import { createHash, randomBytes } from 'node:crypto';
import { access, constants, open, readdir, readFile, realpath, rename, rm, stat, writeFile } from 'node:fs/promises';
import { hostname } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';

/** A file that a driver holds open: the driver's copy, and what other programs make of it meanwhile. */
export interface HeldFile {
  readonly path: string;
  /** As last read or written. */
  readonly contents: Buffer;
  /**
   * Writes the file as a whole. Where another program has saved it meanwhile nothing is written: the answer is 'changed', and
   * `contents` is what it holds now. Rejects when it can't be written; the file is then as it was.
   */
  replace(contents: Uint8Array): Promise<'written' | 'changed'>;
  /** Reads the file anew; true when another program has saved something else. */
  refresh(): Promise<boolean>;
}

const DRAFT_NAME = /^\.~[\da-f]{16}\.tmp$/;
/** No save takes so long. */
const LEFT_AFTER_MS = 60_000;

/** Where a file is written before it takes its place in the folder. */
export const newDraft = (folder: string) => join(folder, `.~${randomBytes(8).toString('hex')}.tmp`);

/** No comparison takes so long. */
const LOCK_LEFT_AFTER_MS = 5000;

/** Whether the program that has written a lock is known to be gone. */
function hasEnded(lock: string): boolean {
  const [host, pid] = lock.split(' ');
  if (host !== hostname()) return false;
  try {
    process.kill(Number(pid), 0);
    return false;
  } catch (error) {
    return error instanceof Error && 'code' in error && error.code === 'ESRCH';
  }
}

/** Lets one program at a time compare a file with what it knows and put another in its place. */
async function alone<Result>(file: string, task: () => Promise<Result>): Promise<Result> {
  const name = createHash('sha256').update(basename(file)).digest('hex').slice(0, 16);
  // Named as a draft, it goes like one when its program is killed.
  const lock = join(dirname(file), `.~${name}.tmp`);
  const own = `${hostname()} ${process.pid} ${randomBytes(8).toString('hex')}`;
  const take = () =>
    writeFile(lock, own, { flag: 'wx' }).then(
      () => true,
      async (error: NodeJS.ErrnoException) => {
        if (error.code === 'EEXIST') return false;
        await rm(lock, { force: true });
        throw error;
      },
    );
  const read = () => readFile(lock, 'utf8').catch(() => null);
  const release = async (written: string) => {
    if ((await read()) === written) await rm(lock, { force: true });
  };
  let seen: string | null = null;
  let since = 0;
  while (!(await take())) {
    const other = await read();
    // The clocks of two computers differ: what counts is how long it has been seen.
    if (other !== seen) [seen, since] = [other, performance.now()];
    const isLeft = other !== null && (hasEnded(other) || performance.now() - since > LOCK_LEFT_AFTER_MS);
    // Of several that find it only one may take it away, or the next one's lock goes with it.
    if (isLeft) await alone(lock, () => release(other));
    else await pause(10);
  }
  try {
    return await task();
  } finally {
    await release(own);
  }
}

/** What a save that was killed has left between the person's documents. */
async function removeLeftDrafts(folder: string): Promise<void> {
  for (const name of await readdir(folder)) {
    if (!DRAFT_NAME.test(name)) continue;
    const draft = join(folder, name);
    if (Date.now() - (await stat(draft)).mtimeMs > LEFT_AFTER_MS) await rm(draft);
  }
}

export async function holdFile(path: string): Promise<HeldFile> {
  let contents = await readFile(path);
  // They harm nothing where they can't be removed.
  await removeLeftDrafts(dirname(await realpath(path))).catch(() => {});

  async function refresh(): Promise<boolean> {
    const now = await readFile(path);
    if (now.equals(contents)) return false;
    contents = now;
    return true;
  }

  return {
    path,
    get contents() {
      return contents;
    },
    refresh,
    async replace(next) {
      // A link stays a link: what it leads to is written.
      const file = await realpath(path);
      // The folder alone would let a file be replaced that nobody may write.
      await access(file, constants.W_OK);
      const { mode, uid, gid } = await stat(file);
      const beside = newDraft(dirname(file));
      try {
        const draft = await open(beside, 'wx', 0o600);
        try {
          await draft.writeFile(next);
          // Only root may give a file away; whoever can't keeps the right to read it as it was given.
          await draft.chown(uid, gid).catch(() => {});
          await draft.chmod(mode & 0o7777);
          await draft.sync();
        } finally {
          await draft.close();
        }
        return await alone(file, async () => {
          if (await refresh()) return 'changed';
          await rename(beside, file);
          contents = Buffer.from(next);
          return 'written';
        });
      } finally {
        await rm(beside, { force: true });
      }
    },
  };
}
