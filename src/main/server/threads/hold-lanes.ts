import type { InLane } from '../../../shared/lanes.ts';

/**
 * Runs the task while it holds the lanes of these chats. The lanes that don't come free within the patience aren't held:
 * one busy chat would stop all the others. The task learns which are.
 */
export async function holdLanes(
  lane: InLane,
  threadIds: readonly string[],
  patienceMs: number,
  task: (held: readonly string[]) => Promise<void>,
): Promise<void> {
  const held: string[] = [];
  const awaited = new Set(threadIds);
  let isGathering = true;
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  try {
    // All places are taken in one run: two that share chats stand in the same order everywhere, and never wait for each
    // other.
    await new Promise<void>((gathered) => {
      const timer = setTimeout(gathered, patienceMs).unref();
      const stopAwaiting = (id: string) => {
        awaited.delete(id);
        if (awaited.size > 0) return;
        clearTimeout(timer);
        gathered();
      };
      for (const id of threadIds) {
        const holdOn = async () => {
          if (!isGathering) return;
          held.push(id);
          stopAwaiting(id);
          await released;
        };
        lane(id, holdOn).catch(() => stopAwaiting(id));
      }
    });
    isGathering = false;
    await task(held);
  } finally {
    isGathering = false;
    release();
  }
}
