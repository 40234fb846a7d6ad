import type { Logger } from '../../shell/log/logger.ts';
import type { SpawnedEngine } from './spawn-engine.ts';

/** Ends an engine's process: asks it first, and kills it when it doesn't listen. */
export async function terminate(spawned: SpawnedEngine, graceMs: number, logger: Logger): Promise<void> {
  if (spawned.hasExited()) return;
  spawned.child.kill('SIGTERM');
  if (await endsWithin(spawned, graceMs)) return;
  logger.warn('Engine ignored SIGTERM; killing it');
  spawned.child.kill('SIGKILL');
  if (await endsWithin(spawned, graceMs)) return;
  logger.warn('Engine did not report its exit after SIGKILL; leaving it behind');
}

async function endsWithin(spawned: SpawnedEngine, graceMs: number): Promise<boolean> {
  let timer: NodeJS.Timeout | undefined;
  const late = new Promise<void>((resolve) => {
    timer = setTimeout(resolve, graceMs);
  });
  await Promise.race([spawned.exited, late]);
  clearTimeout(timer);
  return spawned.hasExited();
}
