/*
 * Takes one recorded engine through checks that run from cheap to final: does the process exist,
 * can this platform tell what it is, does its command line name the recorded binary. Only then is
 * it killed. Each doubt ends in a warning and leaves the process running, because a process number
 * may have passed to a stranger since it was written down.
 */
import { readFileSync } from 'node:fs';
import { messageOf } from '../../../shared/message-of.ts';
import type { Logger } from '../../log/logger.ts';
import type { EngineLock } from './engine-lock.ts';

/** Tests whether a process exists and does nothing to it. */
const LIVENESS_SIGNAL = 0;

export interface OrphanDeps {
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
  // A command line that could not be read arrives here as empty text, which does not contain the
  // path, so the process is left alone.
  if (!commandLineOf(pid).includes(binaryPath)) return leaveAlone('it does not look like the Orvanta engine');
  try {
    kill(pid);
  } catch (error) {
    // ESRCH means that the process ended between the check and the kill, which counts the same as
    // never having found it.
    if ((error as NodeJS.ErrnoException).code === 'ESRCH') return 'absent';
    return leaveAlone(messageOf(error));
  }
  logger.warn(`Killed an orphaned engine process ${pid}`);
  return 'killed';
}

function answersSignals(pid: number): boolean {
  try {
    return process.kill(pid, LIVENESS_SIGNAL);
  } catch {
    return false;
  }
}

function readCommandLine(pid: number): string {
  try {
    // Linux separates the arguments with NUL characters.
    return readFileSync(`/proc/${pid}/cmdline`, 'utf8').replaceAll('\0', ' ');
  } catch {
    return '';
  }
}

function killAtOnce(pid: number): void {
  process.kill(pid, 'SIGKILL');
}
