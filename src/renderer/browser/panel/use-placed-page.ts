import { type RefObject, useEffect } from 'react';
import type { Bounds } from '../../../shared/browser-thread.ts';
import { bridge } from '../../page-bridge.ts';

/** How large the pixels of another display are, the bridge learns a moment after the page. */
const DISPLAY_KNOWN_MS = 300;

/** Lets the browser know which chat is shown and how large its page is seen, until the panel goes. */
export function usePlacedPage(area: RefObject<HTMLElement | null>, sessionID: string | null): void {
  useEffect(() => {
    const element = area.current;
    if (sessionID === null || !element) return;
    const tell = (chat: string | null, bounds: Bounds | null) =>
      void bridge()
        .browser.place({ sessionID: chat, bounds })
        .catch(() => {});
    let told = '';
    const place = () => {
      const { x, y, width, height } = element.getBoundingClientRect();
      // The same area has more pixels in a zoomed window.
      const next = [x, y, width, height, devicePixelRatio].join(' ');
      if (next === told) return;
      told = next;
      tell(sessionID, width < 1 || height < 1 ? null : { x, y, width, height });
    };
    let ratio = devicePixelRatio;
    let again: ReturnType<typeof setTimeout> | undefined;
    const follow = () => {
      place();
      if (devicePixelRatio === ratio) return;
      ratio = devicePixelRatio;
      clearTimeout(again);
      again = setTimeout(() => {
        told = '';
        place();
      }, DISPLAY_KNOWN_MS);
    };
    const observer = new ResizeObserver(place);
    observer.observe(element);
    addEventListener('resize', follow);
    return () => {
      observer.disconnect();
      removeEventListener('resize', follow);
      clearTimeout(again);
      tell(null, null);
    };
  }, [area, sessionID]);
}
