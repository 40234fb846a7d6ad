/**
 * Rewrites known file system errors as a sentence that starts with the file's name and says what
 * to do next, and keeps the original as `cause`.
 */
const NO_FOLDER = 'leads to a file where a folder is needed. Look for the right path with list or glob.';

const ADVICE: Readonly<Record<string, string>> = {
  ENOENT: 'does not exist. Look for the right path with list or glob.',
  ENOTDIR: NO_FOLDER,
  EEXIST: NO_FOLDER,
  EISDIR: 'is a folder. See what it holds with list.',
  EACCES: "can't be opened: permission denied. Tell the person; only they can change that.",
  EPERM: "can't be opened: permission denied. Tell the person; only they can change that.",
  EROFS: "can't be changed: permission denied on a read-only disk. Write to another folder.",
  ENAMETOOLONG: 'has too long a name. Choose a shorter one.',
  ENOSPC: "can't be written: the disk is full. Tell the person.",
};

/** What the file system refused, in words that the model can act on. */
export function fileFault(name: string, error: unknown): unknown {
  // An error without a code, or with one that the table lacks, comes back unchanged, so a caller
  // can throw the result in either case.
  const advice = error instanceof Error && 'code' in error ? ADVICE[String(error.code)] : undefined;
  return advice ? new Error(`${name} ${advice}`, { cause: error }) : error;
}
