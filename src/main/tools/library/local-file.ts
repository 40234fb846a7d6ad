import type { BigIntStats } from 'node:fs';
import { constants, open, realpath, stat } from 'node:fs/promises';
import { FILE_MAX_BYTES } from '../../../contract/file-limits.ts';
import { type Result, refusal, success } from '../../../shared/result.ts';
import { isInside, pathRules } from '../../data-folder/real-place.ts';
import type { LocalFile } from './library-tool.ts';

const PATH_MAX_LENGTH = 4096;

type PathRules = ReturnType<typeof pathRules>;

/** What the model hears of a path that leads to no file it may use. */
export interface LocalFileTexts {
  readonly noFolder: string;
  readonly badPath: string;
  readonly outside: string;
  readonly notFound: string;
  readonly notAFile: string;
  readonly empty: string;
  readonly tooLarge: string;
  readonly unreadable: string;
}

/** By what a file is known again. Exact, since Windows numbers its files higher than a number counts. */
export interface FileIdentity {
  readonly device: bigint;
  readonly inode: bigint;
  readonly sizeBytes: bigint;
}

export interface FoundFile {
  readonly file: LocalFile;
  readonly identity: FileIdentity;
  readonly changedNs: bigint;
}

const identityOf = ({ dev, ino, size }: BigIntStats): FileIdentity => ({ device: dev, inode: ino, sizeBytes: size });

export const isSameFile = (one: FileIdentity, other: FileIdentity): boolean =>
  one.device === other.device && one.inode === other.inode && one.sizeBytes === other.sizeBytes;

/** The file that the model means, if it lies in the folder, also once every link is followed. */
export async function findLocalFile(
  folder: string,
  path: unknown,
  texts: LocalFileTexts,
  rules: PathRules = pathRules(process.platform),
): Promise<Result<FoundFile>> {
  if (!rules.isAbsolute(folder)) return refusal(texts.noFolder);
  const spelled = spelledPath(folder, path, rules);
  if (spelled === null) return refusal(texts.badPath);
  const realFolder = await realpath(folder).catch(() => null);
  if (realFolder === null) return refusal(texts.noFolder);
  // Before the disk is asked: a path may name a machine that would learn who sits here.
  if (![folder, realFolder].some((base) => isInside(base, spelled, rules))) return refusal(texts.outside);
  try {
    const localPath = await realpath(spelled);
    if (!isInside(realFolder, localPath, rules)) return refusal(texts.outside);
    const found = await stat(localPath, { bigint: true });
    if (!found.isFile()) return refusal(texts.notAFile);
    if (found.size === 0n) return refusal(texts.empty);
    if (found.size > FILE_MAX_BYTES) return refusal(texts.tooLarge);
    return success({
      // Not as the model spelled it: the person is asked about the file that a link leads to.
      file: { name: rules.basename(localPath), sizeBytes: Number(found.size), localPath },
      identity: identityOf(found),
      changedNs: found.mtimeNs,
    });
  } catch (error) {
    const { code = '' } = error as NodeJS.ErrnoException;
    return refusal(['ENOENT', 'ENOTDIR'].includes(code) ? texts.notFound : texts.unreadable);
  }
}

/** The absolute path that the model means; null for what is none. */
function spelledPath(folder: string, path: unknown, rules: PathRules): string | null {
  const trimmed = typeof path === 'string' ? path.trim() : '';
  if (trimmed === '' || trimmed.length > PATH_MAX_LENGTH || trimmed.includes('\0')) return null;
  const spelled = rules.resolve(folder, trimmed);
  // On Windows that is a hidden stream of a file.
  return rules.sep === '\\' && rules.basename(spelled).includes(':') ? null : spelled;
}

/** The file's bytes, as long as it is the one that the person was told of. */
export async function readShown(
  localPath: string,
  shown: FileIdentity,
): Promise<Result<Uint8Array, 'unreadable' | 'changed'>> {
  try {
    // A pipe that has taken the file's place would hold the opening up until somebody writes to it.
    const file = await open(localPath, constants.O_RDONLY | constants.O_NONBLOCK);
    try {
      const found = await file.stat({ bigint: true });
      if (!found.isFile() || !isSameFile(identityOf(found), shown)) return refusal('changed');
      const bytes = new Uint8Array(Number(shown.sizeBytes));
      for (let filled = 0; filled < bytes.length; ) {
        const { bytesRead } = await file.read(bytes, filled, bytes.length - filled, filled);
        if (bytesRead === 0) return refusal('changed');
        filled += bytesRead;
      }
      return success(bytes);
    } finally {
      await file.close();
    }
  } catch {
    return refusal('unreadable');
  }
}
