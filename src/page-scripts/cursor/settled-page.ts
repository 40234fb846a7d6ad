import { pageScroller } from '../../cursor/choreography/scrollers.ts';
import { ENDLESS_PROGRESS } from '../reading/page-state.ts';
import { onPageStir } from '../reading/page-stir.ts';
import { isInOwnLayer } from '../seeing/own-layer.ts';

const CHECK_MS = 100;
/** How long a page must rest; longer where it looks as if it were loading. */
const REST_MS = 600;
const LOADING_REST_MS = 1500;
/** Less is no new content. */
const GROWN_PX = 4;

const BUSY = `[aria-busy="true"], ${ENDLESS_PROGRESS}`;
const SPINNERS = '.loader, .loading, .spinner, .skeleton, [class*="load"], [class*="spinner"]';
const LOADING_TEXT = /загруж|подгруж|loading/i;

export interface Settling {
  /** What grows. */
  readonly page?: Element;
  /** More is expected of the page: it may be getting it without a sign. */
  readonly growing?: boolean;
}

/** Resolves when the page has come to rest, after `maxMs` at the latest; true: it grew meanwhile. */
export function settlePage(maxMs: number, { page = pageScroller(), growing = false }: Settling = {}): Promise<boolean> {
  const before = page.scrollHeight;
  const start = performance.now();
  let height = before;
  let changed = start;
  const stop = onPageStir(() => {
    changed = performance.now();
  });
  return new Promise((resolve) => {
    const check = () => {
      const now = performance.now();
      if (page.scrollHeight !== height) {
        height = page.scrollHeight;
        changed = now;
      }
      const isAwaited = growing && height <= before + GROWN_PX;
      const rest = isAwaited || looksLoading() ? LOADING_REST_MS : REST_MS;
      const isOver = now - start > maxMs || now - changed > rest;
      if (!isOver) {
        setTimeout(check, CHECK_MS);
        return;
      }
      stop();
      resolve(page.scrollHeight > before + GROWN_PX);
    };
    check();
  });
}

function looksLoading(): boolean {
  if (document.querySelector(BUSY)) return true;
  for (const image of document.images) if (!image.complete && isOnScreen(image)) return true;
  for (const element of document.querySelectorAll(SPINNERS))
    if (!isInOwnLayer(element) && isOnScreen(element)) return true;
  const last = document.elementFromPoint(innerWidth / 2, innerHeight - 40);
  return LOADING_TEXT.test(last?.textContent.slice(0, 200) ?? '');
}

function isOnScreen(element: Element): boolean {
  const { width, top, bottom } = element.getBoundingClientRect();
  return width > 0 && bottom > 0 && top < innerHeight;
}
