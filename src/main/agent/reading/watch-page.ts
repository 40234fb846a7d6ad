import { comesToRest } from '../../browser/agent/come-to-rest.ts';
import { throwIfStopped } from '../../browser/agent/stop-errors.ts';
import type { TabSpirit } from '../../browser/agent/tab-spirit.ts';
import type { ArgumentsOf } from '../../page-commands/page-commands.ts';
import type { WatchKind, WatchOutcome } from '../../page-commands/reading-commands.ts';
import { overview } from './overview.ts';
import { readFields, specsOf } from './page-fields.ts';
import { unlessUnanswered } from './page-silence.ts';

const WATCH_MS = 8000;
const SETTLE_AT_MOST_MS = 8000;

const WHEN_PERSON_DECIDES = 'человек';
const NAMES: Readonly<Record<WatchKind, string>> = {
  dlg: 'окно',
  url: 'адрес',
  text: 'текст',
  any: 'изменение',
};

export interface WatchedPage {
  readonly spirit: TabSpirit;
  /** Where the tab is now, as the model reads it. */
  place(): Promise<{ readonly title: string; readonly address: string }>;
  readonly signal: AbortSignal;
}

type Until = ArgumentsOf<'watch'>['until'];

/** Waits for a window, an address, a text or any change of a page, and tells what has come. */
export async function watchPage(page: WatchedPage, until: Until): Promise<string> {
  if (until === WHEN_PERSON_DECIDES) return '∅ передачи человеку нет — ждать нечего';
  const { spirit, signal } = page;
  const start = performance.now();
  const before = (await page.place()).address;
  const outcome = await firstNews(spirit, until);
  throwIfStopped(signal);
  const hasLeft = outcome === 'left' || ('page' in outcome && outcome.page);
  const { title, address } = await page.place();
  if (hasLeft || withoutFragment(address) !== withoutFragment(before)) {
    // One that goes on loading is read as far as it has come.
    await comesToRest(() => spirit.isLoading, SETTLE_AT_MOST_MS, signal);
    const now = await page.place();
    const head = `watch: новая страница через ${seconds(performance.now() - start)} с`;
    return `${head}\n→ ${now.title || title} · ${now.address}\n${await overview(spirit, signal)}`;
  }
  if ('timeout' in outcome) {
    return `∅ за 8 с: ${NAMES[outcome.kind]} не случилось${until === undefined ? ' — страница не менялась' : ''}`;
  }
  const lines = await withFields(spirit, outcome);
  const changes = lines.length > 0 ? lines.join('\n') : '∅ условие выполнено, видимых изменений нет';
  return `watch: ${NAMES[outcome.kind]} через ${seconds(outcome.ms)} с\n${changes}`;
}

/** "left": the tab has gone on to another document. */
async function firstNews(spirit: TabSpirit, until: Until): Promise<WatchOutcome | 'left'> {
  const { navigations } = spirit;
  let stopListening = () => {};
  const hasLeft = new Promise<'left'>((resolve) => {
    stopListening = spirit.listen(({ kind }) => kind === 'navigation' && resolve('left'));
  });
  const watched = spirit.bridge('watch', { cap: WATCH_MS, ...(until !== undefined && { until }) }).catch((error) => {
    // Its scripts go with the document.
    if (spirit.navigations !== navigations) return 'left' as const;
    throw error;
  });
  try {
    return await Promise.race([watched, hasLeft]);
  } finally {
    stopListening();
  }
}

/** New fields are named as `look` does. */
async function withFields(spirit: TabSpirit, outcome: Exclude<WatchOutcome, { timeout: true }>) {
  if (outcome.page || !outcome.needFields) return outcome.lines;
  const again = async () => spirit.bridge('changes', { wait: false, fields: specsOf(await readFields(spirit)) });
  const named = await unlessUnanswered(again(), () => null);
  return named && !named.page ? named.lines : outcome.lines;
}

const withoutFragment = (address: string) => address.replace(/#.*/s, '');

const seconds = (ms: number) => (ms / 1000).toFixed(1).replace('.', ',');
