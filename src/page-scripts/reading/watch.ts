/*
 * Waits until a condition on the page is met, then lists what changed. `watchPage` first checks
 * whether it is met already, and only otherwise leaves it to `whenMet`, which checks again when
 * the page stirs, and by the clock for addresses and dialogs. `endWatch` ends the wait early
 * through the shared `giveUp`, with the same outcome as a timeout.
 */
import type { ArgumentsOf } from '../commands/page-commands.ts';
import type { WatchKind, WatchOutcome } from '../commands/reading-commands.ts';
import { normalText } from '../seeing/clean-text.ts';
import { currentBaseline, listChanges, takeBaseline } from './page-changes.ts';
import { scanPage } from './page-scan.ts';
import { type PageState, readState } from './page-state.ts';
import { onPageStir } from './page-stir.ts';

const MOST_MS = 8000;

/** Waits for a dialog, an address, a text or any change, and tells what has become of the page. */
export async function watchPage({ until, cap = 0 }: ArgumentsOf<'watch'>): Promise<WatchOutcome> {
  const start = performance.now();
  const { kind, text } = awaited(until);
  const { href } = location;
  const before = currentBaseline() ?? takeBaseline();
  const met: Record<WatchKind, () => boolean> = {
    // Checked only after a stir, which is itself the change that was awaited.
    any: () => true,
    dlg: () => scanPage().windows.some((dialog) => !before.dialogs.includes(dialog)),
    text: () => normalText(document.body?.textContent).includes(text),
    url: () => location.href !== href,
  };
  // For `any` the state is compared with the baseline, so what changed before the call counts at
  // once.
  const isMet = kind === 'any' ? differs(before, readState()) : met[kind]();
  // A `cap` of 0 means the full 8000 ms, and 20000 is cut down to that as well.
  const isSeen =
    isMet || (await whenMet(met[kind], cap > 0 ? Math.min(cap, MOST_MS) : MOST_MS, /^(?:url|dlg)$/.test(kind)));
  const ms = Math.round(performance.now() - start);
  if (!isSeen) return { lines: [], timeout: true, ms, kind };
  return { ...(await listChanges({ quiet: 80, cap: 300 })), ms, kind };
}

function awaited(until: ArgumentsOf<'watch'>['until']): { kind: WatchKind; text: string } {
  if (typeof until === 'object') return { kind: 'text', text: normalText(until.text) };
  const text = /^(?:текст|text):(.*)$/is.exec(until ?? '')?.[1];
  if (text !== undefined) return { kind: 'text', text: normalText(text) };
  if (/^(?:окно|window|dialog)/i.test(until ?? '')) return { kind: 'dlg', text: '' };
  // No text, or one that fits no known word, waits for any change.
  return { kind: /^(?:адрес|url|address)/i.test(until ?? '') ? 'url' : 'any', text: '' };
}

function differs(before: PageState, now: PageState): boolean {
  return (
    now.shown.size !== before.shown.size ||
    now.dialogs.length !== before.dialogs.length ||
    now.textLength !== before.textLength ||
    now.title !== before.title ||
    now.url !== before.url
  );
}

const CHECK_MS = 30;
/** An address can change, and a window fade in, while the document stays as it is. */
const POLL_MS = 100;

/**
 * Does nothing until a wait begins; each new wait puts its own here.
 */
let giveUp = () => {};

export function endWatch(): null {
  giveUp();
  return null;
}

/** False after `cap` milliseconds. */
function whenMet(isMet: () => boolean, cap: number, polls: boolean): Promise<boolean> {
  return new Promise<boolean>((resolve, reject) => {
    let pending: number | undefined;
    let polling: number | undefined;
    // Makes the delay after the first stir negative, so that check runs without a pause.
    let checked = -Infinity;
    let pause = CHECK_MS;
    const check = () => {
      clearTimeout(pending);
      clearTimeout(polling);
      pending = undefined;
      const start = performance.now();
      try {
        if (isMet()) return end(() => resolve(true));
      } catch (error) {
        return end(() => reject(error));
      }
      checked = performance.now();
      // A large page gets as much time as looking through it takes.
      pause = Math.max(CHECK_MS, checked - start);
      if (polls) polling = window.setTimeout(check, Math.max(POLL_MS, pause));
    };
    const stop = onPageStir(() => {
      // Stirs that come while a check is pending share it. With a pause of 30 ms and the last
      // check 10 ms ago, the next runs in 20 ms.
      pending ??= window.setTimeout(check, pause - (performance.now() - checked));
    });
    if (polls) polling = window.setTimeout(check, POLL_MS);
    giveUp = () => end(() => resolve(false));
    const deadline = window.setTimeout(giveUp, cap);
    // Each way out goes through here, so no timer or listener outlives the wait. A second call
    // changes nothing, as a promise settles once.
    const end = (settle: () => void) => {
      stop();
      clearTimeout(pending);
      clearTimeout(polling);
      clearTimeout(deadline);
      settle();
    };
  });
}
