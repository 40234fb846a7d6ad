/*
 * Puts the same question, whose session this is, with various tokens and server replies against
 * one settings file. The order matters: the answer with status 200 notes the owner that the later
 * steps fall back on.
 */
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { BoxReply } from '../../shared/box-reply.ts';
import { temporaryFolder } from '../engine/test-engine.ts';
import { createTestLog } from '../server/test-log.ts';
import { createSettingsStore } from '../settings/settings-store.ts';
import { identifyOwner } from './session-owner.ts';

const answered = (status: number, body: unknown = null): BoxReply => ({ outcome: 'response', status, body });

test('without the server, a session belongs to whom it was last named for, and to nobody else', async () => {
  const { logger } = createTestLog();
  const settings = createSettingsStore({ file: join(temporaryFolder(), 'settings.json'), logger });
  const ask = (token: string | null, reply: Promise<BoxReply>) =>
    identifyOwner({ getToken: () => token, request: () => reply }, settings, logger);

  // No connection and a 502 both count as the server being away.
  const away: readonly BoxReply[] = [{ outcome: 'unreachable' }, answered(502)];
  for (const reply of away) expect(await ask('of anna', Promise.resolve(reply))).toBeNull();
  expect(await ask('of anna', Promise.resolve(answered(200, { user: { id: 'anna' } })))).toBe('anna');
  for (const reply of away) expect(await ask('of anna', Promise.resolve(reply))).toBe('anna');
  // The note was made for another token, or there is no token at all, so it doesn't apply.
  for (const token of ['of boris', null]) expect(await ask(token, Promise.resolve(away[0]!))).toBeNull();
  // A 401 is an answer from the server, so the noted owner must not stand in for it.
  expect(await ask('of anna', Promise.resolve(answered(401)))).toBeNull();

  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // This request never settles. As an owner is noted, the wait has to end by itself within five
  // seconds.
  const silent = ask('of anna', new Promise(() => {}));
  await vi.advanceTimersByTimeAsync(5000);
  expect(await silent).toBe('anna');
});
