import type { Preventable } from '../listeners.ts';
import { createListeners, isAllowed } from '../listeners.ts';
import type { Window, WindowOptions, WindowState } from '../window.ts';
import type { Asked } from './asked.ts';
import { createFakePage, type FakePage } from './fake-page.ts';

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
  let state: WindowState = { visible: true, focused: true, minimised: false, fullScreen: false, destroyed: false };

  function change(part: Partial<WindowState>) {
    const before = state;
    state = { ...before, ...part };
    if (state.visible && !before.visible) show.tell();
    if (state.focused !== before.focused) (state.focused ? focus : blur).tell();
    if (before.fullScreen && !state.fullScreen) leftFullScreen.tell();
    if (state.destroyed && !before.destroyed) closed.tell();
  }
  const bringForward = () => change({ visible: true, focused: true, minimised: false });
  const destroy = () => {
    page.destroy();
    change({ visible: false, focused: false, destroyed: true });
  };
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
