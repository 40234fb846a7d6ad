/** Frames stop while the window is hidden. */
const HIDDEN_WINDOW_FRAME_MS = 50;

export function nextPaint(): Promise<void> {
  return new Promise((resolve) => {
    // The frame and the timer race, and the first to fire cancels the other; a window without
    // frames resolves after 50 ms.
    const settle = () => {
      cancelAnimationFrame(frame);
      clearTimeout(timer);
      resolve();
    };
    const frame = requestAnimationFrame(settle);
    const timer = setTimeout(settle, HIDDEN_WINDOW_FRAME_MS);
  });
}
