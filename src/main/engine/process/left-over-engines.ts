import { readdirSync, readFileSync } from 'node:fs';
import { messageOf } from '../../../shared/message-of.ts';
import type { Logger } from '../../log/logger.ts';
import { pause } from '../../time/clock.ts';
import { ENGINE_VARIABLES } from '../engine-names.ts';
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
import { ENGINE_SERVE_ARGS, type SpawnedEngine } from './spawn-engine.ts';
import { sweepOrphanEngines } from './sweep-orphan-engines.ts';

interface LeftOverEnginesDeps {
  readonly directories: Pick<EngineDirectories, 'configFile' | 'lockFile' | 'orphansFile'>;
  readonly binary: EngineExecutable;
  readonly platform: NodeJS.Platform;
  /** Looks through all processes for engines that earlier runs have left. */
  readonly sweepOrphans?: boolean;
  readonly logger: Logger;
}

/** Keeps an engine that an earlier run of the application could not end from working beside the next one. */
export interface LeftOverEngines {
  /** How many are alive that could not be proved to be ours. */
  unverified(): number;
  /** On Linux, done when none works in this folder any more; fails when one can't be ended. */
  evict(signal: AbortSignal): Promise<void>;
  /** Finds also those that nobody wrote down, on Windows. Never fails. */
  sweep(signal: AbortSignal): Promise<void>;
  /** Writes down which engine runs. Never fails. */
  remember(engine: SpawnedEngine, port: number): void;
  /** To be called when the engine has ended; one that could not be ended stays written down. Never fails. */
  forget(engine: SpawnedEngine): void;
}

export function createLeftOverEngines(deps: LeftOverEnginesDeps): LeftOverEngines {
  const { binary, platform, logger } = deps;
  const { configFile, lockFile, orphansFile } = deps.directories;
  let unverified = 0;

  return {
    unverified: () => unverified,

    async evict(signal) {
      if (platform === 'linux') await endEnginesOf(configFile, signal, logger);
      const current = readLockFile(lockFile);
      const left = [...readOrphanFile(orphansFile), ...(current ? [current] : [])];
      const alive = platform === 'linux' ? [] : left.filter((lock) => mayBeAlive(lock, logger));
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
      try {
        if (pid === undefined) throw new Error('it has no number');
        writeLockFile(lockFile, { pid, port, binaryPath: binary.path, startedAt: new Date().toISOString() });
      } catch (error) {
        logger.warn(`The engine is not recorded in its lock file: ${messageOf(error)}`);
      }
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

const KILL_PATIENCE_MS = 5000;
const KILL_CHECK_MS = 20;

/**
 * An engine is known by its environment, which names this folder, and by its arguments: what the agent has started carries
 * the same environment, and may hold a person's unsaved work. A number that was written down proves less: a stranger may
 * have it by now, and an engine that had just begun was not written down yet.
 */
async function endEnginesOf(configFile: string, signal: AbortSignal, logger: Logger): Promise<void> {
  const folder = `${ENGINE_VARIABLES.config}=${configFile}`;
  const serves = ENGINE_SERVE_ARGS.join('\0');
  const isLeft = (pid: number) =>
    textOf(pid, 'cmdline').includes(serves) && textOf(pid, 'environ').split('\0').includes(folder);
  const deadline = performance.now() + KILL_PATIENCE_MS;
  const killed = new Set<number>();
  while (!signal.aborted) {
    const left = readdirSync('/proc').map(Number).filter(isLeft);
    if (left.length === 0) break;
    if (performance.now() > deadline) throw new Error(`An engine of an earlier run does not end: ${left.join(', ')}`);
    for (const pid of left) {
      killAtOnce(pid);
      if (!killed.has(pid)) logger.warn(`Killed an orphaned engine process ${pid}`);
      killed.add(pid);
    }
    await pause(KILL_CHECK_MS, signal);
  }
}

function textOf(pid: number, file: 'cmdline' | 'environ'): string {
  try {
    return readFileSync(`/proc/${pid}/${file}`, 'utf8');
  } catch {
    return '';
  }
}

function killAtOnce(pid: number): void {
  try {
    process.kill(pid, 'SIGKILL');
  } catch {
    // It has ended by itself, or is found again.
  }
}

/** Tests whether a process exists and does nothing to it. */
const LIVENESS_SIGNAL = 0;

function mayBeAlive({ pid }: EngineLock, logger: Logger): boolean {
  try {
    process.kill(pid, LIVENESS_SIGNAL);
  } catch {
    return false;
  }
  logger.warn(`Left process ${pid} alone: this platform has no supported way to confirm it is the Orvanta engine`);
  return true;
}
