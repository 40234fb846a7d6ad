import { createObservable, useSelected } from '../../state/observable.ts';
import type { PlacedThread } from '../edits/thread-moves.ts';

/** The type under which the data of a drag hold the chat's id. */
export const THREAD_DRAG_TYPE = 'application/x-orvanta-thread';

let current: PlacedThread | null = null;
/** What is drawn follows a turn later: a page that changes as a drag begins ends it. */
const store = createObservable<{ readonly dragged: PlacedThread | null }>({ dragged: null });

/** The chat under the pointer, for places that it can be dropped on. */
export const draggedThread = () => current;

export function useDraggedThread(): PlacedThread | null {
  return useSelected(store, ({ dragged }) => dragged);
}

export function beginThreadDrag(thread: PlacedThread): void {
  current = thread;
  const ifStill = (run: () => void) =>
    setTimeout(() => {
      if (current === thread) run();
    });
  ifStill(() => store.set({ dragged: thread }));
  const over = new AbortController();
  const end = () => {
    over.abort();
    // Whoever it was dropped on still asks what it was.
    ifStill(endThreadDrag);
  };
  // A row that has moved meanwhile doesn't tell of the end, but the pointer is heard again.
  for (const type of ['dragend', 'drop', 'pointermove'])
    document.addEventListener(type, end, { capture: true, signal: over.signal });
}

export function endThreadDrag(): void {
  current = null;
  store.set({ dragged: null });
}
