/*
 * Builds the Linux implementation of `System` from desktop programs and calls over the session
 * bus. One connector serves the file manager, the darkness watch, file dialogs and notifications,
 * while the clipboard, the work area and the proxy settings rely on command-line programs. Where
 * the file manager can't be reached, `xdg-open` takes its place; where the work area can't be
 * found, the answer is null.
 */
import { dirname } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Clipboard } from '../services/clipboard.ts';
import type { Notification, NotificationSender } from '../services/notifications.ts';
import { watchColourScheme } from './linux/colour-scheme.ts';
import { createFileDialog } from './linux/portal-file-dialog.ts';
import { type SessionBus, sessionBusConnector } from './linux/session-bus.ts';
import { gnomeProxies } from './proxy-settings.ts';
import { feed, launch, outputOf } from './run-program.ts';
import type { System } from './system.ts';

/** Asked to, it tries out how the other systems notify. */
export function createLinux({ notifiesByPage = false, env = process.env } = {}): System {
  const connect = sessionBusConnector();
  return {
    ...createFileManager(connect),
    keyNames: {
      command: 'control',
      modifiers: { control: 'Ctrl', alt: 'Alt', shift: 'Shift', meta: 'Super' },
      joint: '+',
    },
    open: (target) => launch('xdg-open', [target]),
    watchDarkness: (listener) => watchColourScheme(connect, listener),
    // Both programs behind `workArea` ask an X server, so without a display there is nothing to
    // run.
    workArea: async () => (env.DISPLAY ? workArea() : null),
    showFileDialog: createFileDialog(connect),
    showNotification: notifiesByPage
      ? null
      : async (notification, sender) => notify(await connect(), notification, sender),
    clipboard: createClipboardPrograms(),
    proxySettings: async () =>
      gnomeProxies(await outputOf('gsettings', ['list-recursively', 'org.gnome.system.proxy'])),
  };
}

const TEXT = 'text/plain;charset=utf-8';
const PNG = 'image/png';

/** By wl-clipboard or xclip; every call fails where neither is installed. */
function createClipboardPrograms(env = process.env): Clipboard {
  // Read once, when the clipboard is created; it decides which family of programs serves the later
  // calls.
  const onWayland = Boolean(env.WAYLAND_DISPLAY);
  // Text goes to xclip under the X11 name `UTF8_STRING`, while a picture keeps its MIME type with
  // both programs.
  const write = (type: string, content: string | Uint8Array) =>
    onWayland
      ? feed('wl-copy', ['--type', type], content)
      : feed('xclip', ['-selection', 'clipboard', '-in', '-target', type === TEXT ? 'UTF8_STRING' : type], content);
  return {
    // Without `--no-newline`, wl-paste would add a line break that wasn't copied.
    readText: () =>
      onWayland
        ? outputOf('wl-paste', ['--no-newline', '--type', 'text'])
        : outputOf('xclip', ['-selection', 'clipboard', '-out', '-target', 'UTF8_STRING']),
    writeText: (text) => write(TEXT, text),
    writePicture: (png) => write(PNG, png),
  };
}

const FILE_MANAGER = {
  destination: 'org.freedesktop.FileManager1',
  path: '/org/freedesktop/FileManager1',
  interface: 'org.freedesktop.FileManager1',
};

/** Folders go to the file manager by name, since `xdg-open` may hand them to an editor; it serves where none answers. */
function createFileManager(connect: () => Promise<SessionBus>) {
  // The signature `ass` stands for an array of strings, here one file URL, followed by a string,
  // here an empty startup id. A failed connection rejects just as a failed call does, so both lead
  // to the callers' fallback.
  const ask = async (member: 'ShowFolders' | 'ShowItems', path: string) => {
    const bus = await connect();
    await bus.call(FILE_MANAGER, member, 'ass', [[pathToFileURL(path).href], '']);
  };
  return {
    showFolder: (folder: string) => ask('ShowFolders', folder).catch(() => launch('xdg-open', [folder])),
    // Given the path itself, `xdg-open` would open the file, so the fallback opens the folder
    // around it, without selecting the item.
    showInFolder: (path: string) => ask('ShowItems', path).catch(() => launch('xdg-open', [dirname(path)])),
  };
}

const NOTIFICATIONS = {
  destination: 'org.freedesktop.Notifications',
  path: '/org/freedesktop/Notifications',
  interface: 'org.freedesktop.Notifications',
};
/** This key stands for the notification itself, not for a button on it. */
const CLICK = ['default', ''];
/**
 * Passed as the expiry time, where -1 leaves the duration to the notification server.
 */
const SYSTEM_DECIDES = -1;

/**
 * Ampersands are replaced first; otherwise those brought in by the other two replacements would be
 * escaped a second time.
 */
const asMarkup = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');

/**
 * Settles once the server has accepted the notification, not when it is clicked. With an
 * `onClick`, two signal listeners stay until the notification closes.
 */
async function notify(bus: SessionBus, notification: Notification, sender: NotificationSender): Promise<void> {
  const { title, body, onClick } = notification;
  const [abilities] = await bus.call(NOTIFICATIONS, 'GetCapabilities', '', []);
  // A server that knows markup would read an angle bracket in the body as a tag, and one that
  // doesn't would show the escapes as they are, so only the first kind gets escaped text.
  const text = (abilities as string[]).includes('body-markup') ? asMarkup(body) : body;
  // The order follows the signature in the call below. The 0 means that no earlier notification is
  // replaced, and the second empty array carries no hints.
  const shown = [sender.name, 0, sender.icon ?? '', title, text, onClick ? CLICK : [], [], SYSTEM_DECIDES];
  const [number] = await bus.call(NOTIFICATIONS, 'Notify', 'susssasa{sv}i', shown);
  if (!onClick) return;
  // Signals can concern other notifications too, so the number returned by `Notify` picks out this
  // one.
  const stopClicks = bus.onSignal(NOTIFICATIONS, 'ActionInvoked', ([clicked]) => {
    if (clicked === number) onClick();
  });
  const stopWaiting = bus.onSignal(NOTIFICATIONS, 'NotificationClosed', ([closed]) => {
    if (closed !== number) return;
    // Both listeners end here, or each closed notification with an `onClick` would leave two
    // behind.
    stopClicks();
    stopWaiting();
  });
}

interface Area {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

/** The window manager's answer spans all displays, so it is cut to the main one where that is known. */
async function workArea(): Promise<{ width: number; height: number } | null> {
  // A program that fails gives an empty text instead of rejecting: without xrandr the area stays
  // uncut, without xprop the result is null.
  const [properties, displays] = await Promise.all([
    outputOf('xprop', ['-root', '_NET_WORKAREA', 'RESOURCE_MANAGER']).catch(() => ''),
    outputOf('xrandr', ['--current']).catch(() => ''),
  ]);
  // The whole match turns into NaN and is skipped. The property lists four numbers for each
  // desktop, and the first four are taken.
  const [, left, top, width, height] =
    /^_NET_WORKAREA.*= (\d+), (\d+), (\d+), (\d+)/m.exec(properties)?.map(Number) ?? [];
  if (!width || !height) return null;
  // The resource text is printed with escaped tabs, so the pattern looks for a backslash and a
  // `t`. The scale turns device pixels into page pixels: 144 dpi gives 1.5, and 2880 by 1704
  // becomes 1920 by 1136. Without the entry the scale is 1.
  const scale = Number(/Xft\.dpi:\\t(\d+)/.exec(properties)?.[1] ?? 96) / 96;
  const area = common({ left: left ?? 0, top: top ?? 0, width, height }, mainDisplay(displays));
  return { width: Math.round(area.width / scale), height: Math.round(area.height / scale) };
}

function mainDisplay(displays: string): Area | null {
  // xrandr puts the size before the position: ` connected primary 1920x1080+1280+0` gives left
  // 1280 and top 0. Null when no display is marked as primary.
  const [, width, height, left, top] = / connected primary (\d+)x(\d+)\+(\d+)\+(\d+)/.exec(displays)?.map(Number) ?? [];
  return width && height ? { left: left ?? 0, top: top ?? 0, width, height } : null;
}

/**
 * Intersects two rectangles: an area of 3200 by 1040 at 0,40 and a display of 1920 by 1080 at
 * 1280,0 share the edges 1280, 40, 3200 and 1080, which makes 1920 by 1040.
 */
function common(area: Area, display: Area | null): Area {
  if (!display) return area;
  const left = Math.max(area.left, display.left);
  const top = Math.max(area.top, display.top);
  const right = Math.min(area.left + area.width, display.left + display.width);
  const bottom = Math.min(area.top + area.height, display.top + display.height);
  // Rectangles that don't overlap would give a zero or negative size, so the whole display is
  // returned instead.
  return right > left && bottom > top ? { left, top, width: right - left, height: bottom - top } : display;
}
