import bridge from '../../bridge/expose-bridge.ts?script';
import type { PageGone } from '../../platform/application/application.ts';
import type { Desktop } from '../../platform/desktop.ts';
import type { Preventable } from '../../platform/listeners.ts';
import { isPressed } from '../../platform/menus/accelerator.ts';
import type { KeyCombination, PageOptions } from '../../platform/page.ts';
import type { Window } from '../../platform/window.ts';
import { messageOf } from '../../shared/message-of.ts';
import type { Logger } from '../log/logger.ts';
import { boundedZoomLevel } from '../settings/zoom-level.ts';
import { emptyWindow, type WorkArea } from './empty-window.ts';
import { guardNavigation } from './navigation-guard.ts';
import { RENDERER_ORIGIN, type RendererLocation } from './renderer-location.ts';
import { paintTitleStrip } from './title-strip.ts';

export interface MainWindowDeps {
  readonly desktop: Desktop;
  readonly logger: Logger;
  readonly location: RendererLocation;
  /** The folder that holds the built interface page. */
  readonly interfaceFolder: string;
  readonly workArea: WorkArea;
  /** As the settings keep it. */
  readonly zoomLevel?: number | undefined;
  /** Hands a link of the page to the system's own program; false when the system may not open it. */
  openOutside(address: string): boolean;

  /** The person closes the window; not prevented, it is gone. */
  onClose(request: Preventable, window: Window): void;
  /** The window is gone for good, and whoever holds it forgets it. `lost`: why, where nobody has closed it. */
  onClosed(gone: { readonly lost: PageGone | null }): void;
  /** The person is back at the window. Called often: each focus and each showing. */
  checkForUpdates(): void;
  /** The keys that elsewhere close a window were pressed: here they close a tab of the built-in browser. */
  closeBrowserTab(): void;
  /** The next frame of a tab of the built-in browser, for the interface page to draw. */
  readonly painted: NonNullable<PageOptions['painted']>;
  /** No page shows them any more. May fail; the window logs it. */
  discardTemporaryChats(): Promise<unknown>;
  /** Nobody sees the tabs of the built-in browser any more. They go on for the next window. */
  hideBrowserTabs(): void;
}

/** The one window of the program, with the interface page in it. */
export function createMainWindow(deps: MainWindowDeps): Window {
  const { desktop, location } = deps;
  const window = desktop.openWindow({
    ...emptyWindow(desktop, deps.workArea),
    page: {
      folder: deps.interfaceFolder,
      // The interface's development server only works under its own address.
      origin: location.devUrl ?? RENDERER_ORIGIN,
      ...(location.devUrl && { developmentOrigin: location.devUrl }),
      // All other rules stand in the page's own head, where this one has no effect.
      contentSecurityPolicy: "frame-ancestors 'none'",
      bridge: `${bridge}.exposeBridge`,
      guard: guardNavigation(deps),
      painted: deps.painted,
    },
  });
  window.page.setZoomLevel(boundedZoomLevel(deps.zoomLevel));
  followTheme(window, deps);
  takeCloseKeys(window, deps);
  leaveNothingBehind(window, deps);
  window.onClose((request) => deps.onClose(request, window));
  window.onFocus(deps.checkForUpdates);
  window.onShow(deps.checkForUpdates);
  return window;
}

function followTheme(window: Window, { desktop, workArea }: MainWindowDeps): void {
  const paintStrip = () => paintTitleStrip(window, desktop.theme);
  const stop = desktop.theme.onChanged(() => {
    window.setBackground(emptyWindow(desktop, workArea).background);
    paintStrip();
  });
  window.page.onLoaded(paintStrip);
  window.onClosed(stop);
}

function takeCloseKeys({ page }: Window, { closeBrowserTab }: MainWindowDeps): void {
  const keys: KeyCombination = { code: 'KeyW', [process.platform === 'darwin' ? 'meta' : 'control']: true };
  page.swallowKeys([keys]);
  page.onKey((press) => {
    if (press.type === 'down' && !press.repeat && isPressed(keys, press)) closeBrowserTab();
  });
}

function leaveNothingBehind(window: Window, deps: MainWindowDeps): void {
  const { desktop, logger } = deps;
  const discardChats = () => {
    deps.discardTemporaryChats().catch((error: unknown) => {
      logger.warn(`Temporary chats were not discarded: ${messageOf(error)}`);
    });
  };
  window.page.onLoaded(discardChats);
  let lost: PageGone | null = null;
  const stop = desktop.application.onPageGone((gone) => {
    if (gone.page !== window.page) return;
    lost = gone;
    // What is left of it shows nothing.
    window.destroy();
  });
  window.onClosed(() => {
    stop();
    deps.hideBrowserTabs();
    deps.onClosed({ lost });
    discardChats();
  });
}
