/*
 * Checks that only a stored 'auto' is read back as such; a damaged entry, a missing one and no
 * chat at all give 'ask-edits'.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { readStoredMode, storeMode } from './permission-mode.ts';

test('a chat works without asking only where the person has chosen so', () => {
  const stored = new Map([['orvanta.permission-mode.damaged', '']]);
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  });
  // Takes the stub away even when an expectation fails.
  onTestFinished(() => void vi.unstubAllGlobals());
  storeMode('chosen', 'auto');
  expect(['chosen', 'damaged', 'unknown', null].map(readStoredMode)).toEqual([
    'auto',
    'ask-edits',
    'ask-edits',
    'ask-edits',
  ]);
});
