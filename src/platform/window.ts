import type { Dispose, Preventable } from './listeners.ts';
import type { Page, PageOptions } from './page.ts';

/** What a window shows before the first paint of its page. */
export interface EmptyWindow {
  readonly title: string;
  readonly width: number;
  readonly height: number;
  /** As "#rrggbb". */
  readonly background: string;
}

export interface WindowOptions extends EmptyWindow {
  /** Path of a PNG file. */
  readonly icon?: string;
  readonly page: PageOptions;
  /** What the page stores goes with the window, and nothing of it ever lies in the program's data folder. */
  readonly keepsNothing?: boolean;
}

export interface WindowState {
  readonly visible: boolean;
  readonly focused: boolean;
  readonly minimised: boolean;
  readonly fullScreen: boolean;
  readonly destroyed: boolean;
}

/** Where the system draws the window's buttons over its page. Colours as "#rrggbb", the height in pixels of the window. */
export interface TitleStrip {
  readonly background: string;
  readonly symbols: string;
  readonly height: number;
}

/** Created hidden and shown at the first paint of its page. */
export interface Window {
  readonly page: Page;
  /** A debugger's address for tests; null in packaged builds and until `application.ready()`. */
  readonly debuggerAddress: string | null;
  /** As it is known now, without a question to another process. */
  readonly state: WindowState;

  show(): void;
  /** Minimises where windows can't be hidden. */
  hide(): void;
  focus(): void;
  minimise(): void;
  restore(): void;
  setFullScreen(fullScreen: boolean): void;
  setTitle(title: string): void;
  setBackground(colour: string): void;
  /** Nothing happens where the window has a title bar of the system's own. */
  setTitleStrip(strip: TitleStrip): void;
  /** As if the person closed it. */
  close(): void;
  /** Closes without asking `onClose`. */
  destroy(): void;

  /** The person closes the window; prevented, it stays. */
  onClose(listener: (request: Preventable) => void): Dispose;
  onClosed(listener: () => void): Dispose;
  onFocus(listener: () => void): Dispose;
  onBlur(listener: () => void): Dispose;
  onShow(listener: () => void): Dispose;
  onResize(listener: () => void): Dispose;
  onLeftFullScreen(listener: () => void): Dispose;
}
