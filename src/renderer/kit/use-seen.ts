import { createContext, type RefObject, use, useEffect, useState } from 'react';

/** False in parts of the page that are far from the view: each element watched there would cost time in every frame. */
export const NearView = createContext(true);

const seen = new WeakMap<Element, () => void>();

/** One observer for all: a long chat has many who wait. */
const observer = new IntersectionObserver(
  (entries) => {
    for (const { target, isIntersecting } of entries) {
      if (!isIntersecting) continue;
      observer.unobserve(target);
      seen.get(target)?.();
    }
  },
  // The first margin is the window's, the second that of the list scrolled in it.
  { rootMargin: '100%', scrollMargin: '100%' },
);

/** Whether an element has come near the visible part of the page. */
export function useSeen(place: RefObject<Element | null>): boolean {
  const [isSeen, setSeen] = useState(false);
  const isNear = use(NearView);
  useEffect(() => {
    const element = place.current;
    if (!element || !isNear) return;
    seen.set(element, () => setSeen(true));
    observer.observe(element);
    return () => observer.unobserve(element);
  }, [place, isNear]);
  return isSeen;
}
