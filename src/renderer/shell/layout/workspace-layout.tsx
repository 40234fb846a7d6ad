import { type CSSProperties, type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { focusComposer } from '../../composer/focus-composer.ts';
import { focusTaken } from '../../kit/focus-return.ts';
import { AppMenuButton } from '../../shortcuts/app-menu-button.tsx';
import { sidebarView } from '../../sidebar/view/sidebar-view-store.ts';
import { SIDEBAR_WIDTH, sidebarWidth } from './panel-widths.ts';
import { ResizableHandle } from './resizable-handle.tsx';
import { SidebarToggle } from './sidebar-toggle.tsx';
import { useSidebarOpen } from './use-sidebar-open.ts';
import { useWorkspaceKeys, type WorkspaceActions } from './use-workspace-keys.ts';
import { WorkArea, type WorkAreaSlots } from './work-area.tsx';

interface WorkspaceLayoutProps extends WorkspaceActions, WorkAreaSlots {
  readonly sidebar: ReactNode;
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
  const { open, toggle } = useSidebarOpen(Boolean(aside));
  const [width, setWidth] = useState(() => sidebarWidth(sidebarView().state.panel.width));
  const bar = useRef<HTMLDivElement>(null);
  // Whoever was in the sidebar when it went goes on in the chat.
  useLayoutEffect(() => {
    if (!open && (!focusTaken() || bar.current?.contains(document.activeElement))) focusComposer();
  }, [open]);
  const asideAtRight = Boolean(aside) && !asideMaximized && !cover;

  return (
    <div style={insets(open, asideAtRight)} className="relative flex h-full overflow-hidden">
      <div className="absolute top-0 left-(--sidebar-toggle-left) z-30 flex h-12 items-center">
        <AppMenuButton />
        <SidebarToggle open={open} onToggle={toggle} />
      </div>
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
      <WorkArea aside={aside} asideMaximized={asideMaximized} cover={cover} sidebarWidth={open ? width : 0}>
        {children}
      </WorkArea>
    </div>
  );
}

/** Headers and banners keep clear of the floating buttons and of the window's own by these. */
function insets(sidebarOpen: boolean, asideAtRight: boolean): CSSProperties & Record<`--${string}`, string> {
  const windowControls = 'var(--window-controls-inset, 0px)';
  return {
    '--sidebar-toggle-inset': sidebarOpen ? '0px' : 'calc(var(--sidebar-toggle-left) + 4rem)',
    '--header-controls-inset': asideAtRight ? '0px' : windowControls,
    '--panel-controls-inset': asideAtRight ? windowControls : '0px',
    '--panel-strip-bg': 'var(--background)',
  };
}
