import { useEffectEvent, useLayoutEffect } from 'react';
import type { ThreadRuntime } from '../../thread-runtime/thread-runtime.ts';
import { artifactShelf, freshArtifacts, keepShowings, type Shelf, sameShelf } from './shelf.ts';

/** Tells which dashboards a chat has shown, and which of them the agent shows right now. */
export function useArtifactShelf(
  { thread }: ThreadRuntime,
  onShelf: (shelf: Shelf, isWhole: boolean) => void,
  onShown: (artifactId: string) => void,
): void {
  const report = useEffectEvent(onShelf);
  const show = useEffectEvent(onShown);
  useLayoutEffect(() => {
    let before = thread.state;
    let shelf = artifactShelf(before.messages, before.running);
    report(shelf, before.missing === null);
    return thread.subscribe(() => {
      const { state: now } = thread;
      const { messages, running, missing } = before;
      before = now;
      if (now.messages === messages && now.running === running && now.missing === missing) return;
      const next = artifactShelf(now.messages, now.running);
      // Earlier messages and other variants bring back what was shown long ago.
      const isAnswer = (running || now.running) && now.missing === missing;
      const shown = isAnswer ? next : keepShowings(shelf, next);
      if (sameShelf(shelf, shown) && now.missing === missing) return;
      const fresh = isAnswer ? freshArtifacts(shelf, next) : [];
      shelf = shown;
      report(shelf, now.missing === null);
      for (const id of fresh) show(id);
    });
  }, [thread]);
}
