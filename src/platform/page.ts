import type { Dispose } from './listeners.ts';
import type { WebFrame } from './web/web-pages.ts';

export interface KeyPress {
  readonly type: 'down' | 'up';
  /** As in the DOM: `key` is what it writes, `code` the place on the keyboard. */
  readonly key: string;
  readonly code: string;
  readonly alt: boolean;
  readonly control: boolean;
  readonly meta: boolean;
  readonly shift: boolean;
  readonly repeat: boolean;
}

/** A key press the page never sees. Modifiers that aren't named must be up. */
export interface KeyCombination {
  readonly code: string;
  readonly alt?: boolean;
  readonly control?: boolean;
  readonly meta?: boolean;
  readonly shift?: boolean;
}

export type NavigationKind = 'navigation' | 'frame' | 'redirect' | 'new-window';

export interface NavigationRequest {
  readonly kind: NavigationKind;
  readonly address: string;
  readonly mainFrame: boolean;
}

/** Decides what a page may do. Everything it doesn't allow is refused. */
export interface PageGuard {
  allowsNavigation(request: NavigationRequest): boolean;
  /** Permissions granted to the page's own origin without a question, by the names of the web's Permissions API. */
  readonly permissions: readonly string[];
  /** The page asked for something that the platform refused by itself, such as a network request. */
  onRefused?(what: string, address: string): void;
}

export interface PageOptions {
  /** The folder served under `origin`; nothing else reaches the page, and `origin` never leaves the machine. */
  readonly folder: string;
  /** Such as "https://orvanta.app". */
  readonly origin: string;
  /** Path and query below `origin`. */
  readonly path?: string;
  /** A development server that answers in place of `folder`; development builds only. */
  readonly developmentOrigin?: string;
  readonly contentSecurityPolicy: string;
  /**
   * The next frame of what is painted into the page, after the one of that number: null when there won't be any. Asked
   * for by the page's workers at "/painted/NAME?after=NUMBER"; the signal tells that they no longer wait.
   */
  readonly painted?: (name: string, after: number, signal: AbortSignal) => Promise<WebFrame | null>;
  /** An expression whose value is a function of the page's `PageTransport`, called before the page's own scripts. */
  readonly bridge: string;
  readonly guard: PageGuard;
}

export interface HiddenPageOptions extends PageOptions {
  /** In pixels, as large as what is printed: a wider page comes out smaller on the paper. */
  readonly width?: number;
  readonly height?: number;
}

export interface PdfOptions {
  readonly landscape?: boolean;
  /** In millimetres, upright. */
  readonly paperWidth?: number;
  readonly paperHeight?: number;
  readonly margins?: { readonly top: number; readonly right: number; readonly bottom: number; readonly left: number };
  readonly printBackground?: boolean;
  /** HTML for the lower margin of each sheet. Its elements of the classes "pageNumber" and "totalPages" are filled in. */
  readonly footer?: string;
}

export type EditingCommand = 'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'select-all';

/** A right click or the menu key, in page pixels. The browser's own menu never shows. */
export interface ContextMenuRequest {
  readonly x: number;
  readonly y: number;
  readonly editable: boolean;
  readonly selection: boolean;
}

export interface Page {
  /** The address of the document shown now. */
  readonly address: string;
  readonly destroyed: boolean;
  /** 0 is the natural size, each step a factor of 1.2; kept over restarts by the caller. */
  readonly zoomLevel: number;

  /**
   * Sends to the page's subscribers of the channel; dropped when the page is gone. `taken` is called once nothing of it
   * waits for the page any more.
   */
  push(channel: string, payload?: unknown, taken?: () => void): void;
  load(path: string): void;
  reload(): void;
  setZoomLevel(level: number): void;
  /** What the page's `prefers-color-scheme` says; null follows the system. */
  setColourScheme(scheme: 'light' | 'dark' | null): void;
  /** These presses reach `onKey` alone, in this document and in those after it. */
  swallowKeys(combinations: readonly KeyCombination[]): Dispose;
  /** Acts on the field that has the focus, as the browser's own shortcut would. */
  edit(command: EditingCommand): void;
  /** Runs an expression in the platform's own world of the page, whose names the page can't touch; awaits a promise. */
  evaluate(expression: string): Promise<unknown>;
  /**
   * Calls a function that the page's own scripts have made global; awaits a promise. The argument is JSON text, in
   * pieces, however long it is.
   */
  call(name: string, argument: AsyncIterable<string> | Iterable<string>): Promise<unknown>;
  /** Paths of what the person has just dropped on the page: none of its scripts can learn them. Each is told once. */
  droppedFiles(): Promise<readonly string[]>;
  /** Development builds only; elsewhere nothing happens. */
  openDeveloperTools(): void;
  printToPdf(options?: PdfOptions): Promise<Uint8Array>;
  destroy(): void;

  onLoaded(listener: () => void): Dispose;
  /** Every key press, also those that the page never sees. */
  onKey(listener: (press: KeyPress) => void): Dispose;
  /** Alt was pressed and let go with nothing in between, by which people open a program's menu. Never on macOS. */
  onAltTap(listener: () => void): Dispose;
  onContextMenu(listener: (request: ContextMenuRequest) => void): Dispose;
  /** Whether the system wants little to move: told for each document, and whenever that changes. */
  onReducedMotion(listener: (isReduced: boolean) => void): Dispose;
}
