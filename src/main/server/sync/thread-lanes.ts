import type { ThreadLane } from '../threads/thread-presence.ts';

/** Tasks about one chat run one after another, also after a failure; those of different chats run side by side. */
export function createThreadLanes(): ThreadLane {
  const ends = new Map<string, Promise<void>>();
  return (threadId, task) => {
    const result = (ends.get(threadId) ?? Promise.resolve()).then(task);
    const release = () => {
      if (ends.get(threadId) === end) ends.delete(threadId);
    };
    const end: Promise<void> = result.then(release, release);
    ends.set(threadId, end);
    return result;
  };
}
