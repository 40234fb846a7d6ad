import { createContext, type RefObject, useEffect, useState } from 'react';

/**
 * How much there is of a stretch of the conversation: only the places of its messages, their contents, and once it has
 * come near the view also what one does with them.
 */
export type StretchStage = 'places' | 'contents' | 'whole';

export const StretchStageContext = createContext<StretchStage>('whole');

/** Even while the window is hidden or never at rest. */
const LONGEST_WAIT_MS = 200;

const waiting: (() => void)[] = [];

/** The last one goes first: people come to a chat's end. */
function drawNext(): void {
  waiting.pop()?.();
  if (waiting.length > 0) requestIdleCallback(drawNext, { timeout: LONGEST_WAIT_MS });
}

function drawInTurn(draw: () => void): () => void {
  if (waiting.push(draw) === 1) requestIdleCallback(drawNext, { timeout: LONGEST_WAIT_MS });
  return () => {
    const place = waiting.indexOf(draw);
    if (place !== -1) waiting.splice(place, 1);
  };
}

/** A long chat takes typing at once: what is far from the view is drawn bit by bit, whenever the page has nothing to do. */
export function useStretchStage(stretch: RefObject<HTMLElement | null>, atOnce: boolean): StretchStage {
  const [stage, setStage] = useState<StretchStage>(atOnce ? 'whole' : 'places');
  useEffect(() => {
    const element = stretch.current;
    if (stage === 'whole' || !element) return;
    const leave = stage === 'places' ? drawInTurn(() => setStage('contents')) : null;
    const onChange = (event: Event) => {
      if (!(event as ContentVisibilityAutoStateChangeEvent).skipped) setStage('whole');
    };
    element.addEventListener('contentvisibilityautostatechange', onChange);
    return () => {
      leave?.();
      element.removeEventListener('contentvisibilityautostatechange', onChange);
    };
  }, [stretch, stage]);
  return stage;
}
