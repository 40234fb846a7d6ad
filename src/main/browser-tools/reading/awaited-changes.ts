import type { PageLink } from '../../browser/agent/page-link.ts';
import { unlessStopped } from '../../browser/agent/stop-errors.ts';
import { pause } from '../../time/clock.ts';
import { pageChanges, withFields } from './named-changes.ts';
import { unlessUnanswered } from './page-silence.ts';

/** A server may take so long. */
const MOST_MS = 8000;
/** What has shown something already is waited for no longer, whatever else is on its way. */
const MORE_MS = 2000;
/** A page that has asked for nothing by then does nothing, unless by a timer of its own. */
const BEGIN_MS = 2000;
/** From an answer to what the page makes of it, be it the next question. */
const DRAW_MS = 300;
const POLL_MS = 150;
const LOADING = /грузит|загруз|loading|подожд|please wait|сохраня[юе]|отправля[юе]/i;

export interface Changes {
  readonly lines: readonly string[];
  readonly why: string;
}

/** Tells whether a page still waits for an answer to something that it has asked for since now. */
export type AwaitsAnswer = () => boolean;

export async function noteRequests(link: PageLink): Promise<AwaitsAnswer> {
  const open = await unlessUnanswered(link.openRequests(), () => new Set<string>());
  const before = new Set(open);
  return () => Array.from(open).some((id) => !before.has(id));
}

interface Awaited {
  readonly link: PageLink;
  readonly signal: AbortSignal;
  readonly awaitsAnswer: AwaitsAnswer;
  /** What was done is a press, which may begin with something only after a moment. */
  readonly isPress: boolean;
  /** Something else has come of it. */
  isOver?(): Promise<boolean>;
}

/**
 * What has changed since the baseline, once the page has got what it asked for: at first many a site shows nothing, or
 * that it loads. Null for another page.
 */
export async function awaitChanges({ link, signal, awaitsAnswer, isPress, isOver }: Awaited): Promise<Changes | null> {
  const start = performance.now();
  let busyAt = Number.NEGATIVE_INFINITY;
  // In a tab that a new one has covered, waiting for rest takes seconds.
  let changes = await pageChanges(link, { wait: !(await isOver?.()) });
  while (changes) {
    const { lines, loads, isFinal } = changes;
    if (isFinal) break;
    const hasNews = lines.length > 0 && !loads && !LOADING.test(lines.join());
    const isSettled = async () => {
      const now = performance.now();
      if (awaitsAnswer() || (loads && !hasNews)) busyAt = now;
      if (now - start > (hasNews ? MORE_MS : MOST_MS)) return true;
      const hasBegun = hasNews || !isPress || now - start > BEGIN_MS;
      return (hasBegun && now - busyAt > DRAW_MS) || (isOver !== undefined && (await isOver()));
    };
    if (await isSettled()) break;
    const news = await nextNews(link, signal, isSettled);
    if (news === 'none') break;
    if (news === null) return null;
    const kept = lines.filter((line) => !LOADING.test(line));
    changes = { ...news, lines: [...kept, ...news.lines] };
  }
  return changes;
}

/** What changes next in the page, unless it settles before. */
async function nextNews(link: PageLink, signal: AbortSignal, isSettled: () => Promise<boolean>) {
  const over = new AbortController();
  const watched = unlessUnanswered(link.bridge('watch', { cap: MOST_MS }), () => null).finally(() => over.abort());
  const settle = async () => {
    while (!over.signal.aborted && !(await isSettled())) await pause(POLL_MS, over.signal);
    // One that went on would take later changes for its own.
    if (!over.signal.aborted) await unlessUnanswered(link.bridge('endWatch', {}), () => null);
  };
  const [outcome] = await unlessStopped(Promise.all([watched, settle()]), signal);
  if (outcome === null) return null;
  if ('timeout' in outcome) return 'none';
  return outcome.page ? null : withFields(link, outcome);
}
