/*
 * Decides whether the sidebar shows from three sources: the stored preference, a temporary choice
 * in narrow windows, and a temporary yielding to the side panel. Only a toggle outside both
 * temporary cases writes the preference.
 */
import { useState } from 'react';
import { useMediaQuery } from '../../kit/use-media-query.ts';
import { CHORDS } from '../../shortcuts/chords.ts';
import { useMenuCommand } from '../../shortcuts/use-menu-command.ts';
import { useShortcut } from '../../shortcuts/use-shortcut.ts';
import { sidebarView, useSidebarView } from '../../sidebar/view/sidebar-view-store.ts';

const NARROW_WINDOW = '(max-width: 767.98px)';
/** In a narrower window the sidebar makes room for a side panel that opens. */
const SIDEBAR_YIELDS_BELOW = 1200;

/** Whether the sidebar is shown. What a small window forces on it is not remembered. */
export function useSidebarOpen(asideOpen: boolean): { open: boolean; toggle: () => void } {
  const preferred = useSidebarView(({ panel }) => panel.open);
  const narrow = useMediaQuery(NARROW_WINDOW);
  const [openInNarrow, setOpenInNarrow] = useState(false);
  const [yielded, setYielded] = useState(false);

  const [before, setBefore] = useState({ narrow, asideOpen: false });
  // Adjusting state during render makes React render again before painting, so no outdated sidebar
  // appears. `before` must be updated too, or this would loop.
  if (before.narrow !== narrow || before.asideOpen !== asideOpen) {
    setBefore({ narrow, asideOpen });
    if (before.narrow !== narrow) setOpenInNarrow(false);
    if (before.asideOpen !== asideOpen) {
      // At 1100 an opening panel sets this to true; closing it sets false, which brings the
      // sidebar back.
      setYielded(asideOpen && !narrow && preferred && innerWidth < SIDEBAR_YIELDS_BELOW);
    }
  }

  const toggle = () => {
    if (narrow) setOpenInNarrow(!openInNarrow);
    else if (yielded) setYielded(false);
    else sidebarView().setPanelOpen(!preferred);
  };
  useShortcut([CHORDS.sidebar], toggle);
  useMenuCommand('toggle-sidebar', toggle);

  return { open: narrow ? openInNarrow : preferred && !yielded, toggle };
}
