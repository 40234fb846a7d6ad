/*
 * Keeps one pair of thumbs for the whole page and lends it to whichever element the person
 * scrolls. A scroll event names a candidate and starts a loop of frames; each frame adopts the
 * candidate, redraws the thumbs and asks for the next, until the element is gone or a second
 * without scrolling hides them. Hovering or dragging a thumb puts the hiding off.
 */
import { useEffect, useRef } from 'react';
import { createPortal } from 'react-dom';
import { drawThumbs, readScroller, type Scroller } from './draw-thumbs.ts';
import { watchScrollIntent } from './scroll-intent.ts';
import { createThumbDrag } from './thumb-drag.ts';

const THUMB =
  'pointer-events-none fixed top-0 left-0 z-2147483647 touch-none rounded-full border-2 border-transparent bg-foreground/34 bg-clip-padding opacity-0 transition-opacity duration-150 ease-out hover:bg-foreground/50 motion-reduce:transition-none data-dragging:bg-foreground/50 data-visible:pointer-events-auto data-visible:opacity-100';

/** The scrollbars of the whole page. */
export function OverlayScrollbar() {
  const vertical = useRef<HTMLDivElement>(null);
  const horizontal = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!vertical.current || !horizontal.current) return;
    return installOverlayScrollbar(vertical.current, horizontal.current);
  }, []);
  return createPortal(
    <>
      <div ref={vertical} data-overlay-thumb="vertical" aria-hidden="true" className={THUMB} />
      <div ref={horizontal} data-overlay-thumb="horizontal" aria-hidden="true" className={THUMB} />
    </>,
    document.body,
  );
}

const HIDE_AFTER_MS = 1000;
const STILL = { thumb: 0, scroll: 0 };

/** Shows the two thumbs over whatever the person scrolls, until that has stood still for a while. */
function installOverlayScrollbar(vertical: HTMLElement, horizontal: HTMLElement): () => void {
  const thumbs = { vertical, horizontal };
  const ending = new AbortController();
  const { signal } = ending;

  let scroller: Scroller | null = null;
  /** Takes the thumbs over with the next frame. */
  let candidate: Element | null = null;
  // Replaced at each drawing, so the drag gets a function that reads it rather than the object.
  let travel = { vertical: STILL, horizontal: STILL };
  let scrolled = false;
  let hovered = false;
  let frame = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const current = () => scroller?.element ?? null;
  const isThumb = (node: Node) => node === vertical || node === horizontal;
  const isPersons = watchScrollIntent({ isThumb, current, signal });

  const hideLater = () => {
    clearTimeout(timer);
    // Asked when the time is up, not when it is set: a thumb may have been hovered or seized
    // since. Leaving it or ending the drag sets a new timer.
    timer = setTimeout(() => !hovered && !drag.running && hide(), HIDE_AFTER_MS);
  };
  const drag = createThumbDrag({ thumbs, current, travel: (axis) => travel[axis], onEnd: hideLater, signal });

  const hide = () => {
    drag.end();
    clearTimeout(timer);
    scroller = null;
    candidate = null;
    hovered = false;
    for (const thumb of [vertical, horizontal]) thumb.removeAttribute('data-visible');
  };

  const flush = () => {
    // Cleared first, so that after a return through `hide` the next scroll can start the loop
    // again. `hide` doesn't cancel a waiting frame; that one finds no element and ends the loop
    // here.
    frame = 0;
    const element = candidate ?? current();
    if (!element?.isConnected) return hide();
    if (!scroller || element !== scroller.element) scroller = readScroller(element);
    candidate = null;
    // Comes before `travel` is replaced, so the drag still reads the values of the last drawing
    // here.
    drag.rebase(element);
    travel = drawThumbs(scroller, thumbs);
    if (scrolled) hideLater();
    scrolled = false;
    // Followed at every frame: content grows and panels move without a scroll.
    frame = requestAnimationFrame(flush);
  };

  const follow = ({ target }: Event) => {
    const element = target === document ? document.scrollingElement : target;
    if (!(element instanceof Element)) return;
    if (drag.running) {
      // A drag keeps its element: other scrolling can't take the thumbs over, and its own only
      // renews the hiding time.
      scrolled ||= element === current();
      return;
    }
    if (!isPersons(element)) return;
    candidate = element;
    scrolled = true;
    // A loop that already runs picks the candidate up; a second one would draw everything twice.
    frame ||= requestAnimationFrame(flush);
  };
  // Scroll events of elements don't bubble, but the capture phase brings them all past the
  // document.
  document.addEventListener('scroll', follow, { capture: true, passive: true, signal });

  for (const thumb of [vertical, horizontal]) {
    thumb.addEventListener('pointerenter', () => (hovered = true), { signal });
    thumb.addEventListener(
      'pointerleave',
      () => {
        hovered = false;
        hideLater();
      },
      { signal },
    );
    // The thumbs are children of the body, so a wheel turned over one wouldn't reach the list
    // beneath by itself.
    thumb.addEventListener('wheel', ({ deltaX, deltaY }) => current()?.scrollBy(deltaX, deltaY), {
      passive: true,
      signal,
    });
  }

  return () => {
    // Removes the listeners bound to the signal; the frame and the timer don't heed it and are
    // cancelled on their own.
    ending.abort();
    cancelAnimationFrame(frame);
    clearTimeout(timer);
  };
}
