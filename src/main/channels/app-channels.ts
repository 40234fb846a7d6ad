/*
 * Answers for the program itself: versions, the server contract, release notes and the theme. The
 * notes come from the resources folder, while the mark of what was seen lies under the account's
 * paths, so requests about that mark wait for a seated account.
 */
import { join } from 'node:path';
import { success } from '../../shared/result.ts';
import { THEME_CHOICES } from '../../shared/theme.ts';
import type { App } from '../app.ts';
import { PINNED_OPENCODE_VERSION } from '../engine/engine-version.ts';
import type { ThemeSetting } from '../menu/theme-setting.ts';
import { RELEASE_NOTES_FOLDER, readReleaseHistory } from '../updates/read-release-history.ts';
import { createReleaseSeenStore } from '../updates/release-seen-store.ts';
import type { GroupHandlers } from './register-channels.ts';

export function appHandlers(
  app: Pick<App, 'desktop' | 'logger' | 'serverLink' | 'accounts' | 'theme'>,
): GroupHandlers<'app'> {
  const releaseHistory = () => {
    const { paths, packaged } = app.desktop.application;
    return readReleaseHistory(join(paths.resources, RELEASE_NOTES_FOLDER), app.logger, packaged);
  };
  // Made anew for each request, so it follows whoever is seated then.
  const releaseSeen = async () => createReleaseSeenStore((await app.accounts.ready()).paths.releaseSeen, app.logger);
  return {
    async appInfo() {
      const handshake = app.serverLink?.handshake();
      // The read is awaited before `current()` is asked for the verdict below. Without a server
      // link both are null.
      const contractNotice = (await handshake?.read())?.message ?? null;
      return {
        appVersion: app.desktop.application.version,
        engineVersion: PINNED_OPENCODE_VERSION,
        contractNotice,
        contractVerdict: handshake?.current()?.verdict ?? null,
      };
    },
    appReleaseHistory: releaseHistory,
    appLastSeenRelease: async () => success((await releaseSeen()).read()),
    async appMarkReleasesSeen() {
      // The store is taken before the history is awaited, so the mark stays with the account
      // seated at that moment.
      const seen = await releaseSeen();
      seen.markNewest(await releaseHistory());
    },
    appTheme: () => currentTheme(app).current(),
    appSetTheme(wanted: unknown) {
      const choice = THEME_CHOICES.find((known) => known === wanted);
      if (!choice) throw new Error('Rejected theme payload');
      return currentTheme(app).set(choice);
    },
  };
}

function currentTheme({ theme }: Pick<App, 'theme'>): ThemeSetting {
  if (!theme) throw new Error('Theme setting is not initialised yet');
  return theme;
}
