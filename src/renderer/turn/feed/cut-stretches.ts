import { sameItems } from '../../state/same-items.ts';
import type { ThreadMessage } from '../../thread-runtime/thread-message.ts';

const STRETCH_LENGTH = 10;

/** Cuts a conversation into stretches of a few messages. One that hasn't changed is the same array again. */
export function createStretchCutter() {
  let stretches: readonly (readonly ThreadMessage[])[] = [];
  return (messages: readonly ThreadMessage[]) => {
    const cut = Array.from({ length: Math.ceil(messages.length / STRETCH_LENGTH) }, (_, index) => {
      const stretch = messages.slice(index * STRETCH_LENGTH, (index + 1) * STRETCH_LENGTH);
      const known = stretches[index];
      return known && sameItems(known, stretch) ? known : stretch;
    });
    stretches = cut;
    return cut;
  };
}
