import { useEffect, useState } from 'react';

/** The newest value, but no more often than once in so many milliseconds; empty at first. */
export function useThrottled(value: string, intervalMs: number): string {
  const [told, setTold] = useState({ value: '', at: 0 });
  useEffect(() => {
    if (value === told.value) return;
    const tell = () => setTold({ value, at: Date.now() });
    const timer = setTimeout(tell, Math.max(0, told.at + intervalMs - Date.now()));
    return () => clearTimeout(timer);
  }, [value, intervalMs, told]);
  return told.value;
}
