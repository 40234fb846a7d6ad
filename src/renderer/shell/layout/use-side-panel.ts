import { useEffect, useEffectEvent, useState } from 'react';
import { browserShortcutOf } from '../../../shared/browser-shortcuts.ts';
import type { BrowserShortcut } from '../../../shared/browser-thread.ts';
import { useKeyPress } from '../../kit/use-key-press.ts';
import { bridge } from '../../page-bridge.ts';
import { ON_MAC } from '../../shortcuts/chords.ts';
import { modalOpen } from '../../shortcuts/use-shortcut.ts';

const MAXIMIZED_BELOW = 740;

/** The browser is one of the pages that the side panel can show. */
interface BrowserSide {
  inFront(): boolean;
  bring(): void;
}

interface SidePanelInputs {
  /** Its keys act. */
  readonly available: boolean;
  /** It may show at all; unless said otherwise, while its keys act. */
  readonly showable?: boolean;
  /** Something in the chat waits for the person, who couldn't see it under the panel. */
  readonly besideOnly?: boolean;
  /** Without it the browser is always in front. */
  readonly browserSide?: BrowserSide;
  /** The screen over the panel, if there is one. */
  readonly cover?: { readonly on: boolean; readonly lift: () => void };
  /** To the browser, which acts on it as soon as it is there. Without it the panel has no browser. */
  readonly sendBrowserShortcut?: (shortcut: BrowserShortcut) => void;
  /** Shows the panel with what stood in it last, if it would be empty otherwise. */
  readonly reopen?: () => void;
  readonly onClose?: () => void;
}

export interface SidePanel {
  readonly open: boolean;
  readonly maximized: boolean;
  readonly show: () => void;
  /** Unless there is no room for it beside the chat. */
  readonly showBeside: () => void;
  /** Lets the chat be seen, beside the panel or in its place. */
  readonly uncoverChat: () => void;
  readonly close: () => void;
  readonly toggleMaximized: () => void;
}

const CLOSED = { open: false, maximized: false };
const UNCOVERED = { on: false, lift: () => {} };

/** Whether the side panel is open, with the keys that open it and reach the browser in it. */
export function useSidePanel({
  available,
  showable = available,
  besideOnly = false,
  browserSide,
  cover = UNCOVERED,
  sendBrowserShortcut,
  reopen,
  onClose,
}: SidePanelInputs): SidePanel {
  const [wanted, setWanted] = useState(CLOSED);
  const open = wanted.open && showable;
  const maximized = open && wanted.maximized && !besideOnly;

  const show = () => {
    if (!open) setWanted({ open: true, maximized: coversChat() });
  };
  const close = () => {
    setWanted(CLOSED);
    onClose?.();
  };
  const openUp = reopen ?? show;
  const toggle = () => (open ? close() : openUp());
  const toggleMaximized = () => setWanted({ ...wanted, maximized: !wanted.maximized });

  const browserInFront = () => browserSide?.inFront() ?? true;
  const uncover = () => {
    if (cover.on) cover.lift();
  };

  const togglePanel = () => {
    if (cover.on) {
      cover.lift();
      openUp();
    } else if (open && sendBrowserShortcut && !browserInFront()) browserSide?.bring();
    else toggle();
  };
  const reachBrowser = (shortcut: BrowserShortcut) => {
    uncover();
    browserSide?.bring();
    show();
    sendBrowserShortcut?.(shortcut);
  };

  useKeyPress((event) => {
    const take = (act: () => void) => {
      event.preventDefault();
      if (!event.repeat) act();
    };
    const shortcut = shortcutOfEvent(event);
    if (shortcut === 'toggle-panel') take(togglePanel);
    else if (shortcut !== null) {
      if (!sendBrowserShortcut || modalOpen()) return;
      if (shortcut !== 'close-tab') take(() => reachBrowser(shortcut));
      else if (open && !cover.on && browserInFront()) take(() => sendBrowserShortcut(shortcut));
    } else if (event.key === 'Escape' && !event.defaultPrevented && !cover.on && maximized) {
      take(toggleMaximized);
    }
  }, available);
  const pressInPage = useEffectEvent((shortcut: BrowserShortcut) => {
    if (shortcut === 'toggle-panel') togglePanel();
  });

  useEffect(() => {
    if (!available) return;
    return bridge().browser.onShortcut((shortcut) => pressInPage(shortcut));
  }, [available]);

  return {
    ...{ open, maximized, show, close, toggleMaximized },
    showBeside() {
      if (!coversChat()) show();
      // What was shown there last may have gone without the panel being closed.
      else if (!open) close();
    },
    uncoverChat() {
      if (!maximized) return;
      if (coversChat()) close();
      else toggleMaximized();
    },
  };
}

const coversChat = () => innerWidth < MAXIMIZED_BELOW;

/** The key of the built-in browser that was pressed, if it is one. */
function shortcutOfEvent(event: KeyboardEvent): BrowserShortcut | null {
  const { code, ctrlKey, metaKey, shiftKey, altKey } = event;
  return browserShortcutOf({ code, control: ctrlKey, meta: metaKey, shift: shiftKey, alt: altKey }, ON_MAC);
}
