/*
 * Ends a process in steps, each bounded by `graceMs`, so that a process that never reports its end
 * can't block the caller. Elsewhere than on Windows it goes from SIGTERM to SIGKILL and then gives
 * up with a warning; on Windows it kills the whole process tree and falls back to SIGKILL for the
 * process alone.
 */
import { messageOf } from '../../../shared/message-of.ts';
import type { Logger } from '../../log/logger.ts';
import type { SpawnedEngine } from './spawn-engine.ts';
import { killTree } from './windows-processes.ts';

/** Ends an engine's process: asks it first, and kills it when it doesn't listen. */
export async function terminate(
  spawned: SpawnedEngine,
  graceMs: number,
  logger: Logger,
  platform: NodeJS.Platform = process.platform,
  killProcessTree: typeof killTree = killTree,
): Promise<void> {
  const { child, exited } = spawned;
  const endTree = async (pid: number) => {
    if (spawned.hasExited()) {
      await succeedsWithin(killProcessTree(pid, platform, { skipRoot: true }), graceMs);
      return;
    }
    const kill = killProcessTree(pid, platform).catch((error: unknown) => {
      logger.warn(`Could not kill the engine process tree: ${messageOf(error)}`);
      // Thrown again after logging so that `succeedsWithin` gives false and the fallback to
      // SIGKILL runs.
      throw error;
    });
    if (!(await succeedsWithin(kill, graceMs))) child.kill('SIGKILL');
    await succeedsWithin(exited, graceMs);
  };

  // Windows has no signal that could be listened to, and lets children outlive their parent.
  if (platform === 'win32' && child.pid !== undefined) return endTree(child.pid);
  if (spawned.hasExited()) return;
  child.kill('SIGTERM');
  if (await succeedsWithin(exited, graceMs)) return;
  logger.warn('Engine ignored SIGTERM; killing it');
  child.kill('SIGKILL');
  if (await succeedsWithin(exited, graceMs)) return;
  logger.warn('Engine did not report its exit after SIGKILL; leaving it behind');
}

async function succeedsWithin(work: Promise<unknown>, timeoutMs: number): Promise<boolean> {
  let timer: NodeJS.Timeout | undefined;
  const late = new Promise<boolean>((resolve) => {
    timer = setTimeout(resolve, timeoutMs, false);
  });
  // Both outcomes become a value, so work that fails after the timer has won causes no unhandled
  // rejection.
  const done = work.then(
    () => true,
    () => false,
  );
  try {
    return await Promise.race([done, late]);
  } finally {
    clearTimeout(timer);
  }
}
