import type { DrawnItem, Point } from '../drawing/drawn-menu.ts';
import type { Look } from '../drawing/window-look.ts';
import menuLayer from '../page/menu/menu-layer.ts?script';
import type { Page } from '../page.ts';

/** The number of the chosen item; null when none was chosen or the page went away. */
export async function drawMenu(
  page: Page,
  items: readonly DrawnItem[],
  point: Point,
  look: Look,
): Promise<number | null> {
  const request = JSON.stringify({ items, point, look });
  const choice = await page
    .evaluate(`(globalThis.menuLayer ??= ${menuLayer}).showMenu(${request}, pageGuard.takeTypedAhead())`)
    .catch(() => null);
  return typeof choice === 'number' ? choice : null;
}

export function closeMenu(page: Page) {
  // What is pressed from now on is the page's again.
  page.evaluate('globalThis.menuLayer?.closeMenu(); void pageGuard.takeTypedAhead()').catch(() => {});
}
