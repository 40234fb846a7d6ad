import { mkdirSync, mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createFakeDesktop } from '../../platform/fake/fake-desktop.ts';
import { createLogger } from '../log/create-logger.ts';
import { createSettingsStore } from '../settings/settings-store.ts';
import { buildAccount } from './build-account.ts';

test('settings that can not be written keep nobody from their account', () => {
  const folder = mkdtempSync(join(tmpdir(), 'orvanta-account-'));
  const file = join(folder, 'settings.json');
  // A directory takes the place of the settings file, so writing a file under that name fails
  // whatever rights the test runs with.
  mkdirSync(file);
  const logger = createLogger('test', () => {});
  const account = buildAccount({
    userId: 'anna',
    device: {
      identity: { id: 'device', platform: 'linux' },
      person: { home: null, temp: [], platform: 'linux', programData: null },
      hostNames: () => [],
      hub: {} as never,
      engineStart: () => ({}) as never,
      engineOutput: logger,
    },
    application: createFakeDesktop({ folder }).application,
    settings: createSettingsStore({ file, logger }),
    session: { address: () => ({ origin: 'https://orvanta.example' }), getToken: () => null } as never,
    agentTabs: {} as never,
    notices: () => ({ agentSites() {} }) as never,
    logger,
  });
  // Getting this far shows that the failed write wasn't thrown. The path shows that the account's
  // files lie in a folder named after the user.
  expect(account).toMatchObject({ userId: 'anna', paths: { forks: join(folder, 'accounts', 'anna', 'forks.json') } });
});
