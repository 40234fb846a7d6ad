import { TYPING_PAUSE_MS } from '../layer.ts';

/** Nobody has listened before: the person may be in the middle of a word. */
let pressedAt = performance.now();
const note = ({ isTrusted }: KeyboardEvent) => {
  if (isTrusted) pressedAt = performance.now();
};
// A key that is still held is no pause either.
for (const type of ['keydown', 'keyup'] as const) addEventListener(type, note, { capture: true, passive: true });

/** Settles when no key has been pressed for a moment. */
export async function typingPauses(): Promise<void> {
  const left = () => pressedAt + TYPING_PAUSE_MS - performance.now();
  while (left() > 0) await new Promise((wake) => setTimeout(wake, left()));
}
