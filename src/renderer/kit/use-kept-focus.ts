import { useEffect, useLayoutEffect, useRef } from 'react';
import { focusTaken } from './focus-return.ts';

interface FocusPlace {
  readonly element: Element;
  /** Whoever works with the mouse doesn't look where the focus is, and stays where they are. */
  readonly byKeyboard: boolean;
  /** The rows beside its own, the next one first. */
  readonly beside: readonly (Element | null)[];
}

/**
 * Whoever works by keyboard goes on at a place that stays when the row that they have removed takes the focus with it:
 * beside it, where `rows` tells which they are.
 */
export function useKeptFocus(
  area: { readonly current: HTMLElement | null },
  staying: string,
  rows: string | null = null,
): void {
  const latest = useRef<FocusPlace | null>(null);
  useEffect(() => {
    const element = area.current;
    const note = ({ target }: FocusEvent) => {
      if (!(target instanceof Element)) return;
      const row = rows && target.closest(rows);
      latest.current = {
        element: target,
        byKeyboard: target.matches(':focus-visible'),
        beside: row && element?.contains(row) ? [row.nextElementSibling, row.previousElementSibling] : [],
      };
    };
    element?.addEventListener('focusin', note);
    return () => element?.removeEventListener('focusin', note);
  }, [area, rows]);
  useLayoutEffect(() => {
    if (latest.current?.element.isConnected !== false) return;
    const { byKeyboard, beside } = latest.current;
    latest.current = null;
    if (focusTaken()) return;
    const neighbour = beside.find((row) => row?.isConnected)?.querySelector<HTMLElement>('button, select');
    const place = neighbour ?? area.current?.querySelector<HTMLElement>(staying);
    place?.focus({ preventScroll: !byKeyboard });
  });
}
