import { useEffect, useState } from 'react';

/** Stays true for a while after `on` has ended. */
export function useLingering(on: boolean, ms: number): boolean {
  const [lingers, setLingers] = useState(on);
  if (on && !lingers) setLingers(true);
  useEffect(() => {
    if (on || !lingers) return;
    const timer = setTimeout(() => setLingers(false), ms);
    return () => clearTimeout(timer);
  }, [on, lingers, ms]);
  return on || lingers;
}
