type FrameListener = (time: number) => void;

const listeners = new Set<FrameListener>();
let request = 0;

/** One loop for all that moves on the page; it stands still while nothing does. */
export function onEachFrame(listener: FrameListener): () => void {
  listeners.add(listener);
  if (request === 0) request = requestAnimationFrame(run);
  return () => {
    listeners.delete(listener);
    if (listeners.size > 0) return;
    cancelAnimationFrame(request);
    request = 0;
  };
}

function run(time: number): void {
  for (const listener of [...listeners]) listener(time);
  request = listeners.size > 0 ? requestAnimationFrame(run) : 0;
}
