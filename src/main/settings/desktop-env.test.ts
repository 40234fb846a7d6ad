/*
 * Checks which environment variables `loadDesktopEnv` honours in packaged and development builds,
 * and which addresses of the interface page it turns down.
 */
import { expect, test } from 'vitest';
import { loadDesktopEnv } from './desktop-env.ts';

const environment = {
  ORVANTA_SERVER_URL: 'https://box.example',
  ORVANTA_DEFAULT_SERVER_URL: 'http://127.0.0.1:1',
  ORVANTA_OPENCODE_BIN: '/engine',
  ORVANTA_RENDERER_URL: 'http://LocalHost:5173/index.html',
};

test('only the server can be named from outside to a build for people', () => {
  // The page address comes back as its origin alone: the host in lower case, the port kept and
  // `/index.html` dropped.
  expect(loadDesktopEnv(environment, { packaged: false })).toEqual({
    serverUrl: 'https://box.example',
    defaultServerUrl: 'http://127.0.0.1:1',
    opencodeBin: '/engine',
    rendererDevUrl: 'http://localhost:5173',
  });
  expect(loadDesktopEnv(environment, { packaged: true })).toEqual({ serverUrl: 'https://box.example' });
  const empty = { ORVANTA_SERVER_URL: '', ORVANTA_OPENCODE_BIN: '', ORVANTA_RENDERER_URL: '' };
  // `toEqual` overlooks keys whose value is undefined, so this passes although the result does
  // carry the keys.
  expect(loadDesktopEnv(empty, { packaged: false })).toEqual({});
});

// Each address gets past the checks before the one it names: the last has a loopback host and a
// port and fails only for its credentials.
test.each([
  ['localhost', 'Invalid URL'],
  ['ftp://localhost:1', 'Renderer dev URL must use http or https, got ftp:'],
  ['http://box.example:5173', 'Renderer dev URL must point at loopback, got box.example'],
  ['http://localhost', 'Renderer dev URL must carry an explicit port'],
  ['http://me:word@[::1]:5173', 'Renderer dev URL must not carry credentials'],
])('the interface page is not loaded from %s', (address, message) => {
  // Must be a development build, as a packaged one returns before it looks at this address.
  expect(() => loadDesktopEnv({ ORVANTA_RENDERER_URL: address }, { packaged: false })).toThrow(message);
});
