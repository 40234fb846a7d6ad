import { join } from 'node:path';
import { jsonObjectIn } from '../../shared/json-object-in.ts';
import { makePrivateDirectory, writeFileAtomic } from '../data-folder/private-files.ts';
import { readIfPresent } from '../data-folder/read-if-present.ts';
import { setAside } from '../data-folder/stored-json.ts';
import type { Logger } from '../log/logger.ts';

const VERSION_FILE = 'local-migrations.json';
const QUOTED_CHARS = 200;

export interface LocalMigration {
  /** Rises by one from 1. */
  readonly id: number;
  readonly name: string;
  /** May run again after a failure or a crash, and must do no harm then. */
  run(dataFolder: string): void | Promise<void>;
}

export type MigrationOutcome =
  | { readonly kind: 'applied'; readonly from: number; readonly to: number }
  | { readonly kind: 'newer'; readonly found: number; readonly known: number }
  | {
      readonly kind: 'failed';
      readonly step: number;
      readonly name: string;
      /** What the data reached before the failure. */
      readonly version: number;
      readonly error: unknown;
    };

/** Brings the data folder up to the form that this version expects. Data of a newer version stays as it is. */
export async function runLocalMigrations(
  dataFolder: string,
  migrations: readonly LocalMigration[],
  logger: Logger,
): Promise<MigrationOutcome> {
  let from: number;
  try {
    from = readVersion(dataFolder, logger);
  } catch (error) {
    logger.error('Local migration version file is unreadable', { error });
    return { kind: 'failed', step: 0, name: 'read-version-file', version: 0, error };
  }
  const known = migrations.at(-1)?.id ?? 0;
  logger.info('Local migrations check', { from, known });
  if (from > known) {
    logger.error('Local data is newer than this version knows; refusing to start', { found: from, known });
    return { kind: 'newer', found: from, known };
  }
  let version = from;
  for (const migration of migrations.filter(({ id }) => id > from)) {
    const { id: step, name } = migration;
    try {
      await migration.run(dataFolder);
      writeVersion(dataFolder, step);
    } catch (error) {
      logger.error('Local migration step failed', { step, name, version, error });
      return { kind: 'failed', step, name, version, error };
    }
    version = step;
    logger.info('Local migration step applied', { step, name });
  }
  logger.info('Local migrations are up to date', { from, to: version });
  return { kind: 'applied', from, to: version };
}

/** A damaged file counts as none, since every migration may run again. Fails on one that can't be opened. */
function readVersion(dataFolder: string, logger: Logger): number {
  const file = join(dataFolder, VERSION_FILE);
  const text = readIfPresent(file);
  if (text === null) return 0;
  const version = jsonObjectIn(text)?.version;
  if (typeof version === 'number' && Number.isInteger(version) && version >= 0) return version;
  const found = text.slice(0, QUOTED_CHARS);
  logger.warn('Local migration version file is damaged; it is set aside', { found, aside: setAside(file) });
  return 0;
}

function writeVersion(dataFolder: string, version: number): void {
  makePrivateDirectory(dataFolder);
  writeFileAtomic(join(dataFolder, VERSION_FILE), `${JSON.stringify({ version })}\n`);
}
