import { useEffect, useRef } from 'react';
import type { DrawingOrder } from './draw-frames.ts';

/** Frames of another size are on their way for so long after the last change. */
const SETTLED_MS = 400;

/** The page's picture. It fills its place; while that changes its size, the picture keeps its own and isn't stretched. */
export function PaintedCanvas({ tabId }: { readonly tabId: string }) {
  const place = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const element = place.current;
    if (!element) return;
    // A canvas can be handed over to a worker only once.
    const canvas = document.createElement('canvas');
    // A frame of another size keeps its proportions until the next one comes.
    canvas.className = 'block size-full object-cover object-left-top';
    element.append(canvas);
    const worker = new Worker(new URL('./draw-frames.ts', import.meta.url), { type: 'module' });
    const surface = canvas.transferControlToOffscreen();
    worker.postMessage({ canvas: surface, tabId } satisfies DrawingOrder, [surface]);

    let settled: ReturnType<typeof setTimeout> | null = null;
    let { clientWidth: width, clientHeight: height } = element;
    const observer = new ResizeObserver(() => {
      if (settled) clearTimeout(settled);
      else if (element.clientWidth === width && element.clientHeight === height) return;
      // One frame has as many pixels for each of the area's as the next one.
      else canvas.style.cssText = `width: auto; height: auto; zoom: ${width / canvas.width}`;
      settled = setTimeout(() => {
        settled = null;
        canvas.style.cssText = '';
        ({ clientWidth: width, clientHeight: height } = element);
      }, SETTLED_MS);
    });
    observer.observe(element);
    return () => {
      observer.disconnect();
      if (settled) clearTimeout(settled);
      worker.terminate();
      canvas.remove();
    };
  }, [tabId]);
  return <div ref={place} aria-hidden="true" className="size-full overflow-hidden" />;
}
