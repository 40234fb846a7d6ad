import { z } from 'zod';
import { AUTH_SIGN_IN_PATH, AUTH_SIGN_OUT_PATH, SET_AUTH_TOKEN_HEADER } from '../../../src/contract/box-requests.ts';
import { SIGN_IN_METHODS_PATH, signInMethodsResponseSchema } from '../../../src/contract/sign-in.ts';
import { WIRE_VERSION } from '../../../src/contract/versions.ts';
import type { Routes } from '../../local-server.ts';
import type { BoxParts } from '../box-parts.ts';
import { ReadyReply, refuse } from '../checked-routes.ts';

const credentialsSchema = z.object({ email: z.string(), password: z.string() });
const meSchema = z.object({
  user: z.object({ id: z.string(), email: z.string(), name: z.string(), role: z.string() }),
  groups: z.array(z.object({ id: z.string(), name: z.string() })),
});

export function accountRoutes({ sessions, routes }: BoxParts): Routes {
  return {
    [`GET ${SIGN_IN_METHODS_PATH}`]: routes.forAnybody({ answer: signInMethodsResponseSchema }, () => ({
      methods: ['password' as const],
    })),
    [`POST ${AUTH_SIGN_IN_PATH}`]: routes.forAnybody({ body: credentialsSchema }, async ({ body }) => {
      const token = await sessions.signIn(body.email, body.password);
      if (!token) return refuse(401, 'invalid_credentials');
      return new ReadyReply({ status: 200, body: {}, headers: { [SET_AUTH_TOKEN_HEADER]: token } });
    }),
    [`POST ${AUTH_SIGN_OUT_PATH}`]: routes.forAnybody({ answer: z.object({}) }, ({ request }) => {
      sessions.signOut(request.headers.authorization);
      return {};
    }),
    [`GET /${WIRE_VERSION}/me`]: routes.forPeople({ answer: meSchema }, ({ person }) => ({ user: person, groups: [] })),
  };
}
