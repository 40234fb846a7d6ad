import { type RefObject, useEffect } from 'react';
import type { Bounds } from '../../../shared/browser-thread.ts';
import { bridge } from '../../page-bridge.ts';

/** Lets the browser know which chat is shown and how large its page is seen, until the panel goes. */
export function usePlacedPage(area: RefObject<HTMLElement | null>, sessionID: string | null): void {
  useEffect(() => {
    const element = area.current;
    if (sessionID === null || !element) return;
    const tell = async (chat: string | null, bounds: Bounds | null) => {
      try {
        await bridge().browser.place({ sessionID: chat, bounds });
      } catch {}
    };
    const end = new AbortController();
    const { signal } = end;
    let told = '';
    let telling = Promise.resolve();
    const place = () => {
      const { x, y, width, height } = element.getBoundingClientRect();
      // The same area has more pixels in a zoomed window.
      const next = [x, y, width, height, devicePixelRatio].join(' ');
      if (next === told || signal.aborted) return;
      told = next;
      telling = tell(sessionID, width < 1 || height < 1 ? null : { x, y, width, height, scale: devicePixelRatio });
    };
    const followPixels = () => {
      const change = async () => {
        followPixels();
        place();
        // Only by the time of the answer does the bridge know whether it was the zoom or another display.
        await telling;
        told = '';
        place();
      };
      const present = matchMedia(`(resolution: ${devicePixelRatio}dppx)`);
      present.addEventListener('change', () => void change(), { once: true, signal });
    };
    followPixels();
    const observer = new ResizeObserver(place);
    observer.observe(element);
    addEventListener('resize', place, { signal });
    return () => {
      end.abort();
      observer.disconnect();
      void tell(null, null);
    };
  }, [area, sessionID]);
}
