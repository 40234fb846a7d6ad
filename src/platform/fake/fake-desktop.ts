/*
 * Puts together a whole desktop in memory. Many calls from the code under test are noted in one
 * shared list, in order, while the clipboard, the theme, the menu and the secrets keep just enough
 * state to answer sensibly. From the other side a test queues dialog answers, chooses menu items,
 * switches the system's theme and raises application events. Windows and hidden pages are
 * collected as they open and announced through the application.
 */
import { tmpdir } from 'node:os';
import type { ChannelHandler, ChannelHub, ChannelListener, MessageSender } from '../channel-hub.ts';
import type { Desktop } from '../desktop.ts';
import { createListeners } from '../listeners.ts';
import type { MenuChoice, MenuItem } from '../menus/menus.ts';
import type { Notification } from '../services/notifications.ts';
import type { ThemeSource } from '../services/system-theme.ts';
import { absentTray } from '../services/tray.ts';
import { createFakeApplication, type FakeApplication } from './fake-application.ts';
import { createFakeWebPages } from './fake-web-pages.ts';
import { type Asked, createFakePage, createFakeWindow, type FakePage, type FakeWindow } from './fake-window.ts';

interface FakeDesktopOptions {
  /** Stands for all folders of the application. */
  readonly folder?: string;
  readonly packaged?: boolean;
  /** Without it there is no secret store. */
  readonly keyring?: boolean;
}

/** A desktop without a screen: notes what was asked of it, and lets a test do what the person and the system do. */
export interface FakeDesktop extends Desktop {
  /**
   * The application, the windows and the pages get this same array, so the order holds across all
   * of them.
   */
  readonly asked: Asked[];
  readonly application: FakeApplication;
  readonly channels: FakeChannels;
  readonly windows: readonly FakeWindow[];
  readonly hiddenPages: readonly FakePage[];
  /** Taken by the next dialogs, one each; without one the person cancels. */
  readonly dialogAnswers: (number | string[] | string)[];
  readonly shownNotifications: readonly Notification[];
  chooseMenuItem(choice: MenuChoice): void;
  readonly menu: readonly MenuItem[];
  setSystemDark(dark: boolean): void;
}

export function createFakeDesktop(options: FakeDesktopOptions = {}): FakeDesktop {
  const { folder = tmpdir(), packaged = false, keyring = true } = options;
  const asked: Asked[] = [];
  const windows: FakeWindow[] = [];
  const hiddenPages: FakePage[] = [];
  const dialogAnswers: FakeDesktop['dialogAnswers'] = [];
  const shownNotifications: Notification[] = [];
  const themeChanges = createListeners();
  const application = createFakeApplication(asked, folder, packaged);
  let menu: readonly MenuItem[] = [];
  // Until a menu is set, choosing an item does nothing.
  let onChoice: (choice: MenuChoice) => void = () => {};
  let themeSource: ThemeSource = 'system';
  let systemDark = false;
  let clipboardText = '';

  const isDark = () => (themeSource === 'system' ? systemDark : themeSource === 'dark');
  // Compares what is seen before and after, so listeners hear only of a real switch. With the
  // source "dark", turning the system dark changes nothing and tells nobody; going from "system"
  // to "light" is silent too while the system is light.
  const changeTheme = (change: () => void) => {
    const before = isDark();
    change();
    if (isDark() !== before) themeChanges.tell();
  };
  // Makes a method that only records its call: note('opener.openFile') called with a path adds
  // ['opener.openFile', path] and resolves to nothing.
  const note =
    (method: string) =>
    async (...args: unknown[]) =>
      void asked.push([method, ...args]);
  const answerDialog = <Answer>(method: string, dialog: unknown, cancelled: Answer): Answer => {
    asked.push([method, dialog]);
    // All three dialogs take from the same queue, so answers must be queued in the order of the
    // dialogs and be of the right type; the cast doesn't check. An index of 0 counts as an answer,
    // and an empty queue means cancelled.
    return (dialogAnswers.shift() as Answer | undefined) ?? cancelled;
  };
  // Called first by both encrypt and decrypt, so that without a keyring they throw and agree with
  // available().
  const needKeyring = () => {
    if (!keyring) throw new Error('There is no keyring');
  };

  return {
    asked,
    application,
    windows,
    hiddenPages,
    dialogAnswers,
    shownNotifications,
    // `menu` is replaced as a whole by setApplicationMenu; the getter hands out the current one.
    get menu() {
      return menu;
    },
    channels: createFakeChannels(),
    clipboard: {
      readText: async () => clipboardText,
      async writeText(text) {
        clipboardText = text;
      },
      writePicture: note('clipboard.writePicture'),
    },
    dialogs: {
      // The same default as in the real box: the last button when no cancelButton is given.
      message: async (box) => answerDialog('dialogs.message', box, box.cancelButton ?? box.buttons.length - 1),
      open: async (dialog) => answerDialog<string[] | null>('dialogs.open', dialog, null),
      save: async (dialog) => answerDialog<string | null>('dialogs.save', dialog, null),
    },
    display: { workArea: async () => ({ width: 1280, height: 800 }) },
    menus: {
      setApplicationMenu(items, listener) {
        menu = items;
        onChoice = listener;
      },
      popUpApplicationMenu: (_, point) => void asked.push(['menus.popUpApplicationMenu', point]),
    },
    notifications: {
      async show(notification) {
        // Kept in a list of its own, not in `asked`.
        shownNotifications.push(notification);
      },
    },
    opener: {
      openAddress: note('opener.openAddress'),
      openFile: note('opener.openFile'),
      showInFolder: note('opener.showInFolder'),
    },
    secrets: {
      available: () => keyring,
      encrypt(text) {
        needKeyring();
        // Flips every bit, so the bytes differ from the text and a second flip restores them: 0x41
        // becomes 0xbe, and 0xbe becomes 0x41 again.
        return Buffer.from(text).map((byte) => byte ^ 0xff);
      },
      decrypt(bytes) {
        needKeyring();
        return Buffer.from(bytes.map((byte) => byte ^ 0xff)).toString();
      },
    },
    theme: {
      get dark() {
        return isDark();
      },
      get source() {
        return themeSource;
      },
      setSource: (source) =>
        changeTheme(() => {
          // Assigned inside the callback, because changeTheme must see the old state first.
          themeSource = source;
        }),
      onChanged: themeChanges.add,
    },
    tray: absentTray,
    webPages: createFakeWebPages(),
    prepareWindow: note('prepareWindow'),
    openWindow(windowOptions) {
      const window = createFakeWindow(asked, windowOptions);
      windows.push(window);
      // The window is in the list before its page is announced, so a listener already finds it
      // there.
      application.raise.page(window.page);
      return window;
    },
    openHiddenPage(pageOptions) {
      const page = createFakePage(asked, pageOptions);
      hiddenPages.push(page);
      // Hidden pages are announced like those of windows, and likewise after they are listed.
      application.raise.page(page);
      return page;
    },
    // Looks up `onChoice` at each call; handing over the function itself would fix it to the empty
    // one from the start.
    chooseMenuItem: (choice) => onChoice(choice),
    setSystemDark: (dark) =>
      changeTheme(() => {
        systemDark = dark;
      }),
  };
}

interface FakeChannels extends ChannelHub {
  /** As a page would; fails as its request would. */
  request(channel: string, argument: unknown, sender: MessageSender): Promise<unknown>;
  send(channel: string, argument: unknown, sender: MessageSender): void;
}

/**
 * Keeps one handler for each channel, where a later one replaces the earlier, but any number of
 * listeners. Arguments and results are cloned on the way.
 */
function createFakeChannels(): FakeChannels {
  const handlers = new Map<string, ChannelHandler>();
  const listeners = new Set<{ readonly channel: string; readonly listener: ChannelListener }>();
  return {
    handle(channel, handler) {
      handlers.set(channel, handler);
      return () => handlers.delete(channel);
    },
    listen(channel, listener) {
      const entry = { channel, listener };
      listeners.add(entry);
      return () => listeners.delete(entry);
    },
    async request(channel, argument, sender) {
      const handler = handlers.get(channel);
      // Thrown inside an async method, so the caller gets a rejected promise and not an exception.
      if (!handler) throw new Error(`Nobody answers on the channel "${channel}"`);
      return structuredClone(await handler(structuredClone(argument), sender));
    },
    send(channel, argument, sender) {
      // Each listener gets its own copy, so what one changes in it doesn't reach the next. Without
      // a listener the message is dropped.
      for (const entry of listeners) if (entry.channel === channel) entry.listener(structuredClone(argument), sender);
    },
  };
}
