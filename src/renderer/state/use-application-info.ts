import { useEffect, useState } from 'react';
import type { ApplicationInfo } from '../../shared/application-info.ts';
import { bridge } from '../page-bridge.ts';

const POLL_MS = 60_000;

/** What the program knows of itself and its server, kept fresh; null until it has told. */
export function useApplicationInfo(): ApplicationInfo | null {
  const [info, setInfo] = useState<ApplicationInfo | null>(null);
  useEffect(() => {
    const ask = () => {
      bridge()
        .app.info()
        // What was known holds until it answers again.
        .then(setInfo, () => {});
    };
    ask();
    const timer = setInterval(ask, POLL_MS);
    return () => clearInterval(timer);
  }, []);
  return info;
}
