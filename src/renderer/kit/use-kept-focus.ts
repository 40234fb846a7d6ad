import { useEffect, useLayoutEffect, useRef } from 'react';
import { focusTaken } from './focus-return.ts';

/** Whoever works by keyboard goes on at a place that stays when the row that they have removed takes the focus with it. */
export function useKeptFocus(area: { readonly current: HTMLElement | null }, staying: string): void {
  const latest = useRef<Element | null>(null);
  useEffect(() => {
    const note = ({ target }: FocusEvent) => {
      if (target instanceof Element) latest.current = target;
    };
    const element = area.current;
    element?.addEventListener('focusin', note);
    return () => element?.removeEventListener('focusin', note);
  }, [area]);
  useLayoutEffect(() => {
    if (latest.current?.isConnected !== false) return;
    latest.current = null;
    if (!focusTaken()) area.current?.querySelector<HTMLElement>(staying)?.focus();
  });
}
