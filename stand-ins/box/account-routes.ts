/*
 * Serves sign-in by password, sign-out and the signed-in person's own data, leaving tokens and
 * passwords to the sessions it is given. A successful sign-in returns its token in a header, with
 * an empty body.
 */
import { z } from 'zod';
import { AUTH_SIGN_IN_PATH, AUTH_SIGN_OUT_PATH, SET_AUTH_TOKEN_HEADER } from '../../src/contract/box-requests.ts';
import { SIGN_IN_METHODS_PATH } from '../../src/contract/sign-in.ts';
import { WIRE_VERSION } from '../../src/contract/versions.ts';
import type { Routes } from '../local-server.ts';
import type { Sessions } from './sessions.ts';

const credentialsSchema = z.object({ email: z.string(), password: z.string() });

export function accountRoutes(sessions: Sessions): Routes {
  return {
    [`GET ${SIGN_IN_METHODS_PATH}`]: () => ({ status: 200, body: { methods: ['password'] } }),
    [`POST ${AUTH_SIGN_IN_PATH}`]: async ({ body }) => {
      // A malformed body is answered with 400 before the sessions are asked; safeParse reports the
      // failure instead of throwing.
      const credentials = credentialsSchema.safeParse(body);
      if (!credentials.success) return { status: 400, body: { error: 'invalid_request' } };
      const token = await sessions.signIn(credentials.data.email, credentials.data.password);
      // One answer for every failed sign-in, so it doesn't say whether the address or the password
      // was wrong.
      if (!token) return { status: 401, body: { error: 'invalid_credentials' } };
      return { status: 200, body: {}, headers: { [SET_AUTH_TOKEN_HEADER]: token } };
    },
    [`POST ${AUTH_SIGN_OUT_PATH}`]: async ({ request }) => {
      await sessions.signOut(request.headers.authorization);
      return { status: 200, body: {} };
    },
    [`GET /${WIRE_VERSION}/me`]: sessions.signedIn(({ id, email, name, role }) => ({
      status: 200,
      body: { user: { id, email, name, role }, groups: [] },
    })),
  };
}
