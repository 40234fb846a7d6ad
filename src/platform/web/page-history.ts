import type { PageTarget } from '../chromium/frame-processes.ts';
import { betweenDocuments, isEmptyStart } from './follow-navigation.ts';
import type { WebPageState } from './web-pages.ts';

interface PageHistoryNeeds {
  readonly target: PageTarget;
  readonly change: (part: Pick<WebPageState, 'canGoBack' | 'canGoForward'>) => void;
}

/**
 * The way back and forth in a page. It leads past the entries from which the page went on by itself: it would do so again,
 * and nobody would ever get out.
 */
export interface PageHistory {
  /** Somebody does something in the present entry, or is about to leave it. */
  stay(): void;
  /** A frame of the page has another document, or another place in it. */
  moved(): void;
  /** Tells anew where the way leads. */
  read(): void;
  /** Where the way leads, if it leads anywhere. */
  find(way: 'back' | 'forward'): Promise<{ readonly address: string; enter(): Promise<unknown> } | null>;
}

export function createPageHistory({ target: { session }, change }: PageHistoryNeeds): PageHistory {
  /** The ids of the entries in which somebody stayed. */
  const stays = new Set<number>();
  /** Whether the present one is known to be among them. */
  let isStay = false;

  const look = async () => {
    const { currentIndex, entries } = await betweenDocuments(() => session.send('Page.getNavigationHistory'));
    const isPlace = ({ id, url }: (typeof entries)[number]) => stays.has(id) && !isEmptyStart(url);
    const ahead = entries.slice(currentIndex + 1);
    return {
      present: entries[currentIndex],
      back: entries.slice(0, currentIndex).findLast(isPlace),
      // Nothing has left the last one yet but the way back.
      forward: ahead.find(isPlace) ?? ahead.at(-1),
    };
  };

  return {
    stay() {
      if (isStay) return;
      isStay = true;
      look().then(
        ({ present }) => present && stays.add(present.id),
        () => {}, // The page has gone.
      );
    },
    moved() {
      isStay = false;
    },
    read() {
      look().then(
        ({ back, forward }) => change({ canGoBack: back !== undefined, canGoForward: forward !== undefined }),
        () => {}, // The page has just gone.
      );
    },
    async find(way) {
      const { present, [way]: entry } = await look();
      if (!entry) return null;
      return {
        address: entry.url,
        enter() {
          if (present) stays.add(present.id);
          // Whether somebody stays there has to show once more.
          stays.delete(entry.id);
          return session.send('Page.navigateToHistoryEntry', { entryId: entry.id });
        },
      };
    },
  };
}
