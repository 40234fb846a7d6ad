/*
 * Checks `isEngineWorkings` on a real folder tree, because links are followed on disk; the
 * platform is passed in, so the case rules of several systems are tried in one run.
 */
import { mkdirSync, mkdtempSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { isEngineWorkings } from './account-paths.ts';

const data = join(mkdtempSync(join(tmpdir(), 'orvanta-workings-')), 'data');
mkdirSync(join(data, 'accounts', 'me', 'engine', 'chats', 'one'), { recursive: true });
// Leads from beside the data folder to an account inside it: `../innocent/engine` is judged as
// `accounts/me/engine`.
symlinkSync(join(data, 'accounts', 'me'), join(data, '..', 'innocent'));

// Both sides are lower-cased for darwin and win32, so `ENGINE` matches there.
test.each([
  ['.', 'linux', true],
  ['engine', 'linux', true],
  ['accounts', 'linux', true],
  ['accounts/me', 'linux', true],
  ['accounts/me/engine', 'linux', true],
  ['../innocent', 'linux', true],
  ['../innocent/engine', 'linux', true],
  ['accounts/me/engine/chats/one', 'linux', false],
  ['accounts/me/browser', 'linux', false],
  ['engine/chats', 'linux', false],
  ['logs', 'linux', false],
  ['..', 'linux', false],
  ['../data-2/engine', 'linux', false],
  ['Accounts/me/Engine', 'linux', false],
  ['Accounts/me/Engine', 'darwin', true],
  ['ENGINE', 'win32', true],
] as const)('%s in the data folder on %s: %s', async (path, platform, expected) => {
  expect(await isEngineWorkings(data, join(data, path), platform)).toBe(expected);
});
