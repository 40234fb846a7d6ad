import { expect, test, vi } from 'vitest';
import { askBox } from '../server/box-fetch.ts';
import type { ServerSession } from '../server/connection/server-session.ts';
import { startTestBox, testSession } from '../server/test-box.ts';
import { createAccountGate } from './account-gate.ts';

test('the return of the server is noticed by whichever request comes first', async () => {
  const { box, signIn } = await startTestBox();
  const gate = createAccountGate(testSession(await signIn()));
  const onBack = vi.fn<() => void>();
  gate.onServerBack(onBack);
  const byDoor = () => gate.request('me');
  const byAccess = () => askBox(gate, { path: '/v1/me' });
  await byDoor();
  for (const [lost, back] of [
    [byDoor, byAccess],
    [byAccess, byDoor],
  ] as const) {
    onBack.mockClear();
    const mend = box.fail('GET /v1/me', { status: 502 });
    await lost();
    await back();
    expect(onBack).not.toHaveBeenCalled();
    mend();
    await back();
    await lost();
    expect(onBack).toHaveBeenCalledOnce();
  }
});

test('whoever is blocked while their chats are read is asked to sign in', async () => {
  const { box, signIn } = await startTestBox();
  const request = vi.fn<ServerSession['request']>(async () => ({ outcome: 'response', status: 401, body: null }));
  const gate = createAccountGate({ ...testSession(await signIn()), request });
  const mend = box.fail('GET /v1/threads', { status: 401 });
  await askBox(gate, { path: '/v1/threads' });
  expect(request.mock.calls).toEqual([['me']]);
  mend();
  await askBox(gate, { path: '/v1/threads' });
  expect(request).toHaveBeenCalledOnce();
});
