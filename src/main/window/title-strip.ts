import type { Theme } from '../../platform/services/system-theme.ts';
import type { Window } from '../../platform/window.ts';
import { zoomFactor } from '../../platform/zoom-factor.ts';

/** At the natural zoom. */
const STRIP_HEIGHT = 48;

export const WINDOW_PALETTE = {
  light: { background: '#f6f3ee', symbols: '#141210' },
  dark: { background: '#141210', symbols: '#f6f3ee' },
};

/** The system's buttons over the page match what the page shows around them. */
export function paintTitleStrip(window: Window, theme: Pick<Theme, 'dark'>): void {
  window.setTitleStrip({
    ...WINDOW_PALETTE[theme.dark ? 'dark' : 'light'],
    height: Math.round(STRIP_HEIGHT * zoomFactor(window.page.zoomLevel)),
  });
}
