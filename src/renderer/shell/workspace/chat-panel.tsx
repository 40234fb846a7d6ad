/*
 * Decides what the side panel beside the open chat shows, a dashboard picture or the browser, and
 * when it opens, closes or gives way. A chosen picture goes before the browser, so bringing the
 * browser to the front means leaving the pictures first. `useSidePanelOfChat` joins the panel's
 * state, the pictures and the chat into one value, which the provider hands down to
 * `useChatPanel`. Callbacks that outlive a render reach the current chat and panel through refs or
 * the `open` store.
 */
import {
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { flushSync } from 'react-dom';
import { LIBRARY_QUERY_MAX_LENGTH } from '../../../contract/file-limits.ts';
import { ChatLink, LinkOpenerContext } from '../../answer/drawing/answer-link.tsx';
import { hasBrowserWork } from '../../browser/browser-work.ts';
import { BrowserPanel } from '../../browser/panel/browser-panel.tsx';
import { sendBrowserShortcut } from '../../browser/shortcut-relay.ts';
import { closeCover, openMyFilesAt, useOpenCover } from '../../cover/cover-store.ts';
import { ArtifactPanel } from '../../dashboards/panel/artifact-panel.tsx';
import { useArtifactPanel } from '../../dashboards/panel/use-artifact-panel.ts';
import type { SourceOpeners } from '../../dashboards/view-services.ts';
import { focusComposer } from '../../kit/focus-composer.ts';
import { focusTaken } from '../../kit/focus-return.ts';
import { bridge } from '../../page-bridge.ts';
import { usePendingDecision } from '../../permissions/asked-requests.ts';
import { listedPreset, usePresets } from '../../presets/preset-list.ts';
import { usePresetDraftBrowser } from '../../presets/use-preset-draft-browser.ts';
import { isPresetChat, rememberPresetChat } from '../../sidebar/queries/preset-chats.ts';
import { serverQuery } from '../../sidebar/search/title-search.ts';
import { useSelected } from '../../state/observable.ts';
import type { Attachment } from '../../thread-runtime/attachment.ts';
import { type SidePanel, useSidePanel } from '../layout/use-side-panel.ts';
import { sessionIdOf } from './active-chat.ts';
import { type BrowserExits, createBrowserExits } from './browser-exits.ts';
import { useChatPreset } from './chat-preset.ts';
import { chatAt } from './session/unsent-texts.ts';
import { useWorkspace } from './workspace-services.ts';
import { isReady } from './workspace-start.ts';

/** What stands beside the open chat. */
interface ChatPanel {
  readonly side: SidePanel;
  readonly dashboards: ReturnType<typeof useArtifactPanel>;
  /** Null in a chat that is only read. */
  readonly browser: (PanelPage & BrowserExits) | null;
  readonly dashboard: PanelPage;
}

/** One of the kinds of pages that the side panel can show. */
interface PanelPage {
  /**
   * False for both pages while the panel is closed.
   */
  readonly inFront: boolean;
  /** Closes the panel where it is in front. */
  readonly toggle: () => void;
}

/**
 * Null stands for a missing provider, which `useChatPanel` turns into an error.
 */
const ChatPanelContext = createContext<ChatPanel | null>(null);

export const ChatPanelProvider = ChatPanelContext.Provider;

export function useChatPanel(): ChatPanel {
  const panel = useContext(ChatPanelContext);
  if (panel === null) throw new Error('useChatPanel must be used inside the workspace');
  return panel;
}

/** The side panel's state, and what it shows; null while it is closed. */
export function useSidePanelOfChat(): ChatPanel & { readonly node: ReactNode } {
  const { open, actions, composerSink, messageOpener, threadSource, requests } = useWorkspace();
  const chat = useSelected(open, (state) => state.chat);
  const cover = useOpenCover()?.screen;
  const isDeciding = usePendingDecision(requests.asked, sessionIdOf(chat)) !== null;
  // With `viewKey` "a" and `id` "b" this is "a", so a new id under the same key keeps the browser
  // panel mounted.
  const view = chat && (chat.viewKey ?? chat.id);
  // `side` is declared further down, so this callback may run only after that declaration; a call
  // during `useArtifactPanel` itself would throw.
  const dashboards = useArtifactPanel(view, () => side.show());
  const { picture, pictures } = dashboards;
  const canBrowse = chat !== null && !chat.readOnly;
  /** The panel was opened for the browser, which stays there under any dashboard. */
  const [hasBrowser, setHasBrowser] = useState(false);
  // The caller passes how to open the panel: `side.show`, or `side.showBeside` for a preset's
  // sites. Without leaving the pictures, a chosen one would still cover the browser.
  const showBrowser = (show: () => void) => {
    setHasBrowser(true);
    dashboards.leavePictures();
    show();
  };
  const side = useSidePanel({
    available: chat !== null,
    showable: picture !== null || (canBrowse && hasBrowser),
    besideOnly: isDeciding,
    cover: { on: cover !== undefined, lift: closeCover },
    ...(canBrowse
      ? {
          browserSide: { inFront: () => picture === null, bring: () => showBrowser(side.show) },
          sendBrowserShortcut,
          reopen: () => showBrowser(side.show),
        }
      : { reopen: dashboards.showPictures }),
    // From here on only a picture makes the panel showable, until `showBrowser` sets the flag
    // again.
    onClose: () => setHasBrowser(false),
  });
  // An effect event sees the latest `side.close` without being a dependency, so the effect runs
  // when the cover changes and not when the panel does.
  const closeForChats = useEffectEvent(side.close);
  // Whoever looks for another chat leaves what stands beside this one.
  useEffect(() => {
    if (cover === 'chats') closeForChats();
  }, [cover]);
  // `exits` and the bridge listener are set up once and would keep the first render's functions;
  // through this ref they call the latest.
  const browserShower = useRef(() => {});
  // Has no dependency list on purpose: it runs after every commit, so the ref never holds an
  // outdated `showBrowser` or `side`.
  useLayoutEffect(() => {
    browserShower.current = () => {
      closeCover();
      showBrowser(side.show);
    };
  });
  const [exits] = useState(() => createBrowserExits(open, () => browserShower.current()));
  useEffect(
    () =>
      bridge().browser.onAgentOpened((sessionID) => {
        // The agent may have opened a page in a chat that isn't on screen. The id is read from the
        // store when the event comes, not from the render that subscribed.
        if (sessionID === sessionIdOf(open.state.chat)) browserShower.current();
      }),
    [open],
  );
  const presetSites = usePresetSites(() => showBrowser(side.showBeside));
  useEffect(() => {
    // The cleanup does the work: it runs when an open panel closes or the hook unmounts, and moves
    // the focus to the composer unless something else has taken it.
    if (!side.open) return;
    return () => {
      if (!focusTaken()) focusComposer();
    };
  }, [side.open]);

  // Built once, so the panel gets the same object in each render. `openMessage` reads its ref at
  // the click and does nothing while no opener is set.
  const [openers] = useState<SourceOpeners>(() => ({
    Link: ChatLink,
    openFile: (name) => openMyFilesAt(serverQuery(name, LIBRARY_QUERY_MAX_LENGTH)),
    openMessage: (id) => messageOpener.current?.(id),
  }));
  const toChat = (chip: Attachment) => {
    composerSink.current?.(chip);
    // What was put there is seen, and can be written about at once.
    flushSync(side.uncoverChat);
    // Works only after `flushSync` has applied the uncovering; with an ordinary, later update the
    // composer could still be covered when it gets the focus.
    focusComposer();
  };
  // Gives the browser panel a session to work in, which a draft doesn't have yet. It rejects when
  // no thread source is set; otherwise the site is offered as a name for the chat.
  const ensureSession = async (site: string) => {
    if (!threadSource.current) throw new Error('No chat is open for the browser panel');
    const { sessionID } = await threadSource.current();
    actions.nameUnasked(sessionID, site);
    return sessionID;
  };
  // Where this is false `onToChat` is undefined, so the dashboard panel gets no way to put a chip
  // into the composer.
  const canWrite = chat !== null && !chat.readOnly && !chat.temporary && !chat.unread;

  // This and the next flag are never both true: `picture` alone decides which page an open panel
  // shows.
  const isBrowserInFront = side.open && picture === null;
  const isDashboardInFront = side.open && picture !== null;
  // Links go to the browser only in a chat that can browse and isn't a draft, as `exits.openLink`
  // needs a session id. `BrowserPanel` is keyed by `view`, so another chat's view mounts a fresh
  // one.
  const node = picture ? (
    <LinkOpenerContext value={canBrowse && !chat.draft ? exits.openLink : null}>
      <ArtifactPanel
        pictures={pictures}
        picture={picture}
        maximized={side.maximized}
        openers={openers}
        onSelect={dashboards.open}
        onClose={dashboards.close}
        onToggleMaximized={side.toggleMaximized}
        onClosePanel={side.close}
        onToChat={canWrite ? toChat : undefined}
      />
    </LinkOpenerContext>
  ) : (
    <BrowserPanel
      key={view}
      sessionID={sessionIdOf(chat)}
      ensureSession={ensureSession}
      presetSites={presetSites}
      maximized={side.maximized}
      onToggleMaximized={side.toggleMaximized}
      onClose={side.close}
    />
  );

  // A toggle closes the panel only if its own page is in front. With a dashboard in front, the
  // browser's toggle switches pages and the panel stays open.
  return {
    side,
    dashboards,
    browser: canBrowse
      ? { ...exits, inFront: isBrowserInFront, toggle: isBrowserInFront ? side.close : () => showBrowser(side.show) }
      : null,
    dashboard: {
      inFront: isDashboardInFront,
      toggle: isDashboardInFront ? side.close : () => void dashboards.showPictures(),
    },
    node: side.open && node,
  };
}

/** The sites of the open chat's preset, which open beside a new chat by themselves. */
function usePresetSites(showBrowser: () => void): readonly string[] {
  const { open, actions, start, unsent, dictations, threadSource, refreshSessions } = useWorkspace();
  const presets = usePresets();
  const chat = useSelected(open, (state) => state.chat);
  const { sites } = useChatPreset(chat);
  usePresetDraftBrowser({
    active: chat,
    sites,
    ready: useSelected(start, isReady),
    threadSource,
    // One reason is enough: a remembered preset chat, browser work, unsent text or a dictation.
    holdsWork(sessionID) {
      const left = chatAt(sessionID);
      const works = [isPresetChat(sessionID), hasBrowserWork(sessionID)];
      return works.includes(true) || unsent.holdsWork(left) || dictations.holdsWork(left);
    },
    showBrowser,
    // The chat is remembered even if its preset is no longer listed; it just isn't named then.
    onKept(sessionID, presetId) {
      rememberPresetChat(sessionID, presetId);
      const title = listedPreset(presets, presetId)?.document.title;
      if (title) actions.nameUnasked(sessionID, title);
    },
    onDiscarded: refreshSessions,
  });
  return sites;
}
