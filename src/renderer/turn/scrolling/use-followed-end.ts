import { type RefObject, useCallback, useEffect, useRef } from 'react';

/** As near as this counts as the end: zoomed pages scroll by fractions. */
const END_TOLERANCE_PX = 2;

/** Keeps the end of a growing list in view for as long as the person is there. */
export function useFollowedEnd(list: RefObject<HTMLElement | null>): { goToEnd: () => void } {
  const following = useRef(true);

  const goToEnd = useCallback(() => {
    following.current = true;
    if (list.current) list.current.scrollTop = list.current.scrollHeight;
  }, [list]);

  useEffect(() => {
    const box = list.current;
    if (!box) return;
    const stop = new AbortController();
    const listen = { signal: stop.signal, passive: true };
    const atEnd = () => box.scrollHeight - box.scrollTop - box.clientHeight < END_TOLERANCE_PX;
    let lastTop = box.scrollTop;

    const resized = new ResizeObserver(() => {
      if (following.current) goToEnd();
      else following.current = atEnd();
    });
    resized.observe(box);
    for (const child of box.children) resized.observe(child);

    const onScroll = () => {
      if (box.scrollTop > lastTop) following.current ||= atEnd();
      else if (!atEnd()) following.current = false;
      lastTop = box.scrollTop;
    };
    const onWheel = ({ deltaY }: WheelEvent) => {
      if (deltaY < 0 && box.scrollTop > 0) following.current = false;
    };
    const onKeyDown = ({ key, target }: KeyboardEvent) => {
      if (key === 'End' && target === box) goToEnd();
    };
    // What opens under the pointer mustn't push it away.
    const onClick = ({ target }: MouseEvent) => {
      if (target instanceof Element && target.closest('[aria-expanded]')) following.current = false;
    };
    box.addEventListener('scroll', onScroll, listen);
    box.addEventListener('wheel', onWheel, listen);
    box.addEventListener('keydown', onKeyDown, listen);
    box.addEventListener('click', onClick, { ...listen, capture: true });
    return () => {
      resized.disconnect();
      stop.abort();
    };
  }, [list, goToEnd]);

  return { goToEnd };
}
