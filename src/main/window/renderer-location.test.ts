/*
 * Checks which frame addresses count as the interface's own, with and without a development
 * server. Each row is tried both as a top frame and as a nested one.
 */
import { expect, test } from 'vitest';
import { isOwnRendererFrame, rendererLocation } from './renderer-location.ts';

const DEVELOPMENT = 'http://localhost:5173';

// Without a server only the fragment may differ from the page's address; with one, any path on its
// origin passes, but a user name or another port doesn't.
test.each([
  ['https://orvanta.app/', undefined, true],
  ['https://orvanta.app/#part', undefined, true],
  ['https://orvanta.app/?x', undefined, false],
  ['https://orvanta.app/other.html', undefined, false],
  ['https://me@orvanta.app/', undefined, false],
  ['http://orvanta.app/', undefined, false],
  ['', undefined, false],
  [`${DEVELOPMENT}/settings?x#y`, DEVELOPMENT, true],
  ['http://me@localhost:5173/', DEVELOPMENT, false],
  ['http://localhost:5174/', DEVELOPMENT, false],
  ['https://orvanta.app/', DEVELOPMENT, false],
])('a message from %s (development server: %s) is trusted: %s', (frameAddress, devUrl, trusted) => {
  const location = rendererLocation(devUrl);
  expect(isOwnRendererFrame({ topFrame: true, frameAddress }, location)).toBe(trusted);
  expect(isOwnRendererFrame({ topFrame: false, frameAddress }, location)).toBe(false);
});
