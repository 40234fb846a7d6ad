import { type RefObject, useEffect, useState } from 'react';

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
  useEffect(() => {
    const element = place.current;
    if (!element) return;
    seen.set(element, () => setSeen(true));
    observer.observe(element);
    return () => observer.unobserve(element);
  }, [place]);
  return isSeen;
}
