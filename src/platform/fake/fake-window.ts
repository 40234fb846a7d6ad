/*
 * Imitates a desktop window and its page, keeping the window's state in one immutable object.
 * Showing, hiding, minimising, full screen and destruction all pass through `change`, which
 * compares the old state with the new and tells the listeners concerned. Title, background and
 * title strip have no state here and are only recorded in `asked`, the array shared with the page.
 * Through `raise` a test does what the person or the system would do.
 */
import { createListeners, isAllowed, type Preventable } from '../listeners.ts';
import type { ContextMenuRequest, KeyPress, Page, PageOptions } from '../page.ts';
import type { Window, WindowOptions, WindowState } from '../window.ts';

/** What was asked of the desktop, in order: the method's name with its owner's, then the arguments. */
export type Asked = [method: string, ...args: unknown[]];

export interface FakeWindow extends Window {
  readonly options: WindowOptions;
  readonly page: FakePage;
  readonly raise: {
    /** The person closes it. */
    close(): void;
    resize(): void;
    /** What the person does elsewhere changes what the window knows of itself. */
    state(change: Partial<WindowState>): void;
  };
}

export function createFakeWindow(asked: Asked[], options: WindowOptions): FakeWindow {
  const page = createFakePage(asked, options.page);
  const close = createListeners<Preventable>();
  const closed = createListeners();
  const focus = createListeners();
  const blur = createListeners();
  const show = createListeners();
  const resize = createListeners();
  const leftFullScreen = createListeners();
  // A window begins visible and focused, so a first `show` changes nothing and tells nobody.
  let state: WindowState = { visible: true, focused: true, minimised: false, fullScreen: false, destroyed: false };

  // Events come from transitions, not from calls. Hiding a focused window tells blur; showing it
  // again tells show and then focus; a second `show` tells nothing.
  function change(part: Partial<WindowState>) {
    const before = state;
    // Replaced before anybody is told, so a listener that reads `state` finds the new one, and a
    // state object taken earlier stays as it was.
    state = { ...before, ...part };
    if (state.visible && !before.visible) show.tell();
    if (state.focused !== before.focused) (state.focused ? focus : blur).tell();
    // Only leaving is told; entering full screen has no event here.
    if (before.fullScreen && !state.fullScreen) leftFullScreen.tell();
    if (state.destroyed && !before.destroyed) closed.tell();
  }
  // Serves show, focus and restore alike, so each of them also ends minimising.
  const bringForward = () => change({ visible: true, focused: true, minimised: false });
  const destroy = () => {
    // The page goes first, so listeners to blur and closed already find it destroyed, and what
    // they push is dropped.
    page.destroy();
    change({ visible: false, focused: false, destroyed: true });
  };
  // A single `prevent` keeps the window open, though the remaining listeners are still asked.
  // `destroy` does not ask at all.
  const closeByPerson = () => {
    if (isAllowed(close.tell)) destroy();
  };

  return {
    options,
    page,
    debuggerAddress: null,
    get state() {
      return state;
    },
    show: bringForward,
    hide: () => change({ visible: false, focused: false }),
    focus: bringForward,
    // Minimised counts as not visible, so restoring tells show as well as focus.
    minimise: () => change({ visible: false, focused: false, minimised: true }),
    restore: bringForward,
    setFullScreen: (fullScreen) => change({ fullScreen }),
    setTitle: (title) => void asked.push(['window.setTitle', title]),
    setBackground: (colour) => void asked.push(['window.setBackground', colour]),
    setTitleStrip: (strip) => void asked.push(['window.setTitleStrip', strip]),
    close: closeByPerson,
    destroy,
    onClose: close.add,
    onClosed: closed.add,
    onFocus: focus.add,
    onBlur: blur.add,
    onShow: show.add,
    onResize: resize.add,
    onLeftFullScreen: leftFullScreen.add,
    raise: {
      close: closeByPerson,
      resize: resize.tell,
      state: change,
    },
  };
}

export interface FakePage extends Page {
  readonly options: PageOptions;
  readonly pushed: { readonly channel: string; readonly payload: unknown }[];
  readonly raise: {
    loaded(): void;
    key(press: KeyPress): void;
    altTap(): void;
    contextMenu(request: ContextMenuRequest): void;
  };
}

export function createFakePage(asked: Asked[], options: PageOptions): FakePage {
  const loaded = createListeners();
  const key = createListeners<KeyPress>();
  const altTap = createListeners();
  const contextMenu = createListeners<ContextMenuRequest>();
  const note =
    (method: string) =>
    (...args: unknown[]) =>
      void asked.push([`page.${method}`, ...args]);
  const pushed: FakePage['pushed'] = [];
  let address = new URL(options.path ?? '/', options.origin).href;
  let destroyed = false;
  let zoomLevel = 0;
  return {
    options,
    pushed,
    get address() {
      return address;
    },
    get destroyed() {
      return destroyed;
    },
    get zoomLevel() {
      return zoomLevel;
    },
    push(channel, payload, taken) {
      // `taken` is called even when the page is destroyed and the message dropped, so a sender
      // that waits for it can go on.
      if (!destroyed) pushed.push({ channel, payload });
      taken?.();
    },
    load(path) {
      address = new URL(path, options.origin).href;
    },
    reload: note('reload'),
    setZoomLevel(level) {
      zoomLevel = level;
    },
    setColourScheme: note('setColourScheme'),
    swallowKeys(combinations) {
      asked.push(['page.swallowKeys', combinations]);
      // Releasing the keys does nothing and is not recorded; only the request is.
      return () => {};
    },
    edit: note('edit'),
    async evaluate(expression) {
      asked.push(['page.evaluate', expression]);
    },
    async call(name, argument) {
      let json = '';
      // Pieces may break anywhere, so parsing waits for the last: '{"a"' and ':1}' are recorded as
      // { a: 1 }. If no piece comes, the parse throws, the promise rejects and nothing is
      // recorded.
      for await (const piece of argument) json += piece;
      asked.push(['page.call', name, JSON.parse(json)]);
    },
    droppedFiles: async () => [],
    openDeveloperTools: note('openDeveloperTools'),
    async printToPdf(settings) {
      asked.push(['page.printToPdf', settings]);
      return new TextEncoder().encode('%PDF-1.7');
    },
    destroy() {
      destroyed = true;
    },
    onLoaded: loaded.add,
    onKey: key.add,
    onAltTap: altTap.add,
    onContextMenu: contextMenu.add,
    // Accepts a listener but never calls it.
    onReducedMotion: () => () => {},
    raise: { loaded: loaded.tell, key: key.tell, altTap: altTap.tell, contextMenu: contextMenu.tell },
  };
}
