import { afterEach, expect, test, vi } from 'vitest';
import { createFakeDesktop } from '../../platform/fake/fake-desktop.ts';
import { BrowserUnavailable } from '../browser/browser-unavailable.ts';
import { createLogger } from '../log/create-logger.ts';
import type { AccountBlock } from './account-block.ts';
import { AccountSeat } from './account-seat.ts';
import { createAccountSeating } from './account-seating.ts';

afterEach(() => void vi.useRealTimers());

function createSeating() {
  const server = { signedIn: true, account: null as string | null };
  const ensureEngine = vi.fn<() => Promise<void>>(async () => {});
  const accounts = new AccountSeat<AccountBlock>({
    identify: async () => server.account,
    build: (userId) =>
      ({
        userId,
        chat: { ensureEngine },
        suspend() {},
        resume() {},
        dispose: async () => {},
      }) as unknown as AccountBlock,
  });
  const opened: string[] = [];
  const app = {
    accounts,
    agentSites: { open: (file: string) => void opened.push(file) },
    bugReports: { drain: async () => {} },
    desktop: createFakeDesktop({ folder: '/data' }),
    logger: createLogger('test', () => {}),
    serverLink: { session: () => ({ state: () => ({ authenticated: server.signedIn }) }) },
  };
  const seating = createAccountSeating(app as never, { identifyPerson() {} });
  return { seating, accounts, server, ensureEngine, opened };
}

test('a signed-in person whom the server could not name is seated later, and the engine started', async () => {
  vi.useFakeTimers();
  const { seating, accounts, server, ensureEngine } = createSeating();
  await Promise.all([seating.seatAccount(), seating.seatAccount()]);
  server.account = 'anna';
  await vi.advanceTimersByTimeAsync(9000);
  expect(accounts.current()).toBeNull();
  await vi.advanceTimersByTimeAsync(1000);
  expect(accounts.current()?.userId).toBe('anna');
  expect(ensureEngine).toHaveBeenCalledOnce();
});

test('leaving the server ends the attempts', async () => {
  vi.useFakeTimers();
  const { seating, accounts, server } = createSeating();
  await seating.seatAccount();
  await seating.leaveServer();
  server.account = 'anna';
  await vi.advanceTimersByTimeAsync(20_000);
  expect(accounts.current()).toBeNull();
});

test('the browser learns whose it is, and never of somebody who has left meanwhile', async () => {
  const { seating, server, opened } = createSeating();
  await expect(seating.currentAccountId()).rejects.toMatchObject({ reason: 'offline' });
  server.signedIn = false;
  await expect(seating.currentAccountId()).rejects.toMatchObject({ reason: 'signed-out' });

  server.account = 'anna';
  const asked = seating.currentAccountId();
  seating.noteSignedOut();
  await expect(asked).rejects.toBeInstanceOf(BrowserUnavailable);
  expect(opened).toEqual([]);
  expect(await seating.currentAccountId()).toBe('anna');
  expect(opened).toEqual(['/data/accounts/anna/browser-agent-sites.json']);
});

test('a clicked task is opened once, and only for its own account', async () => {
  const { seating, server } = createSeating();
  server.account = 'anna';
  await seating.seatAccount();
  seating.askForTask('boris', 'chat-1');
  expect(seating.takeTaskOpen()).toBeNull();
  seating.askForTask('anna', 'chat-2');
  expect([seating.takeTaskOpen(), seating.takeTaskOpen()]).toEqual(['chat-2', null]);
});
