/*
 * Holds the working side of a chat's browser panel: the followed thread, the text of the address
 * bar, the last problem and the calls over the bridge. Operations that answer with a thread hand
 * it to take, which redraws the tabs, while page actions such as navigate drop their answer. A
 * draft has a null sessionID, and only open makes a chat of it; other operations then send
 * nothing. Shortcuts from the relay and from the bridge end in the same handler.
 */
import { type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import type { BrowserShortcut, BrowserTab, BrowserThread, NavigateAction } from '../../../shared/browser-thread.ts';
import { type Result, refusal } from '../../../shared/result.ts';
import { copyToClipboard } from '../../kit/copy-to-clipboard.ts';
import { focusTaken } from '../../kit/focus-return.ts';
import { toast } from '../../kit/toast-store.ts';
import { bridge } from '../../page-bridge.ts';
import { modalOpen } from '../../shortcuts/use-shortcut.ts';
import { halfWrittenAddresses, noteBrowserWork } from '../browser-work.ts';
import { listenBrowserShortcuts } from '../shortcut-relay.ts';
import { BROWSER_OPEN_FAILED, useFollowedBrowser } from '../use-browser-thread.ts';
import { editableAddress, hostOfAddress } from './address-view.ts';

const CLOSED_HINT_MS = 5000;

export interface BrowserOfChat {
  /** Null while the chat is a draft. */
  readonly sessionID: string | null;
  /** Makes a draft a chat, which is called after what is opened there first. */
  readonly ensureSession: (site: string) => Promise<string>;
  readonly presetSites: readonly string[];
}

interface PanelPlaces {
  readonly panel: RefObject<HTMLElement | null>;
  readonly address: RefObject<HTMLInputElement | null>;
}

/** What the panel of a chat's browser shows, and all that the person does with its tabs. */
export function useBrowserPanel({ sessionID, ensureSession, presetSites }: BrowserOfChat, places: PanelPlaces) {
  const { thread, known, take } = useFollowedBrowser(sessionID);
  // Fixed at the first render, so it stays true once the draft has become a chat in the same
  // panel. Without it, known could fall to false until the new chat's thread arrives.
  const [isNew] = useState(sessionID === null);
  const [problem, setProblem] = useState<string | null>(null);
  /** What is being written in the address bar; null while it shows the page's address. */
  const [written, setWritten] = useState(() => halfWrittenAddresses.get(sessionID ?? '') ?? null);
  // The text is kept per chat outside the component, so a panel mounted again starts from it. A
  // draft has no id to keep it under. An empty string is stored too; only null removes the entry.
  useEffect(() => {
    if (sessionID === null) return;
    if (written === null) halfWrittenAddresses.delete(sessionID);
    else halfWrittenAddresses.set(sessionID, written);
  }, [sessionID, written]);
  const closedHint = useRef<() => void>(null);
  /** What is being opened: a second press means the same. */
  const opening = useRef<string>(null);
  const endClosedHint = () => closedHint.current?.();

  const tab = thread.tabs.find(({ id }) => id === thread.activeTabId) ?? null;
  // Only null falls through to the page's address, so a bar the person has cleared stays empty.
  const text = written ?? editableAddress(tab?.asked ?? tab?.url ?? '');

  // A refusal leaves the tabs as they were and shows its reason; a success clears the problem.
  const settle = (chat: string, answer: Result<BrowserThread>): boolean => {
    if (answer.ok) take(chat, answer.value);
    setProblem(answer.ok ? null : answer.reason);
    return answer.ok;
  };
  // A rejected call is turned into a refusal, so settle deals with both kinds of failure.
  const change = async (operation: (chat: string) => Promise<Result<BrowserThread>>): Promise<void> => {
    setProblem(null);
    if (sessionID === null) return;
    settle(sessionID, await operation(sessionID).catch(() => refusal(BROWSER_OPEN_FAILED)));
  };
  /** False when nothing came of it. */
  const changeTab = async (operation: (chat: string) => Promise<BrowserThread>): Promise<boolean> => {
    // Unlike change, a failure here shows no problem: the caller learns of it only by false, which
    // a draft gives too.
    setProblem(null);
    const changed = sessionID === null ? null : await operation(sessionID).catch(() => null);
    if (sessionID !== null && changed) take(sessionID, changed);
    return changed !== null;
  };
  // Nothing is sent without both a chat and an active tab, and a rejection is dropped silently.
  const withPage = (act: (page: { readonly sessionID: string; readonly tabId: string }) => Promise<unknown>) => {
    setProblem(null);
    if (sessionID !== null && tab) act({ sessionID, tabId: tab.id }).catch(() => {});
  };

  const open = async (url: string, tabId = tab?.id): Promise<void> => {
    // The same address is ignored while it is being opened, but a different one goes ahead. That
    // is why the ref is cleared at the end only if it still holds this url: with A and then B
    // under way, the end of A leaves B guarded.
    if (opening.current === url) return;
    opening.current = url;
    // Noted before the first wait, to tell afterwards whether focus has moved meanwhile.
    const origin = document.activeElement;
    try {
      const chat = sessionID ?? (await ensureSession(hostOfAddress(url) ?? url));
      noteBrowserWork(chat);
      const answer = await bridge().browser.open({ sessionID: chat, url, ...(tabId !== undefined && { tabId }) });
      // What was written meanwhile stays, as does what was refused.
      let writesOn = false;
      // flushSync renders before going on, and the lines below need that: writesOn is set inside
      // the state updater, and the element to focus may appear only with the new thread. Text
      // equal to url is cleared; other text stays and keeps focus from moving into the page.
      flushSync(() => {
        if (!settle(chat, answer)) return;
        setWritten((now) => {
          writesOn = now !== null && now !== url;
          return writesOn ? now : null;
        });
      });
      const isWaiting = !writesOn && (document.activeElement === origin || !focusTaken());
      if (answer.ok && isWaiting) places.panel.current?.querySelector<HTMLElement>('[data-page-keyboard]')?.focus();
    } catch {
      setProblem(BROWSER_OPEN_FAILED);
    } finally {
      if (opening.current === url) opening.current = null;
    }
  };

  // The hint goes whether its own button or the shortcut asked, so it can't be pressed again for a
  // tab already being brought back.
  const reopenClosed = () => {
    endClosedHint();
    return change((chat) => bridge().browser.reopenClosed(chat));
  };
  const closeTab = async ({ id, url }: BrowserTab): Promise<void> => {
    const isClosed = await changeTab((chat) => bridge().browser.close({ sessionID: chat, tabId: id }));
    // The person may have gone on to another chat.
    if (!isClosed || url === '' || !places.panel.current) return;
    // The older hint must go before the ref is overwritten, or nothing here could dismiss it any
    // more. Tabs without an address get no hint.
    endClosedHint();
    const action = { label: 'Вернуть', onClick: () => void reopenClosed() };
    closedHint.current = toast({ title: 'Вкладка закрыта', duration: CLOSED_HINT_MS, action }).dismiss;
  };
  // The bar is emptied and focused before the bridge is called, so typing can start without
  // waiting for the answer.
  const newTab = () => {
    setWritten(null);
    places.address.current?.focus();
    return change((chat) => bridge().browser.newTab(chat));
  };
  const restorePreset = () => {
    setWritten(null);
    return change((chat) => bridge().browser.openPresetSites({ sessionID: chat, sites: presetSites }));
  };

  /** The main process passes keys on whatever lies over the page. */
  const isCovered = () =>
    modalOpen() ||
    document.querySelector('[data-slot="popover-content"][data-state="open"]') !== null ||
    Boolean(places.panel.current?.closest('[inert]'));
  // The listeners are set up once, yet useEffectEvent lets them see the current tab and chat; a
  // plain closure would keep those of the first render. Only closing checks isCovered, so a key
  // pressed under a dialog doesn't close the tab behind it.
  const act = useEffectEvent((shortcut: BrowserShortcut) => {
    if (shortcut === 'address') {
      places.address.current?.focus();
      places.address.current?.select();
    } else if (shortcut === 'new-tab') void newTab();
    else if (shortcut === 'reopen-tab') void reopenClosed();
    else if (shortcut === 'close-tab' && tab && !isCovered()) void closeTab(tab);
  });
  // listenBrowserShortcuts may call act at once, with a shortcut sent before the panel was there.
  useEffect(() => {
    const ends = [
      listenBrowserShortcuts((shortcut) => act(shortcut)),
      bridge().browser.onShortcut((shortcut) => act(shortcut)),
    ];
    return () => {
      for (const end of ends) end();
    };
  }, []);
  // The hint leaves with the panel, since its button works through this panel's state.
  useEffect(() => () => closedHint.current?.(), []);

  return {
    thread,
    tab,
    /** One that was just made has no tabs: nobody needs to be asked. */
    known: known || isNew,
    problem,
    text,
    write: setWritten,
    revert: () => setWritten(null),
    open,
    // The written text is dropped at once, even if the selection then fails.
    select(tabId: string) {
      setWritten(null);
      void changeTab((chat) => bridge().browser.select({ sessionID: chat, tabId }));
    },
    closeTab,
    newTab,
    restorePreset,
    navigate: (action: NavigateAction) => withPage((page) => bridge().browser.navigate({ ...page, action })),
    trust: () => withPage((page) => bridge().browser.trustCertificate(page)),
    openOutside: () => withPage((page) => bridge().browser.openOutside(page)),
    async copyAddress() {
      if (tab?.url && (await copyToClipboard(tab.url))) toast({ title: 'Адрес скопирован' });
    },
  };
}
