import type { Window } from '../../platform/window.ts';

const HAS_TYPING_FOCUS = `new Promise((resolve) => {
  const look = () => {
    const { activeElement } = document;
    if (activeElement?.matches('input, textarea, [contenteditable]')) resolve();
    else requestAnimationFrame(look);
  };
  look();
})`;

/** Settles once the window's page takes typing: what tests and measurements wait for. */
export function takesTyping(window: Window): Promise<void> {
  return new Promise((resolve, reject) => {
    const stopListening = window.page.onLoaded(() => {
      stopListening();
      window.page.evaluate(HAS_TYPING_FOCUS).then(() => resolve(), reject);
    });
  });
}
