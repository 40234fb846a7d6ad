import { type ReactNode, useEffect, useEffectEvent, useLayoutEffect, useState, useSyncExternalStore } from 'react';
import { mergeClasses } from '../../kit/merge-classes.ts';
import { readWidth } from '../../sidebar/view/sidebar-view.ts';
import { readStored, writeStored } from '../../state/stored-text.ts';
import { clampWidth, defaultSidePanelWidth, sidePanelBounds, type WidthBounds } from './panel-widths.ts';
import { ResizableHandle } from './resizable-handle.tsx';

export interface WorkAreaSlots {
  /** The main column. */
  readonly children: ReactNode;
  /** The side panel. */
  readonly aside?: ReactNode;
  /** It fills the main column, under what stands at the top there. */
  readonly asideMaximized?: boolean;
  /** A screen over both, which can't be reached then. */
  readonly cover?: ReactNode;
}

/** All that stands beside the sidebar, whose width is 0 while it is hidden. */
export function WorkArea({
  children,
  aside,
  asideMaximized,
  cover,
  sidebarWidth,
}: WorkAreaSlots & { sidebarWidth: number }) {
  const covered = Boolean(cover);
  const beside = Boolean(aside) && !asideMaximized;
  const under = Boolean(aside) && !beside;
  const { width, bounds, resize, remember, reset } = useSidePanelWidth(beside, sidebarWidth);
  useSidePanelWidthVariable(beside && !covered ? width : null);

  return (
    // Beside a wide sidebar in a small window it goes on past the edge, rather than stand a letter wide.
    <div className="relative flex min-w-80 flex-1">
      <div inert={covered} className={mergeClasses('flex min-w-0 flex-1', under && 'flex-col')}>
        <main
          className={mergeClasses('flex min-w-0', !under && 'flex-1', beside && sidebarWidth > 0 && 'max-md:min-w-80')}
        >
          <div id="main" data-under={under || undefined} className="group/main flex min-w-0 flex-1 flex-col">
            {children}
          </div>
          {beside && (
            <ResizableHandle
              label="Ширина правой панели"
              panel="right"
              width={width}
              bounds={bounds}
              onResize={resize}
              onResized={remember}
              onDoubleClick={reset}
            />
          )}
        </main>
        {aside && (
          <div
            id="aside"
            style={{ width: beside ? width : undefined }}
            className={mergeClasses('flex flex-col overflow-hidden', beside ? 'shrink-0' : 'min-h-0 flex-1')}
          >
            {aside}
          </div>
        )}
      </div>
      {covered && (
        <div data-overlay className="absolute inset-0 z-20 flex flex-col bg-background">
          {cover}
        </div>
      )}
    </div>
  );
}

interface SidePanelWidth {
  readonly width: number;
  readonly bounds: WidthBounds;
  readonly resize: (width: number) => void;
  readonly remember: (width: number) => void;
  /** Back to the default width. */
  readonly reset: () => void;
}

/** The width that the side panel takes beside the chat; `sidebar` is that of the sidebar, 0 while it is hidden. */
function useSidePanelWidth(beside: boolean, sidebar: number): SidePanelWidth {
  const windowWidth = useSyncExternalStore(onWindowResize, () => innerWidth);
  const [wanted, resize] = useState(0);
  const bounds = sidePanelBounds(windowWidth);

  const open = useEffectEvent(() => resize(rememberedSidePanelWidth() ?? defaultSidePanelWidth(windowWidth, sidebar)));
  // Before the first paint, when the sidebar has already made room.
  useLayoutEffect(() => {
    if (beside) open();
  }, [beside]);

  return {
    width: clampWidth(wanted, bounds),
    bounds,
    resize,
    remember: rememberSidePanelWidth,
    reset() {
      rememberSidePanelWidth(null);
      resize(defaultSidePanelWidth(windowWidth, sidebar));
    },
  };
}

/** Tells the rest of the window how much of its right side is taken; null is nothing. */
function useSidePanelWidthVariable(width: number | null): void {
  useEffect(() => {
    if (width === null) return;
    const { style } = document.documentElement;
    style.setProperty('--side-panel-width', `${width}px`);
    return () => void style.removeProperty('--side-panel-width');
  }, [width]);
}

function onWindowResize(listener: () => void) {
  addEventListener('resize', listener);
  return () => removeEventListener('resize', listener);
}

const WIDTH_KEY = 'orvanta.side-panel.width';

function rememberedSidePanelWidth(): number | null {
  return readWidth(Number(readStored(WIDTH_KEY)));
}

/** Null forgets it. */
function rememberSidePanelWidth(width: number | null): void {
  writeStored(WIDTH_KEY, width === null ? null : String(width));
}
