import { withoutFragment } from '../../../shared/web-address.ts';
import { throwIfStopped } from '../../browser/agent/stop-errors.ts';
import { pause } from '../../time/clock.ts';
import type { Told } from '../tool-run.ts';
import { awaitChanges, noteRequests } from './awaited-changes.ts';
import { newPage, type WatchedPage } from './overview.ts';
import { seconds } from './watch-page.ts';

export const UNTIL_PERSON = 'человек';
const WAIT_S = 90;
const MAX_WAIT_S = 110;
/** Until the page has begun with what the press sets off. */
const PRESS_SETTLE_MS = 400;

/** Waits for what the person does with a button that was handed over, and tells what has come of it. */
export async function watchPerson(page: WatchedPage, sec: unknown, takeNews: () => string): Promise<Told> {
  const { link, signal } = page;
  const { handoff, navigations } = link;
  const known = takeNews();
  if (known) {
    return { outcome: 'person-decided', output: `${known} (до вызова watch; что сейчас на странице — look)` };
  }
  const { pending } = handoff;
  if (pending === null) {
    return { outcome: 'nothing-handed-over', output: '∅ передачи человеку нет — ждать нечего' };
  }

  const start = performance.now();
  const waitS = typeof sec === 'number' && sec > 0 ? Math.min(sec, MAX_WAIT_S) : WAIT_S;
  const before = (await page.place()).address;
  // Without it the answer names no changes.
  await link.bridge('baseline', {}).catch(() => {});
  const awaitsAnswer = await noteRequests(link);
  const isDecided = await handoff.decided(signal, waitS * 1000);
  throwIfStopped(signal);
  if (!isDecided && handoff.pending !== null) {
    const output = `∅ за ${Math.round(waitS)} с: человек ещё не ответил — плашка у «${pending}» ждёт`;
    return { outcome: 'person-undecided', output };
  }
  const after = `через ${seconds(performance.now() - start)} с`;
  // Right behind the name of the button: what has come of it may end with other names.
  const line = isDecided
    ? takeNews().replace('»', `» ${after}`)
    : `∅ передачи человеку нет: «${pending}» больше не ждёт ${after}`;
  const told = (more: string): Told => ({
    outcome: isDecided ? 'person-decided' : 'handover-gone',
    output: `${line}\n${more}`,
  });
  await pause(PRESS_SETTLE_MS, signal);
  const hasLeft = () => link.isLoading || link.navigations !== navigations;
  if (!hasLeft() && withoutFragment((await page.place()).address) === withoutFragment(before)) {
    const changes = await awaitChanges({ link, signal, awaitsAnswer, isPress: isDecided });
    if (changes) return told(changes.lines.join('\n') || '∅ на странице ничего не изменилось');
  }
  return told(await newPage(page));
}
