import { useEffect, useState } from 'react';

const TICK_MS = 1000;

/** The time in milliseconds, told once a second; it stands still while nobody needs it. */
export function useRunningClock(active: boolean): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    if (!active) return;
    const tell = () => setNow(Date.now());
    tell();
    const timer = setInterval(tell, TICK_MS);
    return () => clearInterval(timer);
  }, [active]);
  return now;
}
