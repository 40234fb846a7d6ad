import type { Tray } from './tray.ts';

/** Chromium gives no road to the system's tray. */
export const absentTray: Tray = {
  available: false,
  show: () => false,
  notify: () => false,
  remove: () => {},
};
