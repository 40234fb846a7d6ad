/*
 * Waits in the page for something to happen and turns the result into one of three answers: a new
 * page with its overview, nothing within the time, or the lines that changed. The wait is raced
 * against navigation, because the page's scripts can't answer once their document is gone. The
 * address is compared as well, so a page that changes its address in place also counts as new.
 */
import type { ArgumentsOf } from '../../../page-scripts/commands/page-commands.ts';
import type { WatchKind } from '../../../page-scripts/commands/reading-commands.ts';
import { withoutFragment } from '../../../shared/web-address.ts';
import type { PageLink } from '../../browser/agent/page-link.ts';
import { throwIfStopped } from '../../browser/agent/stop-errors.ts';
import { done, type Told } from '../tool-run.ts';
import { withFields } from './named-changes.ts';
import { newPage, type WatchedPage } from './overview.ts';

/**
 * The answer for a wait without result spells out 8 seconds in its own text, so both must change
 * together.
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
export async function watchPage(page: WatchedPage, until: Until): Promise<Told> {
  const { link, signal, numbersFrom, learned } = page;
  const start = performance.now();
  const before = (await page.place()).address;
  const watch = async () => {
    // The key is taken before the wait begins, so numbers given later are tied to the document
    // that was being watched.
    const { doc } = await link.bridge('docKey', {});
    return { doc, ...(await link.bridge('watch', { cap: WATCH_MS, ...(until !== undefined && { until }) })) };
  };
  const outcome = await unlessLeft(link, watch());
  throwIfStopped(signal);
  const hasLeft = outcome === 'left' || ('page' in outcome && outcome.page);
  if (hasLeft || withoutFragment((await page.place()).address) !== withoutFragment(before)) {
    return done(`watch: новая страница через ${seconds(performance.now() - start)} с\n${await newPage(page)}`);
  }
  if ('timeout' in outcome) {
    const why = until === undefined ? ' — страница не менялась' : '';
    return { outcome: 'nothing-came', output: `∅ за 8 с: ${NAMES[outcome.kind]} не случилось${why}` };
  }
  const { lines } = outcome.page ? outcome : await withFields(link, outcome);
  // They name what has come by number.
  if (numbersFrom === null && lines.length > 0) learned.key = outcome.doc;
  const changes = lines.length > 0 ? lines.join('\n') : '∅ условие выполнено, видимых изменений нет';
  return done(`watch: ${NAMES[outcome.kind]} через ${seconds(outcome.ms)} с\n${changes}`);
}

/** What the page answers, or "left" as soon as the tab goes on to another document: its scripts go with the old one. */
export async function unlessLeft<Answer>(link: PageLink, asked: Promise<Answer>): Promise<Answer | 'left'> {
  // Counted before the race, so that a failed answer can be told apart: with a new navigation it
  // means the page has left, otherwise the error goes on to the caller.
  const { navigations } = link;
  let stopListening = () => {};
  const hasLeft = new Promise<'left'>((resolve) => {
    stopListening = link.listen(({ kind }) => kind === 'navigation' && resolve('left'));
  });
  const answered = asked.catch((error: unknown) => {
    if (link.isLoading || link.navigations !== navigations) return 'left' as const;
    throw error;
  });
  try {
    return await Promise.race([answered, hasLeft]);
  } finally {
    stopListening();
  }
}

export const seconds = (ms: number) => (ms / 1000).toFixed(1).replace('.', ',');
