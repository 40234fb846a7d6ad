import type { CursorStep } from '../../../shared/cursor-step.ts';
import { unlessStopped } from '../../browser/agent/stop-errors.ts';
import { pause } from '../../time/clock.ts';
import type { ActedPage } from './acted-page.ts';

const SILENCE_MS = 20_000;
const STEP_MS = 3000;
const CHARACTER_MS = 100;
/** The page tells of a button that it has handed over; one that can't isn't waited for. */
const HANDOFF_MS = 2500;
const ANSWER_SLACK_MS = 5000;
/** A page that leaves may answer with an error first. */
const LATE_LEAVING_MS = 2000;

/** "left": the tab goes to another document. "missed": the last target had gone. "scrolled": it wasn't in view. */
export type Performance = 'done' | 'scrolled' | 'left' | 'handed-over' | 'missed';

/** Nothing comes back from the page. */
export class PageSilent extends Error {
  constructor(ms: number) {
    super(`страница не отвечает ${Math.round(ms / 1000)} с (системное окно или зависание)`);
    this.name = 'PageSilent';
  }
}

/** Has the cursor do what was resolved before, and waits until the page has all of it, or has gone. */
export async function performSteps(
  { link, hands, signal }: ActedPage,
  steps: readonly CursorStep[],
): Promise<Performance> {
  const { navigations } = link;
  const mostMs = longestFor(steps);
  const over = new AbortController();
  let stopListening = () => {};
  const news = new Promise<Performance>((resolve) => {
    stopListening = link.listen((event) => {
      if (event.kind === 'navigation') resolve('left');
      if (event.kind !== 'page' || event.message.kind !== 'handoff') return;
      if (event.message.state === 'open') resolve('handed-over');
    });
  });
  const run = async (): Promise<Performance> => {
    try {
      const results = await link.bridge('run', { steps, stop: false }, mostMs + ANSWER_SLACK_MS);
      await hands.idle();
      return results.includes('missed') ? 'missed' : results.includes('scrolled') ? 'scrolled' : 'done';
    } catch (error) {
      await Promise.race([news, pause(LATE_LEAVING_MS, over.signal)]);
      if (link.navigations !== navigations) return 'left';
      throw error;
    }
  };
  const silence = async (): Promise<Performance> => {
    await pause(mostMs, over.signal);
    if (over.signal.aborted || steps.at(-1)?.primitive === 'handoff') return 'handed-over';
    throw new PageSilent(mostMs);
  };
  try {
    const performance = await unlessStopped(Promise.race([run(), news, silence()]), signal);
    return link.navigations === navigations ? performance : 'left';
  } finally {
    over.abort();
    stopListening();
  }
}

function longestFor(steps: readonly CursorStep[]): number {
  const typing = steps.reduce((sum, { params }) => sum + (params?.text?.length ?? 0) * CHARACTER_MS, 0);
  const moving = steps.length * STEP_MS + typing;
  if (steps.at(-1)?.primitive === 'handoff') return HANDOFF_MS + moving;
  const waiting = steps.reduce((sum, { params }) => {
    const { sec = 0, timeout = 0, dur = 0, ms = 0 } = params ?? {};
    return sum + (sec + timeout + dur) * 1000 + ms;
  }, 0);
  return SILENCE_MS + moving + waiting;
}
