/*
 * Drives the account gate over a test server and checks what it concludes from failed, refused and
 * withdrawn requests. Requests take two ways, the gate's own methods and `askBox`, and both feed
 * one record of whether the server is away. The clock moves only by skipping, so the pause between
 * two announcements passes without waiting.
 */
import { expect, test, vi } from 'vitest';
import { askBox } from '../server/box-fetch.ts';
import type { ServerSession } from '../server/connection/server-session.ts';
import { startTestBox, testSession } from '../server/test-box.ts';
import { skippableClock } from '../time/test-clock.ts';
import { createAccountGate } from './account-gate.ts';

test('the return of the server is noticed by whichever request comes first', async () => {
  const { box, signIn } = await startTestBox();
  const clock = skippableClock();
  const gate = createAccountGate(testSession(await signIn()), clock);
  const onBack = vi.fn<() => void>();
  gate.onServerBack(onBack);
  const byDoor = () => gate.request('me');
  const byAccess = () => askBox(gate, { path: '/v1/me' });
  await byDoor();
  for (const [lost, back] of [
    [byDoor, byAccess],
    [byAccess, byDoor],
  ] as const) {
    // While the 502 lasts, the second way meets it as well, so the server stays away and nothing
    // is told. After `mend` the first good answer ends the absence, and the other way's answer
    // finds nothing left to tell.
    onBack.mockClear();
    const mend = box.fail('GET /v1/me', { status: 502 });
    await lost();
    await back();
    expect(onBack).not.toHaveBeenCalled();
    mend();
    await back();
    await lost();
    expect(onBack).toHaveBeenCalledOnce();
    // Lets the pause begun by this round's announcement run out; otherwise the next round's return
    // would only be noted for later and `onBack` would not be called in time.
    clock.skip(30_000);
  }
});

test('whoever asks anew at each return for what the server keeps refusing does so twice a minute', async () => {
  const { box, signIn } = await startTestBox();
  const clock = skippableClock();
  const gate = createAccountGate(testSession(await signIn()), clock);
  const failAndSucceed = async () => {
    await askBox(gate, { path: '/v1/artifacts' });
    await gate.request('me');
  };
  // The listener causes another loss and return itself. The gate starts its pause before it tells,
  // so this return is only marked as untold instead of calling the listener again without end.
  const onBack = vi.fn<() => void>(() => void failAndSucceed());
  gate.onServerBack(onBack);
  box.fail('GET /v1/artifacts', { status: 429 });
  for (let round = 0; round < 5; round += 1) await failAndSucceed();
  expect(onBack).toHaveBeenCalledTimes(1);
  clock.skip(30_000);
  expect(onBack).toHaveBeenCalledTimes(2);
  // At 30 s the held-back return was told and a new pause began; 59 s is still within it, so the
  // count stays at two.
  clock.skip(29_000);
  expect(onBack).toHaveBeenCalledTimes(2);
});

test('a request that was withdrawn says nothing about the server', async () => {
  const { box, signIn } = await startTestBox();
  const gate = createAccountGate(testSession(await signIn()), skippableClock());
  const onBack = vi.fn<() => void>();
  gate.onServerBack(onBack);
  box.fail('GET /v1/threads', 'silence');
  const path = '/v1/threads';
  const signal = AbortSignal.timeout(50);
  await Promise.all([askBox(gate, { path, signal }), gate.get(path, 10_000, signal)]);
  // A good answer is told as a return only if an earlier one marked the server as away, so silence
  // here shows that neither aborted request did.
  await gate.request('me');
  expect(onBack).not.toHaveBeenCalled();
});

test('whoever is blocked while their chats are read is asked to sign in', async () => {
  const { box, signIn } = await startTestBox();
  const request = vi.fn<ServerSession['request']>(async () => ({ outcome: 'response', status: 401, body: null }));
  const gate = createAccountGate({ ...testSession(await signIn()), request }, skippableClock());
  const mend = box.fail('GET /v1/threads', { status: 401 });
  await askBox(gate, { path: '/v1/threads' });
  // The 401 came by `askBox`, yet the gate asks the session itself for `me`. That call bypasses
  // the gate's own wrapper, so its 401 is not noted and cannot set off another.
  expect(request.mock.calls).toEqual([['me']]);
  mend();
  await askBox(gate, { path: '/v1/threads' });
  expect(request).toHaveBeenCalledOnce();
});
