/*
 * Lets the page's scripts wait for a change and words the outcome for the model. The wait runs
 * against the tab's navigation events, since the scripts can't answer once their document is gone.
 * A new document or address is told as a new page, a time-out as nothing found, and anything else
 * as the lines that changed.
 */
import { throwIfStopped } from '../../browser/agent/stop-errors.ts';
import type { TabSpirit } from '../../browser/agent/tab-spirit.ts';
import type { ArgumentsOf } from '../../page-commands/page-commands.ts';
import type { WatchKind } from '../../page-commands/reading-commands.ts';
import { newPage, type WatchedPage } from './overview.ts';
import { withFields } from './page-changes.ts';

/**
 * The time-out answer names these 8 seconds as fixed text, so both have to change together.
 */
const WATCH_MS = 8000;
const NAMES: Readonly<Record<WatchKind, string>> = {
  dlg: 'окно',
  url: 'адрес',
  text: 'текст',
  any: 'изменение',
};

type Until = ArgumentsOf<'watch'>['until'];

/** Waits for a window, an address, a text or any change of a page, and tells what has come. */
export async function watchPage(page: WatchedPage, until: Until): Promise<string> {
  const { spirit, signal } = page;
  const start = performance.now();
  const before = (await page.place()).address;
  const watched = spirit.bridge('watch', { cap: WATCH_MS, ...(until !== undefined && { until }) });
  const outcome = await unlessLeft(spirit, watched);
  throwIfStopped(signal);
  const hasLeft = outcome === 'left' || ('page' in outcome && outcome.page);
  // The address is compared as well, because a page can change it without loading a new document.
  // A new fragment alone doesn't count.
  if (hasLeft || withoutFragment((await page.place()).address) !== withoutFragment(before)) {
    return `watch: новая страница через ${seconds(performance.now() - start)} с\n${await newPage(page)}`;
  }
  if ('timeout' in outcome) {
    return `∅ за 8 с: ${NAMES[outcome.kind]} не случилось${until === undefined ? ' — страница не менялась' : ''}`;
  }
  const { lines } = outcome.page ? outcome : await withFields(spirit, outcome);
  const changes = lines.length > 0 ? lines.join('\n') : '∅ условие выполнено, видимых изменений нет';
  return `watch: ${NAMES[outcome.kind]} через ${seconds(outcome.ms)} с\n${changes}`;
}

/** What the page answers, or "left" as soon as the tab goes on to another document: its scripts go with the old one. */
export async function unlessLeft<Answer>(spirit: TabSpirit, asked: Promise<Answer>): Promise<Answer | 'left'> {
  // Taken before the wait, so that a failure can be told apart: if the tab is loading or the count
  // has moved, the call failed because the page went, otherwise the error is thrown on.
  const { navigations } = spirit;
  let stopListening = () => {};
  const hasLeft = new Promise<'left'>((resolve) => {
    stopListening = spirit.listen(({ kind }) => kind === 'navigation' && resolve('left'));
  });
  const answered = asked.catch((error: unknown) => {
    if (spirit.isLoading || spirit.navigations !== navigations) return 'left' as const;
    throw error;
  });
  try {
    return await Promise.race([answered, hasLeft]);
  } finally {
    // Runs after an error, too, so no listener outlives the call.
    stopListening();
  }
}

/**
 * `/order#top` becomes `/order`; the `s` flag lets the match run past line breaks.
 */
export const withoutFragment = (address: string) => address.replace(/#.*/s, '');

/**
 * 1540 ms gives `1,5`, with a decimal comma for the Russian text.
 */
export const seconds = (ms: number) => (ms / 1000).toFixed(1).replace('.', ',');
