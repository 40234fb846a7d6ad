import { heldIndex, isPart, liveRange, startingIndex } from './current-match.ts';
import { createChatText, type FindMatch } from './find-matches.ts';
import { clearMatches, paintMatches, revealCurrent, takeRoomBack } from './show-match.ts';

/** While the chat changes, it is searched anew no more often than this. */
const RESCAN_MS = 120;

export interface ChatSearch {
  seek(query: string): void;
  /** Goes on to the next match, or with -1 back to the one before. */
  step(by: 1 | -1): void;
  dispose(): void;
}

/**
 * Finds and marks a text in a feed. Whatever changes there, the current match stays current and the view where it is.
 * `onFound` learns how many matches there are, and the place of the current one among them: -1 without any.
 */
export function createChatSearch(feed: HTMLElement, onFound: (total: number, index: number) => void): ChatSearch {
  const text = createChatText(feed);
  let query = '';
  let matches: readonly FindMatch[] = [];
  let index = -1;
  let current: Range | null = null;
  /** Nothing was found yet, though more of the chat is to come: that counts as if it had been there. */
  let soughtInPart = false;
  let letGo = () => {};
  let frame: number | null = null;
  let timer: ReturnType<typeof setTimeout> | null = null;

  const show = (next: readonly FindMatch[], nextIndex: number) => {
    matches = next;
    index = nextIndex;
    const match = next[index];
    current = match ? liveRange(match.range) : null;
    paintMatches(next, current);
    onFound(next.length, index);
  };
  const find = () => {
    text.forget(watcher.takeRecords());
    return text.findMatches(query);
  };
  const reveal = () => {
    letGo();
    if (current) letGo = revealCurrent(feed, () => current);
  };
  const begin = () => {
    const next = find();
    soughtInPart = next.length === 0 && isPart(feed);
    show(next, startingIndex(next, current, feed));
    reveal();
  };
  const rescan = () => {
    if (soughtInPart) return begin();
    const next = find();
    show(next, heldIndex(next, matches[index], index));
  };

  const watcher = new MutationObserver((records) => {
    text.forget(records);
    if (frame === null && touchesMatch(records, matches)) {
      frame = requestAnimationFrame(() => {
        frame = null;
        rescan();
      });
    }
    timer ??= setTimeout(() => {
      timer = null;
      rescan();
    }, RESCAN_MS);
  });
  watcher.observe(feed, { subtree: true, childList: true, characterData: true });
  show([], -1);

  return {
    seek(wanted) {
      query = wanted;
      begin();
    },
    step(by) {
      rescan();
      const total = matches.length;
      if (total === 0) return;
      show(matches, (index + by + total) % total);
      reveal();
    },
    dispose() {
      letGo();
      watcher.disconnect();
      if (frame !== null) cancelAnimationFrame(frame);
      if (timer !== null) clearTimeout(timer);
      clearMatches();
      takeRoomBack(feed);
    },
  };
}

/** Whether the text of a match has changed, whose mark would be in a wrong place. */
function touchesMatch(records: readonly MutationRecord[], matches: readonly FindMatch[]): boolean {
  const changed = new Set<Node>();
  for (const { type, target } of records) if (type === 'characterData') changed.add(target);
  if (changed.size === 0) return false;
  return matches.some(({ range }) => changed.has(range.startContainer) || changed.has(range.endContainer));
}
