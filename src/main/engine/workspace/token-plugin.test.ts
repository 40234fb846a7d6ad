import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, test } from 'vitest';
import { serve, type TestAnswer } from '../../server/test-server.ts';
import { temporaryFolder } from '../test-engine.ts';
import { renderTokenPlugin } from './token-plugin.ts';

interface Hooks {
  'chat.headers'(input: object, output: { headers: Record<string, string> }): Promise<void>;
}

async function loadPlugin(source: string): Promise<Hooks> {
  const file = join(temporaryFolder(), 'plugin.mjs');
  writeFileSync(file, source);
  const { OrvantaSessionToken } = await import(pathToFileURL(file).href);
  return OrvantaSessionToken.server();
}

test('each request to a model carries the token of that moment, or is not sent', async () => {
  const answers: TestAnswer[] = [
    { body: { token: 'first' } },
    { body: { token: 'second' } },
    { body: { token: null } },
    { body: { token: '' } },
    { status: 500 },
  ];
  const { address, seen } = await serve(() => answers[seen.length - 1] ?? {});
  const secret = 'with "quotes" and \\';
  const hooks = await loadPlugin(renderTokenPlugin({ url: `${address.origin}/token`, secret }));
  const headersOfNextRequest = async () => {
    const output = { headers: { authorization: 'Bearer old', accept: 'text/event-stream' } };
    await hooks['chat.headers']({}, output);
    return output.headers;
  };

  expect(await headersOfNextRequest()).toEqual({ authorization: 'Bearer first', accept: 'text/event-stream' });
  expect(await headersOfNextRequest()).toMatchObject({ authorization: 'Bearer second' });
  await expect(headersOfNextRequest()).rejects.toThrow('Orvanta has no session token; sign in again');
  await expect(headersOfNextRequest()).rejects.toThrow('Orvanta has no session token; sign in again');
  await expect(headersOfNextRequest()).rejects.toThrow('Orvanta token endpoint answered 500');
  const orphan = await loadPlugin(renderTokenPlugin({ url: 'http://127.0.0.1:1/token', secret }));
  await expect(orphan['chat.headers']({}, { headers: {} })).rejects.toThrow('Orvanta has ended');
  expect(seen[0]).toMatchObject({ line: 'GET /token', headers: { 'x-orvanta-token-secret': secret } });
});
