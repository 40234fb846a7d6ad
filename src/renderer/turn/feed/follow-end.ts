import { type RefObject, useLayoutEffect, useRef } from 'react';
import { useThread } from '../../thread-runtime/use-thread.ts';

/** Opens a conversation at its end, which is followed from there on, and goes back to it with each new question. */
export function useFollowedEnd(feed: RefObject<HTMLElement | null>): void {
  const end = useRef<FollowedEnd>(null);
  useLayoutEffect(() => {
    if (!feed.current) return;
    const followed = followEnd(feed.current);
    end.current = followed;
    return followed.dispose;
  }, [feed]);

  const running = useThread((state) => state.running);
  const question = useThread(({ messages }) => messages.findLast(({ role }) => role === 'user')?.id);
  const known = useRef(question);
  useLayoutEffect(() => {
    // An answer that only goes on, since the chat was opened in the middle of it, takes nobody away from where they read.
    if (!running || question === known.current) return;
    known.current = question;
    end.current?.goToEnd();
  }, [running, question]);
}

const LEAVE_END = 'leave-end';

/** What is in view now stays there while an answer grows. */
export function leaveEnd(feed: HTMLElement): void {
  feed.dispatchEvent(new Event(LEAVE_END));
}

interface FollowedEnd {
  goToEnd(): void;
  dispose(): void;
}

/**
 * Keeps the end of a growing list in view for as long as the person is there. Anywhere else, the browser itself keeps
 * what they read in its place.
 */
function followEnd(list: HTMLElement): FollowedEnd {
  const stop = new AbortController();
  const { signal } = stop;
  const isOpening = watchOpening(list, signal);
  let following = true;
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
    if (isOpening() && grown > 0) following = false;
    if (following || (grown < 0 && isAtEnd(list))) goToEnd();
  });
  const onScroll = () => {
    const { scrollTop } = list;
    if (scrollTop > lastTop) following ||= isAtEnd(list);
    else if (scrollTop < lastTop) following &&= isAtEnd(list);
    lastTop = scrollTop;
  };
  const onWheel = ({ deltaY, ctrlKey, target }: WheelEvent) => {
    if (deltaY < 0 && !ctrlKey && list.scrollTop > 0 && !scrollsWithin(list, target, hasRoomAbove)) following = false;
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'End' || event.shiftKey || event.defaultPrevented || isTypedIn(event.target)) return;
    if (scrollsWithin(list, event.target, hasRoomBelow)) return;
    event.preventDefault();
    goToEnd();
  };

  for (const element of [list, ...list.children]) resized.observe(element);
  list.addEventListener('scroll', onScroll, { signal, passive: true });
  list.addEventListener('wheel', onWheel, { signal, passive: true });
  list.addEventListener('keydown', onKeyDown, { signal });
  list.addEventListener(LEAVE_END, () => (following = false), { signal });
  goToEnd();
  return {
    goToEnd,
    dispose() {
      resized.disconnect();
      stop.abort();
    },
  };
}

/** Tells whether the list may change right now because the person has opened something in it. */
function watchOpening(list: HTMLElement, signal: AbortSignal): () => boolean {
  let opening = false;
  const end = () => {
    opening = false;
  };
  const onClick = ({ target }: MouseEvent) => {
    if (!(target instanceof Element) || !target.closest('[aria-expanded], [aria-pressed], [data-variants]')) return;
    opening = true;
    // The frame that shows it, and what it changes in turn.
    requestAnimationFrame(() => requestAnimationFrame(end));
  };
  list.addEventListener('click', onClick, { signal, capture: true });
  return () => opening;
}

const hasRoomAbove = ({ scrollTop }: Element) => scrollTop > 0;
const hasRoomBelow = ({ scrollTop, clientHeight, scrollHeight }: Element) =>
  scrollTop + clientHeight < scrollHeight - 1;

/** Something in the list that is scrolled itself takes wheel and keys as long as it can. */
function scrollsWithin(list: HTMLElement, target: EventTarget | null, hasRoom: (element: Element) => boolean): boolean {
  for (let element = target as Element | null; element && element !== list; element = element.parentElement) {
    if (hasRoom(element) && /auto|scroll/.test(getComputedStyle(element).overflowY)) return true;
  }
  return false;
}

const isTypedIn = (target: EventTarget | null) =>
  target instanceof HTMLElement && (target.matches('textarea, input') || target.isContentEditable);

/** As near as this counts as the end: zoomed pages scroll by fractions. */
const END_TOLERANCE_PX = 2;

export const isAtEnd = ({ scrollHeight, scrollTop, clientHeight }: HTMLElement) =>
  scrollHeight - scrollTop - clientHeight < END_TOLERANCE_PX;
