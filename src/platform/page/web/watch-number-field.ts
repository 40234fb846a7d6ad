/*
 * Asks after pointer and focus events whether a focused number input lies under the pointer, and
 * tells only when the answer differs from the last one, which starts as false.
 */
import type { FrameNews } from '../../messages/frame-news.ts';
import { focusedElement } from './watch-caret.ts';

/** Tells whether the wheel would turn the number under the pointer. */
export function watchNumberField(tell: (news: FrameNews) => void): void {
  let told = false;
  const look = () => {
    const under = focusedElement()?.matches('input[type=number]:focus:hover') ?? false;
    if (under !== told) tell({ kind: 'number-field', under });
    told = under;
  };
  for (const type of ['mousemove', 'mouseout', 'focusin', 'focusout'] as const) {
    addEventListener(type, look, { capture: true, passive: true });
  }
}
