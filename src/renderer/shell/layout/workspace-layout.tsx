/*
 * Lays out the window as a sidebar, its drag handle and a work area, and decides when the sidebar
 * shows. Three things settle that: the stored preference, the window's width and whether a side
 * panel is open; only a toggle in a window with room for both changes the preference. The
 * resulting width goes down to the work area, as 0 while the sidebar is hidden, and CSS variables
 * tell headers which corners are occupied. The sidebar's content stays mounted while hidden, so it
 * keeps its state.
 */
import { type CSSProperties, type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { focusComposer } from '../../kit/focus-composer.ts';
import { focusTaken } from '../../kit/focus-return.ts';
import { useMediaQuery } from '../../kit/use-media-query.ts';
import { SETTINGS_DIALOG_MARK } from '../../settings/settings-opening.ts';
import { CHORDS } from '../../shortcuts/chords.ts';
import { closeShortcutsDialog, SHORTCUTS_DIALOG_MARK } from '../../shortcuts/shortcuts-dialog-state.ts';
import { useMenuCommand, useShortcut } from '../../shortcuts/use-shortcut.ts';
import { closeSearchPalette, SEARCH_PALETTE_MARK } from '../../sidebar/search/search-palette.tsx';
import { sidebarView, useSidebarView } from '../../sidebar/view/sidebar-view-store.ts';
import { createObservable, useSelected } from '../../state/observable.ts';
import { AppMenuButton, SidebarToggle } from '../corner-buttons.tsx';
import { SIDEBAR_WIDTH, sidebarWidth } from './panel-widths.ts';
import { ResizableHandle } from './resizable-handle.tsx';
import { WorkArea, type WorkAreaSlots } from './work-area.tsx';

interface WorkspaceLayoutProps extends WorkspaceActions, WorkAreaSlots {
  readonly sidebar: ReactNode;
}

/** What the keys and the application menu do wherever one is; what isn't given leaves its keys alone. */
interface WorkspaceActions {
  readonly onOpenSettings?: () => void;
  readonly onNewChat?: () => void;
  readonly onNewTemporaryChat?: () => void;
}

/** The frame of a signed-in window. What its slots hold stays as it is while panels open, close and move. */
export function WorkspaceLayout({
  sidebar,
  children,
  aside,
  asideMaximized = false,
  cover,
  ...actions
}: WorkspaceLayoutProps) {
  useWorkspaceKeys(actions);
  // A maximized or covered side panel counts as open here too, so maximizing it doesn't bring the
  // sidebar back.
  const { open, toggle } = useSidebarOpen(Boolean(aside));
  // Read from the stored view once, on mount. Dragging changes only this state; the store gets the
  // width through `onResized`.
  const [width, setWidth] = useState(() => sidebarWidth(sidebarView().state.panel.width));
  const bar = useRef<HTMLDivElement>(null);
  // Whoever was in the sidebar when it went goes on in the chat.
  useLayoutEffect(() => {
    // Runs on mount too, if the sidebar starts hidden. It has to be a layout effect: the bar is
    // hidden rather than removed, and the browser has not yet taken focus out of it, so `contains`
    // can still find the focused element there.
    if (!open && (!focusTaken() || bar.current?.contains(document.activeElement))) focusComposer();
  }, [open]);
  // Only a panel that stands beside the chat reaches the top right corner; when maximized or
  // covered it leaves that corner to the header.
  const asideAtRight = Boolean(aside) && !asideMaximized && !cover;

  return (
    <div style={insets(open, asideAtRight)} className="relative flex h-full overflow-clip">
      <div className="absolute top-0 left-(--sidebar-toggle-left) z-30 flex h-12 items-center">
        <AppMenuButton />
        <SidebarToggle open={open} onToggle={toggle} />
      </div>
      <section aria-label="Боковая панель" className={open ? 'flex shrink-0' : 'hidden'}>
        <div
          ref={bar}
          id="sidebar"
          hidden={!open}
          data-sidebar-hidden={open ? undefined : ''}
          style={{ width }}
          className="shrink-0 overflow-hidden bg-sidebar"
        >
          {sidebar}
        </div>
        {open && (
          <ResizableHandle
            label="Ширина боковой панели"
            panel="left"
            width={width}
            bounds={SIDEBAR_WIDTH}
            onResize={setWidth}
            onResized={sidebarView().setPanelWidth}
          />
        )}
      </section>
      <WorkArea aside={aside} asideMaximized={asideMaximized} cover={cover} sidebarWidth={open ? width : 0}>
        {children}
      </WorkArea>
    </div>
  );
}

/** Headers and banners keep clear of the floating buttons and of the window's own by these. */
function insets(sidebarOpen: boolean, asideAtRight: boolean): CSSProperties & Record<`--${string}`, string> {
  // Exactly one of the two controls insets gets this width, the other is 0px, so the room for the
  // window's buttons is kept once: in the panel if it is at the right, otherwise in the header.
  const windowControls = 'var(--window-controls-inset, 0px)';
  return {
    '--sidebar-toggle-inset': sidebarOpen ? '0px' : 'calc(var(--sidebar-toggle-left) + 4rem)',
    '--header-controls-inset': asideAtRight ? '0px' : windowControls,
    '--panel-controls-inset': asideAtRight ? windowControls : '0px',
    '--panel-strip-bg': 'var(--background)',
  };
}

/**
 * A window of exactly 768 is not narrow; the fraction covers widths between 767 and 768, which
 * zoom can produce.
 */
const NARROW_WINDOW = '(max-width: 767.98px)';
/** In a narrower one the sidebar makes room for the side panel. */
const TIGHT_WINDOW = '(max-width: 1199.98px)';

/**
 * A counter rather than a flag, so that each call is a change the hook can notice, even when
 * several come in a row. It lives outside React, so that code anywhere can report a visit.
 */
const visits = createObservable({ count: 0 });

/** The person goes on to a chat: the sidebar of a narrow window makes room for it. */
export const leaveNarrowSidebar = () => visits.set({ count: visits.state.count + 1 });

/** Whether the sidebar is shown. What a small window forces on it is not remembered. */
function useSidebarOpen(asideOpen: boolean): { open: boolean; toggle: () => void } {
  const preferred = useSidebarView(({ panel }) => panel.open);
  const narrow = useMediaQuery(NARROW_WINDOW);
  const tight = useMediaQuery(TIGHT_WINDOW);
  // Used only in a narrow window, where the sidebar starts closed whatever the preference says.
  const [openInNarrow, setOpenInNarrow] = useState(false);
  // True while the sidebar has given way to the side panel; the preference stays untouched, so
  // closing the panel brings the sidebar back.
  const [yielded, setYielded] = useState(false);

  const visit = useSelected(visits, ({ count }) => count);
  // `asideOpen` starts as false rather than as the current value, so a panel already open on mount
  // counts as just opened and the sidebar can yield to it in the first render.
  const [before, setBefore] = useState({ narrow, tight, visit, asideOpen: false });
  const isMoved = before.tight !== tight || before.asideOpen !== asideOpen;
  // State is adjusted during rendering, so React starts over before anything with the old values
  // is painted. `setBefore` must run in this branch, or the condition would hold again and the
  // rendering would loop.
  if (before.narrow !== narrow || before.visit !== visit || isMoved) {
    setBefore({ narrow, tight, visit, asideOpen });
    if (before.narrow !== narrow || before.visit !== visit || (isMoved && asideOpen)) setOpenInNarrow(false);
    // In a window of 1100 with the sidebar preferred, opening the panel makes this true and
    // closing it makes it false. At 1300 nothing yields, until the window shrinks below 1200 with
    // the panel open.
    if (isMoved) setYielded(asideOpen && !narrow && preferred && tight);
  }

  // Undoes whatever hides the sidebar at the moment. After it has yielded, the first toggle only
  // brings it back beside the panel; a second one turns the preference off.
  const toggle = () => {
    if (narrow) setOpenInNarrow(!openInNarrow);
    else if (yielded) setYielded(false);
    else sidebarView().setPanelOpen(!preferred);
  };
  useShortcut([CHORDS.sidebar], toggle);
  useMenuCommand('toggle-sidebar', toggle);

  return { open: narrow ? openInNarrow : preferred && !yielded, toggle };
}

const SETTINGS_OPEN_OVER = [SEARCH_PALETTE_MARK, SHORTCUTS_DIALOG_MARK, SETTINGS_DIALOG_MARK];

function useWorkspaceKeys({ onOpenSettings, onNewChat, onNewTemporaryChat }: WorkspaceActions): void {
  const openSettings = () => {
    // Both are closed before the settings open, since the chord is let through over them.
    closeShortcutsDialog();
    closeSearchPalette();
    onOpenSettings?.();
  };
  const settings = { enabled: onOpenSettings !== undefined, over: SETTINGS_OPEN_OVER };
  useShortcut([CHORDS.settings], openSettings, settings);
  useMenuCommand('settings', openSettings, settings);

  const newChat = () => onNewChat?.();
  useShortcut([CHORDS.newChat], newChat, { enabled: onNewChat !== undefined });
  useMenuCommand('new-chat', newChat, { enabled: onNewChat !== undefined });

  useShortcut([CHORDS.newTemporaryChat], () => onNewTemporaryChat?.(), { enabled: onNewTemporaryChat !== undefined });
}
