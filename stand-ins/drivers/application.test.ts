/*
 * Checks that quitting an application waits for a task that is still running on one of its
 * documents.
 */
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { createApplication } from './application.ts';
import type { DriverKind } from './driver-kind.ts';

const NOTEPAD: DriverKind = {
  type: 'Notepad',
  profile: 'document',
  capabilities: [],
  extension: '.txt',
  open: async () => ({ person: {}, answer: async () => null }),
};

test('an application that quits finishes its save first', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'notepad-'));
  writeFileSync(join(folder, 'заметка.txt'), '');
  // The folder holds no endpoint file, so the application stays unconnected and opening doesn't
  // wait for a hub.
  const notepad = createApplication({ kind: NOTEPAD, version: '', folder, say() {} });
  const key = await notepad.open(join(folder, 'заметка.txt'));
  let saved = false;
  // Not awaited, so that the task is still pausing when quit is called.
  void notepad.use(key, async () => {
    await pause(50);
    saved = true;
  });
  await notepad.quit();
  expect(saved).toBe(true);
});
