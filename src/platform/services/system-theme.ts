/*
 * Merges the system's darkness and the person's choice into one shown state. News from the system
 * and `setSource` each store their part and then go through `update`, which repaints the open
 * pages and tells the listeners only when the result differs. Pages that open later are painted on
 * arrival.
 */
import type { Application } from '../application/application.ts';
import { createListeners, type Dispose } from '../listeners.ts';
import type { Page } from '../page.ts';
import type { System } from '../system/system.ts';

export type ThemeSource = 'system' | 'light' | 'dark';

export interface Theme {
  /** What pages show now, with the source taken into account. */
  readonly dark: boolean;
  readonly source: ThemeSource;
  setSource(source: ThemeSource): void;
  /** `dark` has changed, by the system or by `setSource`. */
  onChanged(listener: () => void): Dispose;
}

interface WatchedTheme extends Theme {
  /** Settles once the system has told its preference, or has let the start wait long enough. */
  readonly known: Promise<void>;
  dispose: Dispose;
}

const PATIENCE_AT_START_MS = 300;

interface ThemeDeps {
  readonly system: Pick<System, 'watchDarkness'>;
  readonly application: Pick<Application, 'onPage'>;
  readonly openPages: () => Page[];
}

export function createTheme({ system, application, openPages }: ThemeDeps): WatchedTheme {
  const changes = createListeners();
  let source: ThemeSource = 'system';
  let systemDark = false;
  let shownDark = false;

  const paint = (page: Page) => page.setColourScheme(shownDark ? 'dark' : 'light');
  const update = () => {
    // The system's value is kept even while a fixed source hides it, so a return to 'system' shows
    // the latest one.
    const dark = source === 'system' ? systemDark : source === 'dark';
    if (dark === shownDark) return;
    // Set before the pages are painted and the listeners told, because `paint` and the `dark`
    // getter read it.
    shownDark = dark;
    openPages().forEach(paint);
    changes.tell();
  };

  const stopPages = application.onPage(paint);
  // The promise's executor runs at once, so `dispose` finds the real function in place of this
  // empty one.
  let stopSystem: Dispose = () => {};
  const known = new Promise<void>((settle) => {
    // Without an answer `known` settles after 300 ms. A later answer still updates the theme;
    // settling again has no effect.
    const limit = setTimeout(settle, PATIENCE_AT_START_MS);
    stopSystem = system.watchDarkness((dark) => {
      systemDark = dark;
      update();
      clearTimeout(limit);
      settle();
    });
  });

  return {
    known,
    get dark() {
      return shownDark;
    },
    get source() {
      return source;
    },
    setSource(chosen) {
      source = chosen;
      update();
    },
    onChanged: changes.add,
    dispose() {
      stopSystem();
      stopPages();
    },
  };
}
