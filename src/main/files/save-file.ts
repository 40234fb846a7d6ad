import { randomBytes } from 'node:crypto';
import { access, constants, open, realpath, rename, rm, stat, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';

/** Writes a file of the person's. Until the new contents are whole on the disk, the old ones stand. */
export async function saveFile(
  path: string,
  contents: AsyncIterable<Uint8Array> | Iterable<string> | Uint8Array,
  stopped?: AbortSignal,
): Promise<void> {
  // Of a link, what it points to is replaced.
  const target = await realpath(path).catch(() => path);
  const old = await stat(target).catch(() => null);
  // A file can be replaced where it may not be written.
  if (old) await access(target, constants.W_OK);
  const beside = join(dirname(target), `.orvanta-${randomBytes(6).toString('hex')}.tmp`);
  try {
    const file = await open(beside, 'wx', old?.mode);
    try {
      await writeFile(file, contents, { signal: stopped });
      if (old) {
        const { uid, gid, mode } = old;
        // Not everybody may give a file away, and not every disk knows owners and modes.
        await file.chown(uid, gid).catch(() => file.chown(-1, gid).catch(() => {}));
        await file.chmod(mode).catch(() => {});
      }
      await file.sync();
    } finally {
      await file.close();
    }
    stopped?.throwIfAborted();
    await rename(beside, target);
  } catch (error) {
    await rm(beside, { force: true }).catch(() => {});
    throw error;
  }
}
