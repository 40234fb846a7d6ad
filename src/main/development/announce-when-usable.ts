import type { Window } from '../../platform/window.ts';

const HAS_FOCUS = `new Promise((resolve) => {
  const look = () => {
    const { activeElement } = document;
    if (activeElement?.matches('input, textarea, button, [contenteditable]')) resolve();
    else requestAnimationFrame(look);
  };
  look();
})`;

/** Says on standard output how to reach the page, once it takes the keyboard: tests and measurements wait for it. */
export async function announceWhenUsable(window: Window | null, dataFolder: string) {
  if (!window) return;
  await new Promise<void>((resolve) => {
    const stopListening = window.page.onLoaded(() => {
      stopListening();
      resolve();
    });
  });
  await window.page.evaluate(HAS_FOCUS);
  const { debuggerAddress } = window;
  console.log(JSON.stringify({ debugger: debuggerAddress, dataFolder }));
}
