import { z } from 'zod';
import { AUTH_SIGN_IN_PATH, AUTH_SIGN_OUT_PATH, SET_AUTH_TOKEN_HEADER } from '../../src/contract/box-requests.ts';
import { SIGN_IN_METHODS_PATH } from '../../src/contract/sign-in.ts';
import { CONTRACT_VERSION, WIRE_VERSION } from '../../src/contract/versions.ts';
import { type Call, type LocalServer, type Reply, startLocalServer } from '../local-server.ts';
import type { BoxFolder, User } from './box-data.ts';
import { createSessions } from './sessions.ts';

export const HEALTH_PATH = '/healthz';

const credentialsSchema = z.object({ email: z.string(), password: z.string() });

const MODELS = [
  {
    id: 'practice',
    name: 'Пробная модель',
    description: 'Отвечает на этом компьютере по простым правилам',
    acceptsImage: false,
    acceptsPdf: false,
    capabilitiesVerifiedAt: null,
    contextWindow: 128_000,
    maxOutputTokens: 16_000,
  },
];

export function startBoxServer(folder: BoxFolder, port: number): Promise<LocalServer> {
  const sessions = createSessions(folder);
  const signedIn = (answer: (user: User) => Reply) => {
    return ({ request }: Call): Reply => {
      const user = sessions.userOf(request.headers.authorization);
      return user ? answer(user) : { status: 401, body: { error: 'unauthorized' } };
    };
  };

  return startLocalServer({
    port,
    routes: {
      [`GET ${HEALTH_PATH}`]: () => ({ status: 200, body: { contract: CONTRACT_VERSION, box: folder.data().id } }),
      [`GET ${SIGN_IN_METHODS_PATH}`]: () => ({ status: 200, body: { methods: ['password'] } }),
      [`POST ${AUTH_SIGN_IN_PATH}`]: async ({ body }) => {
        const credentials = credentialsSchema.safeParse(body);
        if (!credentials.success) return { status: 400, body: { error: 'invalid_request' } };
        const token = await sessions.signIn(credentials.data.email, credentials.data.password);
        if (!token) return { status: 401, body: { error: 'invalid_credentials' } };
        return { status: 200, body: {}, headers: { [SET_AUTH_TOKEN_HEADER]: token } };
      },
      [`POST ${AUTH_SIGN_OUT_PATH}`]: async ({ request }) => {
        await sessions.signOut(request.headers.authorization);
        return { status: 200, body: {} };
      },
      [`GET /${WIRE_VERSION}/me`]: signedIn(({ id, email, name, role }) => ({
        status: 200,
        body: { user: { id, email, name, role }, groups: [] },
      })),
      [`GET /${WIRE_VERSION}/models`]: signedIn(() => ({ status: 200, body: { models: MODELS } })),
    },
  });
}
