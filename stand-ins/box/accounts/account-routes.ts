/*
 * Serves the sign-in methods, password sign-in, sign-out and the signed-in person's own data, and
 * adds the routes of the browser login. The password check yields an outcome, which is turned into
 * a refusal, a wait or a new session whose token travels in a header.
 */
import { z } from 'zod';
import {
  AUTH_SIGN_IN_PATH,
  AUTH_SIGN_OUT_PATH,
  RETRY_AFTER_HEADER,
  SET_AUTH_TOKEN_HEADER,
} from '../../../src/contract/box-requests.ts';
import { GROUP_LEVELS } from '../../../src/contract/groups.ts';
import { SIGN_IN_METHODS_PATH, signInMethodsResponseSchema } from '../../../src/contract/sign-in.ts';
import { WIRE_VERSION } from '../../../src/contract/versions.ts';
import type { Routes } from '../../local-server.ts';
import type { BoxParts } from '../box-parts.ts';
import { ReadyReply, refuse } from '../checked-routes.ts';
import { groupsOf } from '../groups/membership.ts';
import { loginRoutes } from './login-routes.ts';
import { createCredentialCheck } from './password.ts';
import { ROLES } from './sessions.ts';

const credentialsSchema = z.object({ email: z.string(), password: z.string() });
const meSchema = z.object({
  user: z.object({ id: z.string(), email: z.string(), name: z.string(), role: z.enum(ROLES) }),
  groups: z.array(z.object({ id: z.string(), name: z.string(), level: z.enum(GROUP_LEVELS) })),
});

export function accountRoutes(parts: BoxParts): Routes {
  const { database, sessions, routes, settings } = parts;
  // Made once and handed to loginRoutes as well, so both ways of signing in share whatever the
  // check remembers between calls.
  const check = createCredentialCheck(database);
  return {
    [`GET ${SIGN_IN_METHODS_PATH}`]: routes.forAnybody({ answer: signInMethodsResponseSchema }, () => ({
      methods: settings.browserSignIn ? ['password', 'yandex'] : ['password'],
    })),
    [`POST ${AUTH_SIGN_IN_PATH}`]: routes.forAnybody({ body: credentialsSchema }, async ({ body }) => {
      const checked = await check(body.email, body.password);
      if (checked.outcome === 'wrong') return refuse(401, 'invalid_credentials');
      if (checked.outcome === 'too_many') {
        const headers = { [RETRY_AFTER_HEADER]: String(checked.retryAfterSeconds) };
        // Built by hand because the client needs a header with the seconds to wait; header values
        // are text, hence the String above.
        return new ReadyReply({ status: 429, body: { error: 'rate_limited' }, headers });
      }
      // Reached only after the password has fitted, so a wrong password for a banned account still
      // gets the plain 401. No session is begun for a banned person.
      if (checked.banned) return refuse(403, 'sign_in_refused');
      const headers = { [SET_AUTH_TOKEN_HEADER]: sessions.begin(checked.personId) };
      return new ReadyReply({ status: 200, body: {}, headers });
    }),
    [`POST ${AUTH_SIGN_OUT_PATH}`]: routes.forAnybody({ answer: z.object({}) }, ({ request }) => {
      sessions.end(request.headers.authorization);
      return {};
    }),
    ...loginRoutes(parts, check),
    [`GET /${WIRE_VERSION}/me`]: routes.forPeople({ answer: meSchema }, ({ person }) => ({
      user: person,
      groups: groupsOf(database, person.id),
    })),
  };
}
