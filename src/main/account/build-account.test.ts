import { mkdirSync, mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createFakeDesktop } from '../../platform/fake/fake-desktop.ts';
import { createLogger } from '../log/create-logger.ts';
import { createSettingsStore } from '../settings/settings-store.ts';
import { buildAccountBlock } from './build-account.ts';

test('settings that can not be written keep nobody from their account', () => {
  const folder = mkdtempSync(join(tmpdir(), 'orvanta-account-'));
  const file = join(folder, 'settings.json');
  mkdirSync(file);
  const logger = createLogger('test', () => {});
  const app = {
    desktop: createFakeDesktop({ folder }),
    logger,
    serverLink: { session: () => ({ address: () => ({ origin: 'https://orvanta.example' }), getToken: () => null }) },
    settings: createSettingsStore({ file, logger }),
  };
  const identity = { id: 'device', platform: 'linux' };
  const person = { home: null, temp: [], platform: 'linux', programData: null };
  const device = { identity, person, hostNames: () => [], engineStart: () => ({}), engineOutput: logger };
  const program = { device, reporting: { accountSeated() {}, refreshConfig() {} } };
  expect(buildAccountBlock(app as never, program as never, 'anna')).toMatchObject({
    userId: 'anna',
    paths: { forks: join(folder, 'accounts', 'anna', 'forks.json') },
  });
});
