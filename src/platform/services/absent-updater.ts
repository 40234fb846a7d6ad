import type { Updater } from './updater.ts';

/** The program is started from its folder: there is no installation that could be replaced. */
export const absentUpdater: Updater = {
  available: false,
  install: () => Promise.reject(new Error('This build cannot install updates')),
};
