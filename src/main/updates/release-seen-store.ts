/*
 * Keeps a single version number in a JSON file. A missing, damaged or version-less file reads as
 * null, and markNewest reads the file again before it decides whether to write. Nothing is cached,
 * so the file is the only state.
 */
import { dirname } from 'node:path';
import { z } from 'zod';
import { compareVersions, parseVersion } from '../../shared/compare-versions.ts';
import { messageOf } from '../../shared/message-of.ts';
import type { ReleaseNote } from '../../shared/release-note.ts';
import { makePrivateDirectory, writeFileAtomic } from '../data-folder/private-files.ts';
import { readIfPresent } from '../data-folder/read-if-present.ts';
import type { Logger } from '../log/logger.ts';

/** Which release the person was last shown the news of. Neither operation throws. */
export interface ReleaseSeenStore {
  read(): string | null;
  /** Only ever moves forwards: an older program leaves the record of a newer one alone. */
  markNewest(history: readonly ReleaseNote[]): void;
}

const recordSchema = z.object({ version: z.string().refine((version) => parseVersion(version) !== null) });

export function createReleaseSeenStore(file: string, logger: Logger): ReleaseSeenStore {
  function read(): string | null {
    let stored: unknown;
    try {
      const text = readIfPresent(file);
      if (text === null) return null;
      stored = JSON.parse(text);
    } catch (error) {
      logger.warn(`Release seen record is unreadable: ${messageOf(error)}`);
      return null;
    }
    const record = recordSchema.safeParse(stored);
    if (record.success) return record.data.version;
    logger.warn('Release seen record holds no version');
    return null;
  }

  return {
    read,
    // Takes the first entry, so the history has to come newest first. An empty one changes
    // nothing.
    markNewest([newest]) {
      if (!newest) return;
      const seen = read();
      // With 1.5.0 recorded, 1.4.0 and 1.5.0 itself are ignored and 1.10.0 is written. Without a
      // readable record the version is written unconditionally, which replaces a damaged file.
      if (seen !== null && compareVersions(newest.version, seen) !== 1) return;
      try {
        makePrivateDirectory(dirname(file));
        writeFileAtomic(file, JSON.stringify({ version: newest.version }));
      } catch (error) {
        logger.warn(`Release seen record not persisted: ${messageOf(error)}`);
      }
    },
  };
}
