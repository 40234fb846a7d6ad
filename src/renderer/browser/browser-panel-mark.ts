/** On the panel: by it others tell that the keyboard is in the browser. */
export const BROWSER_PANEL_MARK = 'data-browser-panel';

export const focusInBrowserPanel = () => document.activeElement?.closest(`[${BROWSER_PANEL_MARK}]`) != null;
