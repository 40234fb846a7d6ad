import { textOf } from '../messages/engine-record.ts';
import { readHistory } from '../messages/session-history.ts';
import { holdPlace } from './reading-place.ts';
import './show-person-message.css';

/** Which of the person's own messages has this id, by the chat's history; null when none has. */
export function personMessagePosition(order: readonly unknown[], id: string): number | null {
  const questions = readHistory(order).filter(({ kind }) => kind === 'question');
  const position = questions.findIndex(({ info }) => textOf(info.id) === id);
  return position === -1 ? null : position;
}

const FLASH = 'message-flash';
const FLASH_MS = 1600;

/** Of the way that is left, in each frame. */
const PACE = 0.2;

let endFlash = () => {};

/**
 * Brings one of the person's messages into the middle of the view and marks it for a moment; false when it isn't there.
 * The thread must be whole by then.
 */
export function showPersonMessage(position: number, root: ParentNode = document, reduced = false): boolean {
  const row = root.querySelectorAll<HTMLElement>('[data-feed] [data-user-message=""]')[position];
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
