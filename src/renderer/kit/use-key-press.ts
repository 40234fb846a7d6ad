import { useEffect, useEffectEvent } from 'react';

/** Hears each key that is pressed in the window, and that nothing on its way has kept to itself. */
export function useKeyPress(press: (event: KeyboardEvent) => void, enabled = true): void {
  const pressLatest = useEffectEvent(press);
  useEffect(() => {
    if (!enabled) return;
    const listener = (event: KeyboardEvent) => pressLatest(event);
    addEventListener('keydown', listener);
    return () => removeEventListener('keydown', listener);
  }, [enabled]);
}
