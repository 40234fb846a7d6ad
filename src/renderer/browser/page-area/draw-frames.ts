/** Runs in a worker: the page's own thread never sees a frame. */
export interface DrawingOrder {
  readonly canvas: OffscreenCanvas;
  readonly tabId: string;
}

/** While a tab has no page, as one that sleeps. */
const PAGE_MISSING_MS = 300;

addEventListener('message', ({ data }: MessageEvent<DrawingOrder>) => void drawFrames(data));

async function drawFrames({ canvas, tabId }: DrawingOrder): Promise<never> {
  const surface = canvas.getContext('bitmaprenderer');
  const ask = (after: number) => fetch(`/painted/${encodeURIComponent(tabId)}?after=${after}`).catch(() => null);
  const askAnew = async () => {
    await new Promise((resolve) => setTimeout(resolve, PAGE_MISSING_MS));
    // A page that is made anew counts its frames from the first.
    return ask(0);
  };
  let next = ask(0);
  for (;;) {
    const answer = await next;
    if (answer?.status !== 200) {
      next = askAnew();
      continue;
    }
    // Asking says that there is room for another.
    next = ask(Number(answer.headers.get('Frame-Number')));
    try {
      const bitmap = await createImageBitmap(await answer.blob());
      if (canvas.width !== bitmap.width) canvas.width = bitmap.width;
      if (canvas.height !== bitmap.height) canvas.height = bitmap.height;
      surface?.transferFromImageBitmap(bitmap);
    } catch {
      // A page that rests would paint no other.
      next = askAnew();
    }
  }
}
