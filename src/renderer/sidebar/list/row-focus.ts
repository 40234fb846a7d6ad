import { type FocusEvent, type KeyboardEvent, type RefObject, useEffect, useRef, useState } from 'react';
import { focusComposer } from '../../kit/focus-composer.ts';
import { focusTaken } from '../../kit/focus-return.ts';
import { moveActiveIndex } from '../../kit/move-active-index.ts';

const TITLES = '[data-session-id]';
/** A chat that goes from one list to another may be in neither for a moment. */
const ROW_MOVE_SETTLE_MS = 50;

export function titleOf(area: Element | null, id: string): HTMLElement | null {
  return area?.querySelector<HTMLElement>(`[data-session-id="${CSS.escape(id)}"]`) ?? null;
}

/** Goes to the chat's row, or to the next one when that is gone. `ids` are the rows by their former order. */
function focusNearest(area: Element | null, id: string, ids: readonly string[]): void {
  const place = Math.max(ids.indexOf(id), 0);
  const nearby = [id, ...ids.slice(place + 1), ...ids.slice(0, place).reverse()];
  for (const other of nearby) {
    const title = titleOf(area, other);
    if (!title) continue;
    title.focus();
    return;
  }
  focusComposer();
}

/** The keyboard's place in a list of chats. */
export interface RowFocus {
  /** The chat that was reached last, while the focus is in the list. */
  readonly reached: string | null;
  /** For the element around all rows. */
  readonly handlers: {
    onFocus(event: FocusEvent): void;
    onBlur(event: FocusEvent): void;
    onKeyDown(event: KeyboardEvent): void;
  };
  /** A ref for the title of each row. */
  readonly titleDrawn: (title: HTMLElement | null) => void;
  /** Gives a function that brings the focus back to a row, or to the next one if that has gone by then. */
  placeAt(id: string, part?: string): () => void;
  /** Shows where a chat has gone that the person has moved. */
  follow(id: string): void;
}

interface FocusedPart {
  readonly element: Element;
  readonly id: string;
  /** The rows in their order, with this one. */
  readonly ids: readonly string[];
}

export function useRowFocus(area: RefObject<HTMLElement | null>, ids: readonly string[]): RowFocus {
  const [reached, setReached] = useState<string | null>(null);
  const latest = useRef<FocusedPart>(null);
  const order = useRef(ids);

  useEffect(() => {
    order.current = ids;
    const place = latest.current;
    if (place?.element.isConnected) latest.current = { ...place, ids };
    if (place?.element.isConnected !== false) return;
    const timer = setTimeout(() => {
      latest.current = null;
      if (!focusTaken()) focusNearest(area.current, place.id, place.ids);
    }, ROW_MOVE_SETTLE_MS);
    return () => clearTimeout(timer);
  }, [area, ids]);

  const [focus] = useState(
    (): Omit<RowFocus, 'reached'> => ({
      handlers: {
        onFocus({ target }) {
          const id = target.closest('[data-row]')?.getAttribute('data-row') ?? null;
          latest.current = id === null ? null : { element: target, id, ids: order.current };
          if (id !== null) setReached(id);
        },
        onBlur({ currentTarget, relatedTarget }) {
          // An element that is removed doesn't tell.
          latest.current = null;
          if (!currentTarget.contains(relatedTarget)) setReached(null);
        },
        onKeyDown(event) {
          if (!(event.target instanceof Element && event.target.matches(TITLES))) return;
          const titles = [...event.currentTarget.querySelectorAll<HTMLElement>(TITLES)];
          const wanted = moveActiveIndex(titles.indexOf(event.target as HTMLElement), event.key, titles.length);
          if (wanted === null) return;
          event.preventDefault();
          titles[wanted]?.focus();
        },
      },
      // A row that moves to another list is drawn anew there.
      titleDrawn(title) {
        const before = latest.current;
        if (!title || before?.element.isConnected !== false || before.id !== title.dataset.sessionId) return;
        if (!focusTaken()) title.focus({ preventScroll: true });
      },
      placeAt(id, part) {
        const before = order.current;
        return () => {
          const element = part && titleOf(area.current, id)?.closest('[data-row]')?.querySelector<HTMLElement>(part);
          if (element) element.focus();
          else focusNearest(area.current, id, before);
        };
      },
      follow(id) {
        const before = order.current;
        setTimeout(() => {
          if (!focusTaken()) focusNearest(area.current, id, before);
          const title = titleOf(area.current, id);
          if (title === document.activeElement) title?.scrollIntoView({ block: 'nearest' });
        }, ROW_MOVE_SETTLE_MS);
      },
    }),
  );
  return { ...focus, reached };
}
