import { useEffect, useState } from 'react';

/** The server isn't asked for each letter of what somebody types. */
export const SEARCH_DELAY_MS = 250;

/** A value as it was when it last stayed the same for so long, and the first one until then. */
export function useDelayed<Value>(value: Value, quietMs: number): Value {
  const [settled, setSettled] = useState(value);
  useEffect(() => {
    const timer = setTimeout(() => setSettled(value), quietMs);
    return () => clearTimeout(timer);
  }, [value, quietMs]);
  return settled;
}
