import { useEffect, useEffectEvent, useLayoutEffect, useState, useSyncExternalStore } from 'react';
import { clampWidth, defaultSidePanelWidth, sidePanelBounds, type WidthBounds } from './panel-widths.ts';
import { rememberedSidePanelWidth, rememberSidePanelWidth } from './side-panel-memory.ts';

interface SidePanelWidth {
  readonly width: number;
  readonly bounds: WidthBounds;
  readonly resize: (width: number) => void;
  readonly remember: (width: number) => void;
  /** Back to the default width. */
  readonly reset: () => void;
}

/** The width that the side panel takes beside the chat; `sidebar` is that of the sidebar, 0 while it is hidden. */
export function useSidePanelWidth(beside: boolean, sidebar: number): SidePanelWidth {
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
export function useSidePanelWidthVariable(width: number | null): void {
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
