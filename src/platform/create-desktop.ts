/*
 * Puts the whole desktop together from one set of options and returns it as a single object. The
 * operating system is chosen first, then the program is created, and the windows, theme, web pages
 * and menus are built on those two. One function that lists the open pages is shared by the theme,
 * the web pages, the clipboard and the notifications, so all of them see the same pages. What has
 * to end with the program is handed to its `beforeExit`.
 */
import { join } from 'node:path';
import { type Application, type ApplicationOptions, createApplication } from './application/application.ts';
import { createWindows } from './chromium/chromium-windows.ts';
import { createChannelHub } from './chromium/page-channels.ts';
import type { Desktop } from './desktop.ts';
import { createDialogs } from './dialogs/create-dialogs.ts';
import type { FileBrowserTexts } from './drawing/file-browser.ts';
import type { Look } from './drawing/window-look.ts';
import { createEditingMenu } from './menus/create-editing-menu.ts';
import { createMenus } from './menus/create-menus.ts';
import type { EditingCommand, Page } from './page.ts';
import { createClipboard } from './services/clipboard.ts';
import { createDisplay } from './services/display.ts';
import { createNotifications } from './services/notifications.ts';
import { createOpener } from './services/opener.ts';
import { createSecrets, systemKeyringEntry } from './services/secrets.ts';
import { createTheme } from './services/system-theme.ts';
import { absentTray } from './services/tray.ts';
import { createLinux } from './system/linux.ts';
import { macos } from './system/macos.ts';
import type { System } from './system/system.ts';
import { windows } from './system/windows.ts';
import { createWebPages } from './web/create-web-pages.ts';
import { withMotion } from './web/follow-theme.ts';
import { type LookUp, lookUpBySystem } from './web/network/names.ts';
import { createWebNetwork } from './web/network/web-network.ts';

interface DesktopOptions extends ApplicationOptions {
  /** Of the menus and dialogs that the platform draws. */
  readonly look: Look;
  readonly editingTexts: Readonly<Record<EditingCommand, string>>;
  readonly fileBrowserTexts: FileBrowserTexts;
  /** Path of a PNG file. */
  readonly icon?: string;
  /** Finds the hosts of web pages. */
  readonly lookUp?: LookUp;
}

export function createDesktop(options: DesktopOptions): Desktop {
  const { name, packaged, headless, look, lookUp = lookUpBySystem, log } = options;
  // Spread into the dialogs and the notifications below. Without an icon, or with an empty path,
  // the key is missing altogether rather than set to undefined.
  const sign = options.icon ? { icon: options.icon } : {};
  const system = thisSystem(packaged);
  const { keyNames } = system;

  const program = createApplication(options);
  // Listens before the windows and web pages are created, so that no page they announce is missed.
  const openPages = watchOpenPages(program);
  const channels = createChannelHub({ log });
  // Within this function the name hides the imported system `windows`, which only `thisSystem`
  // returns.
  const windows = createWindows({
    program,
    hub: channels,
    profileFolder: join(program.paths.data, 'pages'),
    headless,
    // Whoever reaches the port acts with the person's rights.
    debuggingPort: !packaged,
    log,
  });
  const theme = createTheme({ system, application: program, openPages });
  program.beforeExit(async () => theme.dispose());
  const webPages = createWebPages({
    openPages,
    network: createWebNetwork({ system, lookUp, log }),
    theme: withMotion(theme, program),
    log,
  });
  // Windows and web pages close side by side; the handler settles when both have, and rejects if
  // either fails.
  program.beforeExit(async () => void (await Promise.all([windows.closeAll(), webPages.closeAll()])));

  const menus = createMenus({ application: program, keyNames, look });
  createEditingMenu({ application: program, keyNames, look, texts: options.editingTexts });

  return {
    application: {
      ...program,
      // Stands after the spread, so it replaces the program's own `ready`. Callers then wait for
      // the theme as well.
      async ready() {
        await program.ready();
        // The first window is painted in the right colours.
        await theme.known;
      },
    },
    channels,
    clipboard: createClipboard({ system, openPages }),
    dialogs: createDialogs({
      application: program,
      openWindow: windows.openWindow,
      theme,
      look,
      ...sign,
      showFileDialog: headless ? null : system.showFileDialog,
      texts: options.fileBrowserTexts,
    }),
    display: createDisplay({ system }),
    menus,
    notifications: createNotifications({ system, openPages, name, ...sign }),
    opener: createOpener({ system }),
    secrets: createSecrets({ keyringEntry: systemKeyringEntry(name) }),
    theme,
    tray: absentTray,
    webPages,
    prepareWindow: windows.prepareWindow,
    // Only windows opened through here get the menus attached: the dialogs are given
    // `windows.openWindow` itself, so theirs do not pass this way.
    openWindow(windowOptions) {
      const window = windows.openWindow(windowOptions);
      menus.attach(window);
      return window;
    },
    openHiddenPage: windows.openHiddenPage,
  };
}

/**
 * Every platform other than macOS and Windows is treated as Linux.
 */
function thisSystem(packaged: boolean): System {
  if (process.platform === 'darwin') return macos;
  if (process.platform === 'win32') return windows;
  // The variable counts only while the program is not packaged. Any text that is not empty turns
  // it on, so "0" does too.
  return createLinux({ notifiesByPage: !packaged && Boolean(process.env.NOTIFY_BY_PAGE) });
}

/** The pages of the program that are there now. */
function watchOpenPages(application: Pick<Application, 'onPage'>): () => Page[] {
  const pages = new Set<Page>();
  application.onPage((page) => pages.add(page));
  return () => {
    // Destroyed pages are dropped when somebody asks for the list, not at the moment they go.
    // Deleting from a Set while walking it is allowed and skips no other entry.
    for (const page of pages) if (page.destroyed) pages.delete(page);
    // A copy in the order the pages came, so a caller may keep or change it without touching the
    // set.
    return [...pages];
  };
}
