import type { BrowserShortcut } from '../../shared/browser-thread.ts';

type Listener = (shortcut: BrowserShortcut) => void;

let listener: Listener | null = null;
let waiting: BrowserShortcut | null = null;

/** To the browser panel. One that isn't there yet finds the last one as it opens. */
export function sendBrowserShortcut(shortcut: BrowserShortcut): void {
  if (listener) listener(shortcut);
  else waiting = shortcut;
}

export function listenBrowserShortcuts(listen: Listener): () => void {
  listener = listen;
  const missed = waiting;
  waiting = null;
  if (missed) listen(missed);
  return () => {
    if (listener === listen) listener = null;
  };
}
