import type { Thread } from '../thread-runtime/thread.ts';
import { addressOf } from './picture-source.ts';

/** What the pictures are that one goes through: those of a chat, or those about to be sent. */
const GALLERIES = '[data-feed], [data-composer-chips]';
const VIEWABLE = 'img[data-viewable]';
const UNDRAWN = 'article:empty';
/** Even while the page is never at rest. */
const LONGEST_WAIT_MS = 200;

export interface Picture {
  /** What it is drawn from. */
  readonly source: string;
  /** What it was made of. */
  readonly url: string;
  readonly name: string;
}

interface Gallery {
  readonly pictures: readonly Picture[];
  /** The one that is shown. */
  readonly at: number;
  /** False while there may be others, so that nobody can say how many. */
  readonly whole: boolean;
}

/** The pictures among which an element's own one stands; that one alone while the chat isn't drawn to its beginning. */
export function galleryNow(origin: HTMLElement, thread: Thread): Gallery {
  const feed = feedAround(origin);
  const whole = !feed || (thread.state.missing === null && !feed.querySelector(UNDRAWN));
  return { ...picturesAround(whole ? galleryAround(origin) : origin, origin), whole };
}

/** The same once everything is there, or what there is when the rest can't be read. Null when nobody waits any more. */
export async function wholeGallery(
  origin: HTMLElement,
  thread: Thread,
  isWanted: () => boolean,
): Promise<Gallery | null> {
  const whole = await thread.whole();
  while (isWanted() && feedAround(origin)?.querySelector(UNDRAWN)) {
    await new Promise((resolve) => requestIdleCallback(resolve, { timeout: LONGEST_WAIT_MS }));
  }
  return isWanted() ? { ...picturesAround(galleryAround(origin), origin), whole } : null;
}

const feedAround = (origin: HTMLElement) => origin.closest('[data-feed]');
const galleryAround = (origin: HTMLElement) => origin.closest(GALLERIES) ?? origin;

function picturesAround(gallery: Element, origin: HTMLElement): Pick<Gallery, 'pictures' | 'at'> {
  const images = Array.from(gallery.querySelectorAll<HTMLImageElement>(VIEWABLE));
  return {
    pictures: images.map((image) => {
      const url = addressOf(image);
      return { source: image.src || url, url, name: image.alt };
    }),
    at: Math.max(
      0,
      images.findIndex((image) => origin.contains(image)),
    ),
  };
}
