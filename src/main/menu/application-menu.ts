/*
 * Installs the program's menu and carries out what is chosen in it. A choice goes through act,
 * which either works on a window here, sets the theme, or hands a command to the interface page.
 * rebuild replaces the whole menu whenever the marked theme changes, while popUp opens it at a
 * point that the page suggests and menuPoint makes usable. The main window is asked for afresh at
 * each use, since it may be gone or replaced by then.
 */
import { isJsonObject } from '../../contract/json-object.ts';
import type { Desktop } from '../../platform/desktop.ts';
import type { MenuChoice } from '../../platform/menus/menus.ts';
import type { Window } from '../../platform/window.ts';
import { isMenuCommand, type MenuCommand } from '../../shared/menu-commands.ts';
import { messageOf } from '../../shared/message-of.ts';
import type { ThemeChoice } from '../../shared/theme.ts';
import { fileTrouble } from '../data-folder/file-trouble.ts';
import type { Logger } from '../log/logger.ts';
import type { SettingsStore } from '../settings/settings-store.ts';
import { nextZoomLevel, type ZoomAction } from '../settings/zoom-level.ts';
import { paintTitleStrip } from '../window/title-strip.ts';
import { type MainMenuAction, menuItems, themeOfItem } from './menu-items.ts';

export interface ApplicationMenu {
  /** The menu marks the theme that is chosen now. */
  rebuild(theme: ThemeChoice): void;
  /** Opens the menu over the main window where the page asks for it; any anchor is taken, a bad one is replaced. */
  popUp(anchor: unknown): void;
}

interface ApplicationMenuDeps {
  readonly desktop: Pick<Desktop, 'application' | 'dialogs' | 'menus' | 'theme'>;
  readonly settings: Pick<SettingsStore, 'update'>;
  readonly logger: Logger;
  readonly theme: ThemeChoice;
  readonly platform?: NodeJS.Platform;
  mainWindow(): Window | null;
  setTheme(choice: ThemeChoice): void;
  /** Brings the main window forward and hands the command to its page. */
  deliver(command: MenuCommand): void;
}

export function installApplicationMenu(deps: ApplicationMenuDeps): ApplicationMenu {
  const { desktop, settings, logger, platform = process.platform, mainWindow } = deps;
  const { packaged } = desktop.application;

  // Steps from the level the page has now, not from the stored one. Storing comes last: if the
  // write throws, the window already shows the new zoom, and the handler in rebuild deals with the
  // error.
  const zoom = (action: ZoomAction) => (window: Window) => {
    const zoomLevel = nextZoomLevel(window.page.zoomLevel, action);
    window.page.setZoomLevel(zoomLevel);
    paintTitleStrip(window, desktop.theme);
    settings.update({ zoomLevel });
  };
  const actions: Readonly<Record<MainMenuAction, (window: Window) => void>> = {
    'close-window': (window) => window.close(),
    'zoom-in': zoom('zoom-in'),
    'zoom-out': zoom('zoom-out'),
    'reset-zoom': zoom('reset-zoom'),
  };
  // Own keys only, so an id such as 'toString' is not taken for an action.
  const isMainAction = (id: string): id is MainMenuAction => Object.hasOwn(actions, id);
  const act = ({ id, window }: MenuChoice) => {
    if (isMainAction(id)) {
      // A choice may come without a window; then the main one is used, and with neither nothing
      // happens.
      const target = window ?? mainWindow();
      if (target) actions[id](target);
      return;
    }
    // An id that is neither a theme nor a command falls through without effect.
    const theme = themeOfItem(id);
    if (theme) deps.setTheme(theme);
    else if (isMenuCommand(id)) deps.deliver(id);
  };

  const tellUnsaved = (detail: string) => {
    const window = mainWindow();
    const message = 'Настройка не сохранилась';
    // The message is not awaited, so its failure is caught here and logged. Without a main window
    // the dialog is shown on its own.
    desktop.dialogs
      .message({ kind: 'error', title: 'Orvanta', message, detail, buttons: ['Закрыть'], ...(window && { window }) })
      .catch((error: unknown) => logger.warn(`A message was not shown: ${messageOf(error)}`));
  };
  const rebuild = (theme: ThemeChoice) => {
    // The mark is part of the items, so a new theme needs a new menu. Every failure of a choice is
    // logged, but the person is told only when fileTrouble finds something to say about it.
    desktop.menus.setApplicationMenu(menuItems({ packaged, platform, theme }), (choice) => {
      try {
        act(choice);
      } catch (error) {
        logger.warn(`Menu item "${choice.id}" failed: ${messageOf(error)}`);
        const trouble = fileTrouble(error);
        if (trouble) tellUnsaved(trouble);
      }
    });
  };
  const popUp = (anchor: unknown) => {
    const window = mainWindow();
    if (window) desktop.menus.popUpApplicationMenu(window, menuPoint(anchor));
  };

  rebuild(deps.theme);
  desktop.application.onPage((page) => {
    const openAtButton = (anchor: unknown) => {
      // Compared when the answer arrives, not when Alt was tapped: a page that is no longer the
      // main window's by then opens nothing.
      if (page === mainWindow()?.page) popUp(anchor);
    };
    // The same function takes the answer and the error. An error is no anchor, so the menu opens
    // at the fallback, and the rejection does not stay unhandled.
    page.onAltTap(() => void page.evaluate(BUTTON_CORNER).then(openAtButton, openAtButton));
  });
  return { rebuild, popUp };
}

/** Where the interface page has its menu button. */
const FALLBACK = { left: 8, bottom: 48 };
/**
 * Upper limit for either coordinate: 50 000 from the page becomes 20 000.
 */
const FURTHEST = 20_000;

/** Asks the page for the lower left corner of its menu button. */
const BUTTON_CORNER = `(() => {
  const button = document.querySelector('[data-app-menu-button]');
  if (!button) return null;
  const { left, bottom } = button.getBoundingClientRect();
  return { left, bottom };
})()`;

/** Where the menu opens, in page pixels, for whatever the page said. */
function menuPoint(anchor: unknown): { x: number; y: number } {
  // The anchor is taken or replaced as a whole; a good left is not combined with the fallback's
  // bottom.
  const { left, bottom } = isAnchor(anchor) ? anchor : FALLBACK;
  return { x: pixel(left), y: pixel(bottom) };
}

function isAnchor(value: unknown): value is typeof FALLBACK {
  // Number.isFinite converts nothing, so the string '10' is refused along with NaN and the
  // infinities.
  return isJsonObject(value) && Number.isFinite(value.left) && Number.isFinite(value.bottom);
}

function pixel(length: number): number {
  // Clamps first, then rounds: 10.4 gives 10 and -3 gives 0.
  return Math.round(Math.max(0, Math.min(length, FURTHEST)));
}
