import { BROWSER_TABS } from '../../contract/tool-names.ts';
import { cutText } from '../../shared/cut-text.ts';
import type { TabSummary } from '../browser/agent/agent-tabs.ts';
import { CallStopped, PageDialogOpen, PersonTookOver, TabClosed } from '../browser/agent/stop-errors.ts';
import { BrowserUnavailable } from '../browser/browser-refusals.ts';
import { about, type Told, type ToolAnswer, type ToolRun, timed } from './tool-run.ts';

const MAX_ECHOED_ID = 64;

export const READ_NOT_RECORDED: Told = {
  outcome: 'not-recorded',
  output:
    'The browser cannot be read in this chat right now: Orvanta could not save a record it needs first. Tell the person; it usually means the disk is full.',
};
const NO_TABS: Told = {
  outcome: 'no-page',
  output:
    'No browser tabs are open in this chat. Open the page with navigate, or ask the person to open it in the browser panel.',
};
export const UNAVAILABLE: Told = {
  outcome: 'browser-unavailable',
  output:
    "The browser is unavailable right now (the Orvanta server cannot be reached or the person is signing in again), so this chat's tabs cannot be seen. Tell the person and try again later.",
};
export const TURN_STOPPED: Told = {
  outcome: 'turn-stopped',
  output: '✗ ход остановлен человеком («Стоп») — продолжай только по новой просьбе',
};
export const NO_ANSWER: Told = {
  outcome: 'page-silent',
  output: '✗ страница не ответила: она ещё грузится или в ней ошибка — look',
};
export const DIALOG_WAITS: Told = {
  outcome: 'page-asks',
  output: '⚠ на странице открыто системное окно — ответ за человеком; после ответа — look',
};

export const unknownTab = (id: string): Told => ({
  outcome: 'no-such-tab',
  output: `There is no tab ${cutText(id, MAX_ECHOED_ID)} in this chat. Call ${BROWSER_TABS} to see this chat's tabs.`,
});

/** The tab that a call means, or what is told when there is none. */
export function chosenTab(open: readonly TabSummary[], tabId: unknown): TabSummary | Told {
  if (open.length === 0) return NO_TABS;
  if (typeof tabId === 'string' && tabId !== '') return open.find(({ id }) => id === tabId) ?? unknownTab(tabId);
  return open.find(({ active }) => active) ?? open[0] ?? NO_TABS;
}

/**
 * The same for acts, which change what they meet: without a `tabId` the model means the tab that it was last told of, and
 * the person may look at another one by now.
 */
export function tabToActIn({ args, known }: ToolRun, open: readonly TabSummary[]): TabSummary | Told {
  const tab = chosenTab(open, args.tabId);
  if ('outcome' in tab || tab.id === args.tabId || tab.id === known.active) return tab;
  // There is no other that it could mean.
  if (known.active === null && open.length === 1) return tab;
  const isOpen = open.some(({ id }) => id === known.active);
  const why = known.active === null ? 'вкладка не названа' : `вкладка ${known.active} закрыта`;
  const output = isOpen
    ? `✗ активна уже другая вкладка — ничего не сделано\nТы знаешь ${known.active}, а активна ${tab.id}. Назови нужную в tabId; что в ней, покажет look.`
    : `✗ ${why} — ничего не сделано\nАктивна ${tab.id}: что в ней, покажет look.`;
  return { outcome: 'other-page', output };
}

/** Why nothing can be read there, or null. */
export function unreadable({ id, url, failure, loaded }: TabSummary): Told | null {
  if (url === '') return { outcome: 'no-page', output: `The tab ${id} is empty: no page is open in it yet.` };
  if (failure === 'address-closed') {
    return {
      outcome: 'address-closed',
      output: `The address in ${id} is closed to the browser: it does not open this computer's own services, service addresses of the network or the browser's internal pages. Tell the person; do not look for another way to reach it.`,
    };
  }
  if (failure !== null) {
    return {
      outcome: 'page-not-loaded',
      output: `The page in ${id} did not load (${failure}). Tell the person; they can check the address or reload it in the browser panel.`,
    };
  }
  if (loaded) return null;
  return {
    outcome: 'tab-unloaded',
    output: `The tab ${id} is not loaded right now: only its address is kept (see tabs). Ask the person to switch to it in the browser panel, then try again.`,
  };
}

/** What the model is told when something ended the work in a tab. Rethrows what ends the whole call. */
export function interruption(run: ToolRun, tab: TabSummary, error: unknown, failure?: Told): ToolAnswer {
  const { id } = tab;
  if (error instanceof PersonTookOver) return about(tab, takenOver(id));
  if (error instanceof TabClosed) {
    const output = `✗ вкладка ${id} закрылась во время вызова — ответа нет; вкладки чата — tabs`;
    return timed(run, { outcome: 'tab-closed', output });
  }
  if (error instanceof PageDialogOpen) return about(tab, timed(run, DIALOG_WAITS));
  const endsCall = error instanceof CallStopped || error instanceof BrowserUnavailable;
  if (endsCall || failure === undefined) throw error;
  return about(tab, failure);
}

const takenOver = (id: string): Told => ({
  outcome: 'taken-over',
  output: `The person took over ${id}: they clicked, typed or scrolled in the tab, so this call was stopped and did not finish. The tab is theirs now: do not repeat the call or act in it on your own. Tell the person what you were doing and wait for them to say how to go on; read the page again before doing anything more in it.`,
});
