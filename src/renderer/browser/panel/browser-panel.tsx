/*
 * Lays out the browser of one chat: tabs, address bar, messages and the place of the page.
 * `useBrowserPanel` holds the state and the actions, and the parts below only show it and call
 * back. The active tab decides what fills the place: a live page, the error page if it has failed,
 * or, without an address, the empty tab once the tabs are known and a waiting text before that.
 * The element of that place is also handed to `usePlacedPage`, so it stays mounted through all
 * these cases while its content changes.
 */
import { useRef } from 'react';
import { Button } from '../../kit/button.tsx';
import { useKeptFocus } from '../../kit/use-kept-focus.ts';
import { BROWSER_PANEL_MARK } from '../browser-panel-mark.ts';
import { noteBrowserWork } from '../browser-work.ts';
import { PageArea } from '../page-area/page-area.tsx';
import { BrowserBlockedNotice } from './browser-blocked-notice.tsx';
import { BrowserEmptyTab } from './browser-empty-tab.tsx';
import { BrowserErrorPage } from './browser-error-page.tsx';
import { BrowserTabStrip, RESTORE_PRESET_LABEL, tabLabel } from './browser-tab-strip.tsx';
import { BrowserToolbar } from './browser-toolbar.tsx';
import { type BrowserOfChat, useBrowserPanel } from './use-browser-panel.ts';
import { usePlacedPage } from './use-placed-page.ts';

interface BrowserPanelProps extends BrowserOfChat {
  readonly maximized: boolean;
  readonly onToggleMaximized: () => void;
  readonly onClose: () => void;
}

/** Where whoever was in a page that goes is next: in the one that comes in its place, or else where they write its address. */
const PAGE_OR_ADDRESS = '[data-page-keyboard], aside:not(:has([data-page-keyboard])) input';

/** The browser of one chat, beside it. */
export function BrowserPanel({ maximized, onToggleMaximized, onClose, ...chat }: BrowserPanelProps) {
  const { sessionID, presetSites } = chat;
  const panel = useRef<HTMLElement>(null);
  // Shared by the toolbar, which attaches it, and `useBrowserPanel`, which can thus reach the
  // field.
  const address = useRef<HTMLInputElement>(null);
  const area = useRef<HTMLDivElement>(null);
  const browser = useBrowserPanel(chat, { panel, address });
  usePlacedPage(area, sessionID);
  useKeptFocus(panel, PAGE_OR_ADDRESS);

  const { thread, tab } = browser;
  // There is no chat to restore tabs into while `sessionID` is null, and nothing to restore
  // without preset sites.
  const restorable = sessionID !== null && presetSites.length > 0;
  // A press or a key inside the place of the page marks the chat as worked in, which keeps a
  // preset's chat from being deleted when it is left. The handlers listen in the capture phase, so
  // a child that stops the event can't hide it.
  const noteWork = () => sessionID !== null && noteBrowserWork(sessionID);
  return (
    <aside
      ref={panel}
      aria-label="Браузер"
      {...{ [BROWSER_PANEL_MARK]: '' }}
      className="flex min-h-0 flex-1 flex-col bg-background"
    >
      <BrowserTabStrip
        thread={thread}
        onSelect={browser.select}
        onCloseTab={(tabId) => {
          // The strip gives an id while `closeTab` wants the tab itself; an id no longer in the
          // thread does nothing.
          const closed = thread.tabs.find(({ id }) => id === tabId);
          if (closed) void browser.closeTab(closed);
        }}
        onNew={() => void browser.newTab()}
        restorePreset={
          restorable
            ? {
                missing: missingPresetSites(presetSites, thread.tabs).length,
                onRestore: () => void browser.restorePreset(),
              }
            : undefined
        }
        maximized={maximized}
        onToggleMaximized={onToggleMaximized}
        onClosePanel={onClose}
      />
      <BrowserToolbar
        tab={tab}
        input={address}
        value={browser.text}
        onChange={browser.write}
        onSubmit={() => void browser.open(browser.text)}
        onRevert={browser.revert}
        onNavigate={browser.navigate}
        onOpenOutside={browser.openOutside}
        onCopyAddress={() => void browser.copyAddress()}
      />
      {browser.problem !== null && (
        <p role="alert" className="px-4 pb-2 text-small text-attention">
          {browser.problem}
        </p>
      )}
      <BrowserBlockedNotice key={tab?.id} blocked={tab?.blocked ?? null} onOpenOutside={browser.openOutside} />
      <div className="relative mx-2 mb-2 flex min-h-0 flex-1 overflow-hidden rounded-[9px] border border-border">
        {tab?.loading && <LoadingLine key={tab.url} />}
        <div
          ref={area}
          onPointerDownCapture={noteWork}
          onKeyDownCapture={noteWork}
          className="min-w-0 flex-1 overflow-hidden rounded-[8px]"
        >
          {tab?.url ? (
            tab.failure === null ? (
              sessionID !== null && (
                <PageArea
                  key={tab.id}
                  sessionID={sessionID}
                  tabId={tab.id}
                  title={tabLabel(tab)}
                  canGoBack={tab.canGoBack}
                />
              )
            ) : (
              <BrowserErrorPage
                tab={tab}
                failure={tab.failure}
                // The page's own address may have more to it than is shown.
                onRetry={() => browser.navigate('reload')}
                onOpen={(address) => void browser.open(address)}
                onBack={() => browser.navigate('back')}
                onTrust={browser.trust}
              />
            )
          ) : browser.known ? (
            <BrowserEmptyTab
              sessionID={sessionID}
              onOpen={(text) => void browser.open(text)}
              action={
                restorable &&
                thread.tabs.length === 0 && (
                  <Button look="outline" onClick={() => void browser.restorePreset()}>
                    {RESTORE_PRESET_LABEL}
                  </Button>
                )
              }
            />
          ) : (
            <TabsAwaited />
          )}
        </div>
      </div>
    </aside>
  );
}

/** A page that takes longer than a moment. */
function LoadingLine() {
  // The animation starts after a second, so a quick page shows no line. The caller keys it by
  // address, and a new address starts that second again. It lets the pointer through to the page
  // beneath.
  return (
    <div
      role="progressbar"
      aria-label="Загружаю страницу"
      className="pointer-events-none absolute inset-x-0 top-0 z-10 h-0.5 animate-late [animation-delay:1s]"
    >
      <div className="h-full animate-breathe bg-primary" />
    </div>
  );
}

/** While nobody knows which tabs the chat has. */
function TabsAwaited() {
  // Also delayed by a second, so a prompt answer shows no flash of text.
  return (
    <div role="status" className="flex h-full items-center justify-center px-6 text-center">
      <p className="animate-late text-balance text-muted-foreground [animation-delay:1s]">
        Вкладки появятся, как только ответит сервер Orvanta
      </p>
    </div>
  );
}

/** The sites of a preset that no tab was opened for. */
function missingPresetSites(
  sites: readonly string[],
  tabs: readonly { readonly presetSite?: string }[],
): readonly string[] {
  // Compares the site a tab was opened for, not where it is now, so a tab that has moved on still
  // counts. With wiki and mail in the preset and one tab marked wiki, mail is left and the strip
  // is told 1. The order of the preset is kept.
  return sites.filter((site) => !tabs.some(({ presetSite }) => presetSite === site));
}
