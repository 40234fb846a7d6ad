import { mkdtemp } from 'node:fs/promises';
import { join } from 'node:path';

/** Gives the folder of local copies of library files: made with the first copy, the same for the whole run. */
export function createOpenedFilesFolder(temporary: () => string): () => Promise<string> {
  let made: Promise<string> | null = null;
  const make = async () => {
    try {
      return await mkdtemp(join(temporary(), 'orvanta-files-'));
    } catch (error) {
      made = null;
      throw error;
    }
  };
  return () => (made ??= make());
}
