import { messageOf } from '../../../shared/message-of.ts';
import { clearLockFile, readLockFile, readOrphanFile, writeLockFile, writeOrphanFile } from '../process/engine-lock.ts';
import { killOrphanEngine } from '../process/kill-orphan-engine.ts';
import type { SpawnedEngine } from '../process/spawn-engine.ts';
import { sweepOrphanEngines } from '../process/sweep-orphan-engines.ts';
import type { SupervisorOptions } from './supervisor-options.ts';

type LeftOverEnginesDeps = Pick<SupervisorOptions, 'directories' | 'binary' | 'platform' | 'sweepOrphans' | 'logger'>;

/** Writes down which engine runs, so that the next run of the application finds it if this one can't end it. */
export interface LeftOverEngines {
  /** How many are alive that could not be proved to be ours. */
  unverified(): number;
  evict(): void;
  /** Finds also those that nobody wrote down. Never fails. */
  sweep(signal: AbortSignal): Promise<void>;
  remember(engine: SpawnedEngine, port: number): void;
  /** To be called when the engine has ended; one that could not be ended stays written down. Never fails. */
  forget(engine: SpawnedEngine): void;
}

export function createLeftOverEngines(deps: LeftOverEnginesDeps): LeftOverEngines {
  const { binary, platform, logger } = deps;
  const { lockFile, orphansFile } = deps.directories;
  let unverified = 0;

  return {
    unverified: () => unverified,

    evict() {
      const current = readLockFile(lockFile);
      const left = [...readOrphanFile(orphansFile), ...(current ? [current] : [])];
      const alive = left.filter((lock) => killOrphanEngine(lock, { platform, logger }) === 'unverifiable');
      clearLockFile(lockFile);
      writeOrphanFile(orphansFile, alive);
      unverified = alive.length;
    },

    async sweep(signal) {
      if (!deps.sweepOrphans || binary.overrideActive) return;
      const scope = { enginePath: binary.path, ripgrepDir: binary.ripgrepDir, ownPid: process.pid };
      try {
        if ((await sweepOrphanEngines(scope, { platform, logger, signal })) !== 'done') return;
        writeOrphanFile(orphansFile, []);
        unverified = 0;
      } catch (error) {
        logger.warn(`The list of orphaned engines could not be emptied: ${messageOf(error)}`);
      }
    },

    remember({ child: { pid } }, port) {
      if (pid === undefined) logger.warn('Engine has no pid; the instance is not recorded in the lock file');
      else writeLockFile(lockFile, { pid, port, binaryPath: binary.path, startedAt: new Date().toISOString() });
    },

    forget(engine) {
      try {
        if (engine.hasExited()) clearLockFile(lockFile);
      } catch (error) {
        logger.warn(`The engine's lock file could not be deleted: ${messageOf(error)}`);
      }
    },
  };
}
