import type { FileBrowserWish } from '../../drawing/file-browser.ts';

/** Hands each wish to whoever waits for one; the latest waits itself while nobody does. */
export function createWishes() {
  let take: ((wish: FileBrowserWish) => void) | null = null;
  let kept: FileBrowserWish | null = null;
  return {
    tell(wish: FileBrowserWish) {
      if (take) take(wish);
      else kept = wish;
      take = null;
    },
    next: () =>
      new Promise<FileBrowserWish>((settle) => {
        if (kept) settle(kept);
        else take = settle;
        kept = null;
      }),
  };
}
