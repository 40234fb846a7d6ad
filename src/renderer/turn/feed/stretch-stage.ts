import { createContext, type RefObject, useLayoutEffect, useState } from 'react';
import { flushSync } from 'react-dom';

/**
 * How much there is of a stretch of the conversation: only the places of its messages, their contents, and once it has
 * come near the view also what one does with them.
 */
export type StretchStage = 'places' | 'contents' | 'whole';

export const StretchStageContext = createContext<StretchStage>('whole');

/** Even while the window is hidden or never at rest. */
const LONGEST_WAIT_MS = 200;

interface UndrawnStretch {
  readonly element: Element;
  draw(stage: StretchStage): void;
}

const undrawn: UndrawnStretch[] = [];
let scheduled = false;
let hurried = false;

/** A long chat takes typing at once: the rest of it is drawn bit by bit, whenever the page has nothing to do. */
function drawLater(stretch: UndrawnStretch): () => void {
  undrawn.push(stretch);
  scheduleNext();
  addEventListener('scroll', drawWhatIsInView, { capture: true, passive: true });
  return () => {
    const place = undrawn.indexOf(stretch);
    if (place !== -1) undrawn.splice(place, 1);
  };
}

function scheduleNext(): void {
  if (scheduled) return;
  scheduled = true;
  if (hurried) setTimeout(drawNext);
  else requestIdleCallback(drawNext, { timeout: LONGEST_WAIT_MS });
}

function drawNext(): void {
  scheduled = false;
  // The last one goes first: people come to a chat's end.
  undrawn.pop()?.draw('contents');
  if (undrawn.length > 0) scheduleNext();
  else removeEventListener('scroll', drawWhatIsInView, { capture: true });
}

/** For whoever needs the text of the whole chat, until the returned function is called: also while the page is at work. */
export function drawInHurry(): () => void {
  hurried = true;
  return () => {
    hurried = false;
  };
}

/** Wherever one goes, the first frame there shows the messages. */
export function drawWhatIsInView(): void {
  const inView = undrawn.filter(({ element }) => {
    const { top, bottom } = element.getBoundingClientRect();
    return bottom > 0 && top < innerHeight;
  });
  if (inView.length === 0) return;
  flushSync(() => {
    for (const stretch of inView) stretch.draw('whole');
  });
}

export function useStretchStage(place: RefObject<HTMLElement | null>, atOnce: boolean): StretchStage {
  const [stage, setStage] = useState<StretchStage>(atOnce ? 'whole' : 'places');
  useLayoutEffect(() => {
    const element = place.current;
    if (stage !== 'places' || !element) return;
    return drawLater({ element, draw: (next) => setStage((current) => (current === 'whole' ? current : next)) });
  }, [place, stage]);
  useLayoutEffect(() => {
    const element = place.current;
    if (stage === 'whole' || !element) return;
    const onChange = (event: Event) => {
      if (!(event as ContentVisibilityAutoStateChangeEvent).skipped) setStage('whole');
    };
    element.addEventListener('contentvisibilityautostatechange', onChange);
    return () => element.removeEventListener('contentvisibilityautostatechange', onChange);
  }, [place, stage]);
  return stage;
}
