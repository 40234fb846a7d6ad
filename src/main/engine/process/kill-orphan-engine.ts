import { readFileSync } from 'node:fs';
import type { Logger } from '../../shell/log/logger.ts';
import type { EngineLock } from './engine-lock.ts';

/** Tests whether a process exists and does nothing to it. */
const LIVENESS_SIGNAL = 0;

export interface OrphanDeps {
  readonly platform: NodeJS.Platform;
  readonly logger: Logger;
}

/** Ends an engine that an earlier run left behind, once its command line proves that it is one. */
export function killOrphanEngine(
  { pid, binaryPath }: EngineLock,
  { platform, logger }: OrphanDeps,
): 'absent' | 'unverifiable' | 'killed' {
  if (!isAlive(pid)) return 'absent';
  if (platform !== 'linux') {
    logger.warn(`Left process ${pid} alone: this platform has no supported way to confirm it is the Orvanta engine`);
    return 'unverifiable';
  }
  if (!commandLineOf(pid).includes(binaryPath)) {
    logger.warn(`Left process ${pid} alone: it does not look like the Orvanta engine`);
    return 'unverifiable';
  }
  try {
    process.kill(pid, 'SIGKILL');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ESRCH') return 'absent';
    logger.warn(`Left process ${pid} alone: ${(error as Error).message}`);
    return 'unverifiable';
  }
  logger.warn(`Killed an orphaned engine process ${pid}`);
  return 'killed';
}

function isAlive(pid: number): boolean {
  try {
    return process.kill(pid, LIVENESS_SIGNAL);
  } catch {
    return false;
  }
}

function commandLineOf(pid: number): string {
  try {
    return readFileSync(`/proc/${pid}/cmdline`, 'utf8').replaceAll('\0', ' ');
  } catch {
    return '';
  }
}
