import type { PageOptions } from '../page.ts';
import type { ProtocolSession } from './protocol.ts';

/** Grants what the page's guard lists; for everything else Chromium answers "denied" without a question. */
export async function setPermissions(browser: ProtocolSession, { origin, guard }: PageOptions): Promise<void> {
  await Promise.all([
    browser.send('Browser.grantPermissions', { origin, permissions: [] }),
    ...guard.permissions.map((name) =>
      browser.send('Browser.setPermission', { origin, permission: { name }, setting: 'granted' }),
    ),
  ]);
}
