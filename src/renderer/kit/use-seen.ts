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

/** Lie in parts of the page that the browser leaves out for now: each one observed costs time in every frame. */
const leftOut = new Set<Element>();

addEventListener(
  'contentvisibilityautostatechange',
  (event) => {
    const { skipped, target } = event as ContentVisibilityAutoStateChangeEvent;
    if (skipped) return;
    for (const element of [...leftOut]) if ((target as Element).contains(element)) observe(element);
  },
  { capture: true },
);

function observe(element: Element): void {
  leftOut.delete(element);
  if (element.checkVisibility({ contentVisibilityAuto: true })) observer.observe(element);
  else leftOut.add(element);
}

/** Whether an element has come near the visible part of the page. */
export function useSeen(place: RefObject<Element | null>): boolean {
  const [isSeen, setSeen] = useState(false);
  useEffect(() => {
    const element = place.current;
    if (!element) return;
    seen.set(element, () => setSeen(true));
    observe(element);
    return () => {
      leftOut.delete(element);
      observer.unobserve(element);
    };
  }, [place]);
  return isSeen;
}
