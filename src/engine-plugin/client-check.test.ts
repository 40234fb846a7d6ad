/*
 * Checks when checkClient complains: not while its questions get the expected answers in the end,
 * but once when they don't. RETRY_MS of 1 ms keeps the three attempts short enough to wait for.
 */
import { expect, it, vi } from 'vitest';
import { checkClient } from './client-check.ts';
import type { EngineClient } from './engine-conversations.ts';
import { testHost } from './test-host.ts';

const created = { type: 'session.created', properties: { info: { id: 'chat' } } };
const RETRY_MS = 1;

/** Of an engine that wants the session's id elsewhere. */
const clientWith = (get: (request: { readonly path?: { readonly id: string } }) => object) =>
  ({ session: { get } }) as unknown as EngineClient;

it('says nothing of a client that understands, nor of one that was busy at first', async () => {
  const { host } = await testHost();
  const { get } = host.client.session;
  // Three calls: the made-up id meets the 503, the event asks for "chat", and the made-up id is
  // asked again. A fourth would mean a wrong answer.
  const busy = vi.fn(get).mockResolvedValueOnce({ error: 'busy', response: { status: 503 } });
  const complain = vi.fn();
  const check = checkClient({ session: { ...host.client.session, get: busy } }, complain, RETRY_MS);
  check.noteEvent(created);
  await vi.waitFor(() => expect(busy).toHaveBeenCalledTimes(3));
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(complain).not.toHaveBeenCalled();
});

it('tells before any chat is there that a client takes other questions', async () => {
  const complain = vi.fn();
  // The request carries sessionID and no path, so reading path.id throws on each attempt and the
  // made-up id is never reported absent.
  checkClient(
    clientWith(({ path }) => ({ data: path!.id })),
    complain,
    RETRY_MS,
  );
  await vi.waitFor(() => expect(complain).toHaveBeenCalledOnce());
});

it('tells it with the first chat where the client finds nothing, whatever it is asked', async () => {
  const complain = vi.fn();
  const client = clientWith(async () => ({ error: 'not found', response: { status: 404 } }));
  const check = checkClient(client, complain, RETRY_MS);
  // A 404 is just what the made-up id should get, so silence is right until a real chat is asked
  // for.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(complain).not.toHaveBeenCalled();
  check.noteEvent(created);
  await vi.waitFor(() => expect(complain).toHaveBeenCalledOnce());
});
