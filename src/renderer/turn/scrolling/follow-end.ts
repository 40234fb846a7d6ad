/** As near as this counts as the end: zoomed pages scroll by fractions. */
const END_TOLERANCE_PX = 2;

export interface FollowedEnd {
  goToEnd(): void;
  dispose(): void;
}

/**
 * Keeps the end of a growing list in view for as long as the person is there. Anywhere else, the browser itself keeps
 * what they read in its place.
 */
export function followEnd(list: HTMLElement): FollowedEnd {
  const stop = new AbortController();
  const listen = { signal: stop.signal, passive: true };
  const distanceToEnd = () => list.scrollHeight - list.scrollTop - list.clientHeight;
  const atEnd = () => distanceToEnd() < END_TOLERANCE_PX;
  let following = true;
  let opening = false;
  let { scrollTop: lastTop, scrollHeight: lastHeight } = list;

  const goToEnd = () => {
    following = true;
    list.scrollTop = list.scrollHeight;
    lastTop = list.scrollTop;
  };

  const resized = new ResizeObserver(() => {
    const grown = list.scrollHeight - lastHeight;
    lastHeight = list.scrollHeight;
    // What one opens stays under the pointer.
    if (opening && grown > 0) following = false;
    if (following || (grown < 0 && atEnd())) goToEnd();
  });
  for (const element of [list, ...list.children]) resized.observe(element);

  list.addEventListener(
    'scroll',
    () => {
      const { scrollTop } = list;
      if (scrollTop > lastTop) following ||= atEnd();
      else if (scrollTop < lastTop) following &&= atEnd();
      lastTop = scrollTop;
    },
    listen,
  );
  list.addEventListener(
    'wheel',
    ({ deltaY, ctrlKey, target }) => {
      if (deltaY < 0 && !ctrlKey && !scrollsWithin(list, target) && list.scrollTop > 0) following = false;
    },
    listen,
  );
  list.addEventListener(
    'keydown',
    (event) => {
      if (event.key !== 'End' || event.defaultPrevented || isTypedIn(event.target)) return;
      event.preventDefault();
      goToEnd();
    },
    { signal: stop.signal },
  );
  list.addEventListener(
    'click',
    ({ target }) => {
      if (!(target instanceof Element) || !target.closest('[aria-expanded]')) return;
      opening = true;
      // The frame that shows it, and what it changes in turn.
      requestAnimationFrame(() =>
        requestAnimationFrame(() => {
          opening = false;
        }),
      );
    },
    { ...listen, capture: true },
  );

  goToEnd();
  return {
    goToEnd,
    dispose() {
      resized.disconnect();
      stop.abort();
    },
  };
}

/** Something in the list that is scrolled itself takes the wheel as long as it can. */
function scrollsWithin(list: HTMLElement, target: EventTarget | null): boolean {
  for (let element = target as Element | null; element && element !== list; element = element.parentElement) {
    if (element.scrollTop > 0 && getComputedStyle(element).overflowY !== 'visible') return true;
  }
  return false;
}

const isTypedIn = (target: EventTarget | null) =>
  target instanceof HTMLElement && (target.matches('textarea, input') || target.isContentEditable);
