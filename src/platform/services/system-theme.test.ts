/*
 * Drives the theme through captured listeners: `systemTurns` plays a change of the system's
 * preference, `openPage` the arrival of a page. Each page records the schemes it is given, which
 * shows the order and number of paints.
 */
import { expect, test, vi } from 'vitest';
import type { Page } from '../page.ts';
import { createTheme } from './system-theme.ts';

test('pages of now and later follow the system until the person decides otherwise', async () => {
  let systemTurns = (_dark: boolean) => {};
  let openPage = (_page: Page) => {};
  const pages: Page[] = [];
  const theme = createTheme({
    system: {
      watchDarkness(listener) {
        systemTurns = listener;
        return () => {};
      },
    },
    application: {
      onPage(listener) {
        openPage = listener;
        return () => {};
      },
    },
    openPages: () => pages,
  });
  const open = () => {
    const shown: unknown[] = [];
    const page = { setColourScheme: (scheme: unknown) => shown.push(scheme) } as unknown as Page;
    pages.push(page);
    openPage(page);
    return shown;
  };
  const changed = vi.fn();
  theme.onChanged(changed);

  const early = open();
  systemTurns(true);
  await theme.known;
  const late = open();
  theme.setSource('dark');
  systemTurns(false);
  // Still one call: choosing 'dark' on a dark system changes nothing that is shown, and a fixed
  // source ignores the system's turn to light.
  expect(changed).toHaveBeenCalledTimes(1);
  theme.setSource('system');
  expect(changed).toHaveBeenCalledTimes(2);
  expect(theme.dark).toBe(false);
  expect(early).toEqual(['light', 'dark', 'light']);
  expect(late).toEqual(['dark', 'light']);
});
