import { rowOf } from './message-row.tsx';
import { holdPlace } from './reading-place.ts';
import './show-person-message.css';

const FLASH = 'message-flash';
const FLASH_MS = 1600;

/** Of the way that is left, in each frame. */
const PACE = 0.2;

let endFlash = () => {};

/**
 * Brings one of the person's messages into the middle of the view and marks it for a moment; false when it isn't there.
 * The thread must be whole by then.
 */
export function showPersonMessage(id: string, root: ParentNode = document, reduced = false): boolean {
  const row = rowOf(root, id);
  const feed = row?.closest<HTMLElement>('[data-feed]');
  if (!row || !feed) return false;
  // The browser's own way there would miss it: heights change as messages come near the view.
  holdPlace(feed, () => middleOf(row) - middleOf(feed), reduced ? 1 : PACE);
  endFlash();
  // One that is marked already is marked anew.
  void row.offsetWidth;
  row.classList.add(FLASH);
  const timer = setTimeout(() => endFlash(), FLASH_MS);
  endFlash = () => {
    clearTimeout(timer);
    row.classList.remove(FLASH);
  };
  return true;
}

function middleOf(element: Element): number {
  const { top, bottom } = element.getBoundingClientRect();
  return (top + bottom) / 2;
}
