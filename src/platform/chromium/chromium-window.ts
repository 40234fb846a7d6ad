/*
 * Presents the browser window around a page as a window with state, events and commands. The
 * page's reports are a signal to ask the browser for the window's bounds; state and size are
 * worked out from these, and listeners hear of the differences. Reading and changing the bounds
 * share one queue, so each step sees what the step before it has left. Hiding is done by
 * minimising, and the end of the page is what closes the window for its listeners.
 */
import type { Protocol } from 'devtools-protocol';
import { createListeners, isAllowed, type Preventable } from '../listeners.ts';
import type { Window, WindowOptions, WindowState } from '../window.ts';
import { createPage, type PageServices, type PreparedBrowser } from './chromium-page.ts';
import type { ProtocolSession } from './devtools-connection.ts';
import { createTurns } from './in-turn.ts';
import type { PageFiles } from './page-files.ts';

interface WindowNeeds extends PageServices {
  readonly files: PageFiles;
  readonly profile: string;
  readonly headless: boolean;
  readonly debuggingPort: boolean;
  readonly prepared?: PreparedBrowser | undefined;
}

export interface ChromiumWindow extends Window {
  /** Settles when nothing of the window is left on this machine. */
  readonly ended: Promise<void>;
}

/**
 * The two states that need a way back to "normal" before the window can go to the other one.
 */
type Bounds = 'minimized' | 'fullscreen';

export function openWindow(options: WindowOptions, needs: WindowNeeds): ChromiumWindow {
  const { headless } = needs;
  const close = createListeners<Preventable>();
  const closed = createListeners();
  const focused = createListeners();
  const blurred = createListeners();
  const shown = createListeners();
  const resized = createListeners();
  const leftFullScreen = createListeners();
  const inTurn = createTurns();
  // Starts as not visible, so the first report of a window that isn't minimised also tells
  // `shown`.
  let state: WindowState = { visible: false, focused: false, minimised: false, fullScreen: false, destroyed: false };
  let size = '';
  let title: string | null = null;
  let debuggerAddress: string | null = null;

  // One question for both ways of closing: the person's, which the page passes on, and `close()`
  // below. Any listener can prevent it.
  const mayClose = () => isAllowed(close.tell);

  const page = createPage({
    ...needs,
    options: options.page,
    icon: options.icon,
    flags: { ...options, profile: needs.profile, headless, debuggingPort: needs.debuggingPort },
    mayClose,
    onWindowReport(report) {
      // The report contributes the focus alone; everything else is asked from the browser when the
      // turn comes, and so fits the changes queued before it.
      inWindow(async (_, { bounds }) => {
        const minimised = bounds.windowState === 'minimized';
        change({
          ...state,
          minimised,
          visible: !minimised,
          focused: report.focused && !minimised,
          fullScreen: bounds.windowState === 'fullscreen',
        });
        const newSize = `${bounds.width} ${bounds.height}`;
        // Compares texts such as "900 600", so a report about focus or a move tells no resize. The
        // first report has nothing to compare with and just records the size.
        if (size && size !== newSize) resized.tell();
        size = newSize;
      });
    },
  });

  // Stores the new state before telling anybody, so a listener that reads `window.state` finds
  // what it is told about. Events come from differences; the same state twice tells nothing.
  function change(next: WindowState): void {
    const before = state;
    state = next;
    if (next.visible && !before.visible) shown.tell();
    if (next.focused && !before.focused) focused.tell();
    if (!next.focused && before.focused) blurred.tell();
    if (!next.fullScreen && before.fullScreen) leftFullScreen.tell();
  }

  // Runs a task in its turn, with the window's id and bounds fetched right before it. Bounds
  // fetched at the time of the call could be out of date by then.
  const inWindow = (
    task: (browser: ProtocolSession, window: Protocol.Browser.GetWindowForTargetResponse) => Promise<unknown>,
  ) =>
    page.command((_, { browser: { connection }, targetId }) =>
      inTurn(async () => {
        await task(connection.browser, await connection.browser.send('Browser.getWindowForTarget', { targetId }));
      }),
    );

  const setBounds = (windowState: Bounds) => {
    // Chromium goes from one to the other by way of the ordinary state alone.
    leaveBounds(windowState === 'minimized' ? 'fullscreen' : 'minimized');
    // Queued behind the leaving: a minimised window that is to fill the screen goes to "normal"
    // and then to "fullscreen". From the ordinary state the first step does nothing.
    inWindow((browser, { windowId }) => browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState } }));
  };

  // Acts only on a window that is in this very state, so ending full screen doesn't bring back a
  // minimised window.
  const leaveBounds = (windowState: Bounds) =>
    inWindow(async (browser, { windowId, bounds }) => {
      if (bounds.windowState !== windowState) return;
      await browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } });
    });

  const bringForward = () => {
    // Without a display, activating doesn't bring a minimised window back.
    leaveBounds('minimized');
    page.command((_, { browser: { connection }, targetId }) =>
      inTurn(async () => {
        await connection.browser.send('Target.activateTarget', { targetId });
      }),
    );
  };

  // Runs when a title is set and again after a load, because a new document brings its own title.
  // The text is quoted as JSON, so quotation marks in it can't end the expression.
  const writeTitle = () => {
    if (title !== null) page.evaluate(`document.title = ${JSON.stringify(title)}`).catch(() => {});
  };

  const window: ChromiumWindow = {
    page,
    get state() {
      return state;
    },
    get debuggerAddress() {
      return debuggerAddress;
    },
    ended: page.ended.then(() => {
      // A window lost while it had the focus or filled the screen first tells `blurred` and
      // `leftFullScreen`, and then `closed`. The state says `destroyed` by then.
      change({ visible: false, focused: false, minimised: false, fullScreen: false, destroyed: true });
      closed.tell();
    }),
    show: bringForward,
    focus: bringForward,
    restore: bringForward,
    // The same as minimising, so a hidden window's state is both `minimised` and not `visible`.
    hide: () => setBounds('minimized'),
    minimise: () => setBounds('minimized'),
    setFullScreen: (fullScreen) => (fullScreen ? setBounds('fullscreen') : leaveBounds('fullscreen')),
    setTitle(text) {
      title = text;
      writeTitle();
    },
    setBackground(colour) {
      // "#141210" gives 20, 18 and 16: two hexadecimal digits each, from the places 1, 3 and 5.
      const color = { r: byte(colour, 1), g: byte(colour, 3), b: byte(colour, 5), a: 1 };
      page.command((session) => session.send('Emulation.setDefaultBackgroundColorOverride', { color }));
    },
    // Chromium gives the window the system's own title bar.
    setTitleStrip() {},
    close() {
      // Asks the listeners first, whereas `destroy` ends the page without a question.
      if (mayClose()) page.destroy();
    },
    destroy: page.destroy,
    onClose: close.add,
    onClosed: closed.add,
    onFocus: focused.add,
    onBlur: blurred.add,
    onShow: shown.add,
    onResize: resized.add,
    onLeftFullScreen: leftFullScreen.add,
  };
  page.onLoaded(writeTitle);
  // Waits inside `page.command` until the browser is there, like every other command given before
  // that.
  window.setBackground(options.background);
  page.command(async (_, { browser }) => {
    debuggerAddress = await browser.debuggerAddress;
  });
  return window;
}

/** Of a colour as "#rrggbb". */
const byte = (colour: string, start: number) => Number.parseInt(colour.slice(start, start + 2), 16);
