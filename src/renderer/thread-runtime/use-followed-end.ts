import { type RefObject, useCallback, useEffect, useRef } from 'react';

/** As near as this counts as the end: zoomed pages scroll by fractions. */
const END_TOLERANCE_PX = 2;

/** Keeps the end of a growing list in view for as long as the person is there. */
export function useFollowedEnd(list: RefObject<HTMLElement | null>): { goToEnd: () => void } {
  const following = useRef(true);

  const showEnd = useCallback(() => {
    if (list.current && following.current) list.current.scrollTop = list.current.scrollHeight;
  }, [list]);

  const goToEnd = useCallback(() => {
    following.current = true;
    showEnd();
  }, [showEnd]);

  useEffect(() => {
    const box = list.current;
    if (!box) return;
    let lastTop = box.scrollTop;
    const onScroll = () => {
      const atEnd = box.scrollHeight - box.scrollTop - box.clientHeight < END_TOLERANCE_PX;
      if (atEnd) following.current = true;
      else if (box.scrollTop < lastTop) following.current = false;
      lastTop = box.scrollTop;
    };
    const resized = new ResizeObserver(showEnd);
    resized.observe(box);
    for (const child of box.children) resized.observe(child);
    box.addEventListener('scroll', onScroll, { passive: true });
    return () => {
      resized.disconnect();
      box.removeEventListener('scroll', onScroll);
    };
  }, [list, showEnd]);

  return { goToEnd };
}
