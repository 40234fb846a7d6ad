/*
 * Covers starting and dropping a connector's connection and submitting its keys, with the
 * session's methods and the browser replaced by local functions. A test feeds in a `BoxReply` and
 * compares the result that comes back, while the mocks of `open` and `put` show whether a call
 * went out and with what.
 */
import { expect, test, vi } from 'vitest';
import type { BoxReply } from '../../shared/box-reply.ts';
import { dropConnection, keyInput, startConnection, submitKey } from './connector-sign-in.ts';

const answered = (status: number, body: unknown): BoxReply => ({ outcome: 'response', status, body });
/**
 * The token stays the same here, so the check for a changed person passes.
 */
const sessionThat = (post: () => Promise<BoxReply>) => ({ post, getToken: () => 'token' });

test.each([
  ['HTTPS://service.example/a b', true],
  ['http://localhost:8080/authorize', true],
  ['http://[::1]/authorize', true],
  ['http://192.168.0.7/authorize', false],
  ['http://localhost.example/authorize', false],
  ['ftp://service.example', false],
  ['javascript:alert(1)', false],
  ['', false],
])('an outside service that signs people in at %j', async (authorizeUrl, opens) => {
  const open = vi.fn(async () => {});
  const session = sessionThat(async () => answered(200, { authorizeUrl, expiresAt: '' }));
  expect(await startConnection({ session, open }, 'crm')).toEqual(
    opens ? { ok: true, expiresAt: null } : { ok: false, code: 'no_authorize_url' },
  );
  // The browser gets the address exactly as the server wrote it, not the normalised form, and only
  // once.
  expect(open.mock.calls).toEqual(opens ? [[authorizeUrl]] : []);
});

// An `error` text becomes the code only if it fits the pattern, which takes one letter plus up to
// 63 more characters. 'Bad gateway' has a capital and a space, and 65 letters are one too many, so
// both fall back to the status, as does a null body.
test.each<[BoxReply, string]>([
  [answered(409, { error: 'oauth_not_configured' }), 'oauth_not_configured'],
  [answered(502, { error: 'Bad gateway' }), 'http_502'],
  [answered(400, { error: 'a'.repeat(65) }), 'http_400'],
  [answered(401, null), 'http_401'],
  [{ outcome: 'no_session' }, 'no_session'],
  [{ outcome: 'unreachable' }, 'unreachable'],
])('a refusal %j', async (reply, code) => {
  const refused = { ok: false, code };
  expect(await startConnection({ session: sessionThat(async () => reply), open: async () => {} }, 'crm')).toEqual(
    refused,
  );
  // The same reply goes through all three functions, since they must report a refusal alike.
  expect(await dropConnection({ remove: async () => reply }, 'crm')).toEqual(refused);
  expect(await submitKey({ put: async () => reply }, { id: 'crm', values: {} })).toEqual(refused);
});

test('a key goes to the connector that it is for, as far as it is text', async () => {
  const put = vi.fn(async () => answered(200, { warning: 'limited_access' }));
  // `port` is a number, so `keyInput` drops it and only `token` is sent below.
  const keys = keyInput({ id: 'a/b', values: { token: 'secret', port: 7 } });
  expect(await submitKey({ put }, keys)).toEqual({ ok: true, warning: 'limited_access' });
  // The slash in the id is escaped to %2F, keeping the id a single path segment.
  expect(put).toHaveBeenCalledWith('/v1/connectors/a%2Fb/connection', { values: { token: 'secret' } }, 60_000);
  // These ids give no usable path, so they are refused before `put`; its call count stays at one.
  for (const id of ['', '..']) {
    expect(await submitKey({ put }, { id, values: {} })).toEqual({ ok: false, code: 'not_found' });
  }
  expect(put).toHaveBeenCalledTimes(1);
});

test('a browser that does not open is told', async () => {
  const session = sessionThat(async () => answered(200, { authorizeUrl: 'https://service.example' }));
  const open = () => Promise.reject(new Error('no browser'));
  expect(await startConnection({ session, open }, 'crm')).toEqual({ ok: false, code: 'browser_refused' });
});

test.each([null, 'of the next person'])('no sign-in opens for who has left meanwhile: now %s', async (token) => {
  const person = { token: 'asking' as string | null };
  // The token changes while the request is under way, between the two reads that `startConnection`
  // compares. Null stands for a sign-out, the other value for somebody else's sign-in.
  const post = async () => {
    person.token = token;
    return answered(200, { authorizeUrl: 'https://service.example' });
  };
  const open = vi.fn(async () => {});
  const session = { post, getToken: () => person.token };
  expect(await startConnection({ session, open }, 'crm')).toEqual({ ok: false, code: 'no_session' });
  expect(open).not.toHaveBeenCalled();
});
