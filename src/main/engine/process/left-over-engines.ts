import { readFileSync } from 'node:fs';
import { messageOf } from '../../../shared/message-of.ts';
import type { Logger } from '../../log/logger.ts';
import type { EngineDirectories } from '../workspace/engine-directories.ts';
import type { EngineExecutable } from '../workspace/engine-executable.ts';
import {
  clearLockFile,
  type EngineLock,
  readLockFile,
  readOrphanFile,
  writeLockFile,
  writeOrphanFile,
} from './engine-lock.ts';
import type { SpawnedEngine } from './spawn-engine.ts';
import { sweepOrphanEngines } from './sweep-orphan-engines.ts';

interface LeftOverEnginesDeps {
  readonly directories: Pick<EngineDirectories, 'lockFile' | 'orphansFile'>;
  readonly binary: EngineExecutable;
  readonly platform: NodeJS.Platform;
  /** Looks through all processes for engines that earlier runs have left. */
  readonly sweepOrphans?: boolean;
  readonly logger: Logger;
}

/** Writes down which engine runs, so that the next run of the application finds it if this one can't end it. */
export interface LeftOverEngines {
  /** How many are alive that could not be proved to be ours. */
  unverified(): number;
  /** Ends those that earlier runs wrote down. */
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

interface OrphanDeps {
  readonly platform: NodeJS.Platform;
  readonly logger: Logger;
  isAlive?(pid: number): boolean;
  commandLineOf?(pid: number): string;
  kill?(pid: number): void;
}

/** Ends an engine that an earlier run left behind, once its command line proves that it is one. */
export function killOrphanEngine(
  { pid, binaryPath }: EngineLock,
  deps: OrphanDeps,
): 'absent' | 'unverifiable' | 'killed' {
  const { platform, logger, isAlive = answersSignals, commandLineOf = readCommandLine, kill = killAtOnce } = deps;
  const leaveAlone = (why: string) => {
    logger.warn(`Left process ${pid} alone: ${why}`);
    return 'unverifiable' as const;
  };

  if (!isAlive(pid)) return 'absent';
  if (platform !== 'linux') {
    return leaveAlone('this platform has no supported way to confirm it is the Orvanta engine');
  }
  if (!commandLineOf(pid).includes(binaryPath)) return leaveAlone('it does not look like the Orvanta engine');
  try {
    kill(pid);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ESRCH') return 'absent';
    return leaveAlone(messageOf(error));
  }
  logger.warn(`Killed an orphaned engine process ${pid}`);
  return 'killed';
}

/** Tests whether a process exists and does nothing to it. */
const LIVENESS_SIGNAL = 0;

function answersSignals(pid: number): boolean {
  try {
    return process.kill(pid, LIVENESS_SIGNAL);
  } catch {
    return false;
  }
}

function readCommandLine(pid: number): string {
  try {
    return readFileSync(`/proc/${pid}/cmdline`, 'utf8').replaceAll('\0', ' ');
  } catch {
    return '';
  }
}

function killAtOnce(pid: number): void {
  process.kill(pid, 'SIGKILL');
}
