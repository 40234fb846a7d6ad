import { type RefObject, use, useEffect } from 'react';
import { NearView } from './use-seen.ts';

/** One for all: a long chat has much that may be wide. */
const observer = new ResizeObserver((entries) => {
  for (const { target } of entries) {
    const place = target.parentElement;
    if (!place) continue;
    if (place.scrollWidth > place.clientWidth) place.tabIndex = 0;
    else place.removeAttribute('tabindex');
  }
});

/** What is wider than its place gets the focus there, so that arrows scroll it; all else is no stop on the way. */
export function keepScrollable(content: Element): () => void {
  observer.observe(content);
  return () => observer.unobserve(content);
}

export function useKeyboardScroll(content: RefObject<Element | null>): void {
  const isNear = use(NearView);
  useEffect(() => {
    return content.current && isNear ? keepScrollable(content.current) : undefined;
  }, [content, isNear]);
}
