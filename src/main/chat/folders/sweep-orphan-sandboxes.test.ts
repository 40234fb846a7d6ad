/*
 * Runs the sweep over real folders with a stubbed engine listing and compares what is left on
 * disk. The stub answers every request with the same sessions, so the two cases differ only in
 * whether the engine names any chat.
 */
import { mkdirSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { success } from '../../../shared/result.ts';
import { temporaryFolder } from '../../engine/test-engine.ts';
import { createTestLog } from '../../server/test-log.ts';
import type { EngineRequests } from '../engine-requests.ts';
import { createKnownChats } from '../sessions/known-chats.ts';
import { sweepOrphanSandboxes } from './sweep-orphan-sandboxes.ts';

test.each([
  ['knows its chats: the others’ folders go', ['held'], ['held']],
  ['has lost them all: what people got from them stays', [], ['filled', 'held']],
])('the engine %s', async (_, listed, left) => {
  const chatsRoot = temporaryFolder();
  // One folder is empty and two have contents, because with no sessions listed the sweep uses a
  // plain rmdir, which fails on a filled folder.
  for (const path of ['empty', 'filled/report', 'held/report']) mkdirSync(join(chatsRoot, path), { recursive: true });
  const sessions = listed.map((id) => ({ id, directory: join(chatsRoot, id) }));
  const requests = { ask: async () => success(sessions) } as unknown as EngineRequests;
  await sweepOrphanSandboxes({ requests, knownChats: createKnownChats(), chatsRoot, logger: createTestLog().logger });
  expect(readdirSync(chatsRoot)).toEqual(left);
});
