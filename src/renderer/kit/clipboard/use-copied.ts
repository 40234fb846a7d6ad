import { useEffect, useState } from 'react';

const COPIED_MS = 1500;

/** Copies, and says so for a moment where it has worked. */
export function useCopied(copy: () => Promise<boolean>): { copied: boolean; press: () => Promise<void> } {
  const [copied, setCopied] = useState(false);
  useEffect(() => {
    if (!copied) return;
    const timer = setTimeout(() => setCopied(false), COPIED_MS);
    return () => clearTimeout(timer);
  }, [copied]);
  return { copied, press: async () => setCopied(await copy()) };
}
