import { APPLICATION_GONE, NO_SESSION_TOKEN } from '../../../shared/token-refusals.ts';
import { type LoopbackEndpoint, TOKEN_SECRET_HEADER } from '../../loopback/loopback-endpoint.ts';

/**
 * The plugin that gives each request to a model the person's session token. It asks for it every time: the token changes
 * while the engine runs, and stands in no file.
 */
export function renderTokenPlugin({ url, secret }: Pick<LoopbackEndpoint, 'url' | 'secret'>): string {
  return `const TOKEN_URL = ${JSON.stringify(url)};
const TOKEN_SECRET = ${JSON.stringify(secret)};
const TOKEN_SECRET_HEADER = ${JSON.stringify(TOKEN_SECRET_HEADER)};

export const OrvantaSessionToken = {
  id: 'orvanta-session-token',
  server: async () => ({
    'chat.headers': async (_input, output) => {
      const response = await fetch(TOKEN_URL, { headers: { [TOKEN_SECRET_HEADER]: TOKEN_SECRET } }).catch(() => {
        throw new Error(${JSON.stringify(APPLICATION_GONE)});
      });
      if (!response.ok) throw new Error('Orvanta token endpoint answered ' + response.status);
      const { token } = await response.json();
      if (typeof token !== 'string' || token === '') {
        throw new Error(${JSON.stringify(NO_SESSION_TOKEN)});
      }
      output.headers.authorization = 'Bearer ' + token;
    },
  }),
};
`;
}
