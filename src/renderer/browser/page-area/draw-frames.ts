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
  let number = 0;
  let next = ask(number);
  for (;;) {
    const answer = await next;
    if (answer?.status !== 200) {
      await new Promise((resolve) => setTimeout(resolve, PAGE_MISSING_MS));
      // A page that is made anew counts its frames from the first.
      number = 0;
      next = ask(number);
      continue;
    }
    number = Number(answer.headers.get('Frame-Number'));
    // Asking says that there is room for another.
    next = ask(number);
    const bitmap = await createImageBitmap(await answer.blob());
    if (canvas.width !== bitmap.width) canvas.width = bitmap.width;
    if (canvas.height !== bitmap.height) canvas.height = bitmap.height;
    surface?.transferFromImageBitmap(bitmap);
  }
}
