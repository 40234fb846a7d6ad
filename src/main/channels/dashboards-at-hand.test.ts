/*
 * Checks the way to the kept dashboards when no account can be seated. The test first identifies
 * the owner while the server answers and keeps one snapshot in that owner's folder. Then the
 * server goes away, and dashboardsAtHand must find the same owner through the settings.
 */
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { AccountUnknown } from '../account/account-seat.ts';
import { identifyOwner } from '../account/session-owner.ts';
import type { App } from '../app.ts';
import { openSnapshotFolder } from '../dashboards/snapshot-folder.ts';
import { accountPaths } from '../data-folder/account-paths.ts';
import { temporaryFolder } from '../engine/test-engine.ts';
import { createTestLog } from '../server/test-log.ts';
import { createSettingsStore } from '../settings/settings-store.ts';
import { dashboardsAtHand } from './dashboards-at-hand.ts';

const SALES = '6f1c9a52-3a0e-4c55-9b1e-0d6a3c1f7e21';
const spec = { title: 'Продажи' };
const version = { id: 'v1', n: 1, parent: null, label: null, threadId: null, createdAtMs: 1, spec };

test('started without the server, the program shows the kept dashboards to the person of the session only', async () => {
  const data = temporaryFolder();
  const { logger } = createTestLog();
  const settings = createSettingsStore({ file: join(data, 'settings.json'), logger });
  // Mutable on purpose: the session below reads both members at each call, so changing them
  // switches the person or the connection.
  const server = { token: 'of anna' as string | null, isAway: false };
  const session = {
    address: () => ({ origin: 'http://127.0.0.1:9' }),
    getToken: () => server.token,
    state: () => ({ authenticated: server.token !== null }) as never,
    request: async () =>
      server.isAway
        ? { outcome: 'unreachable' as const }
        : { outcome: 'response' as const, status: 200, body: { user: { id: 'anna' } } },
  };
  // This call has to come first: it notes in the settings whose token this is, which the later
  // steps rely on.
  expect(await identifyOwner(session, settings, logger)).toBe('anna');
  await openSnapshotFolder(accountPaths(data, 'anna', null).dashboardSnapshots).keep(SALES, version);

  server.isAway = true;
  // With the server away the owner isn't confirmed, yet the earlier note must survive.
  expect(await identifyOwner(session, settings, logger)).toBeNull();
  // The rejected account is what sends dashboardsAtHand to the snapshots.
  const app = {
    accounts: { ready: () => Promise.reject(new AccountUnknown()) },
    desktop: { application: { paths: { data } } },
    serverLink: { session: () => session },
    settings,
    logger,
  } as unknown as App;
  const dashboards = await dashboardsAtHand(app);
  expect(await dashboards.list()).toMatchObject({ ok: true, offline: true, value: [{ id: SALES, title: 'Продажи' }] });
  expect(await dashboards.version(SALES, 1)).toEqual({ ok: true, offline: true, value: version });

  // The loop assigns to server.token itself: first a token without a noted owner, then none.
  // Neither may open anna's snapshots.
  for (server.token of ['of boris', null]) await expect(dashboardsAtHand(app)).rejects.toBeInstanceOf(AccountUnknown);
});
