import { useEffect } from 'react';

const PAUSE_MS = 5000;

/** Reads anew for as long as that fails, a while after each answer: a slow server isn't asked twice at once. */
export function useAskedAgain(isFailing: boolean, reread: () => Promise<void>): void {
  useEffect(() => {
    if (!isFailing) return;
    let isOver = false;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const wait = () => {
      if (!isOver) timer = setTimeout(() => void reread().then(wait), PAUSE_MS);
    };
    wait();
    return () => {
      isOver = true;
      clearTimeout(timer);
    };
  }, [isFailing, reread]);
}
