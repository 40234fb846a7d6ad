/*
 * Compares pinning 200 chats one at a time with unpinning them in a single call, by requests sent
 * and by time. It starts a practice server in a temporary folder, signs in with the first account
 * printed there, and sends the edits through the program's own patch queue. The queue's sender is
 * wrapped so that requests can be counted on their way out.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { BoxAccess } from '../src/main/server/box-fetch.ts';
import { signInByPassword } from '../src/main/server/connection/sign-in-requests.ts';
import { boxThreadWriter } from '../src/main/server/threads/box-threads.ts';
import { mirrorChats } from '../src/main/server/threads/test-chats.ts';
import { ThreadLedgerStore } from '../src/main/server/threads/thread-ledger-store.ts';
import { ThreadPatchQueue } from '../src/main/server/threads/thread-patch-queue.ts';
import { createLanes } from '../src/shared/lanes.ts';
import type { PrintedAccount } from '../stand-ins/box/accounts/first-accounts.ts';
import { serveBox } from '../stand-ins/box/serve-box.ts';
import { type Figure, medianAndSpread } from './figure.ts';

const ROUNDS = 7;
const CHATS = Array.from({ length: 200 }, (_, chat) => `chat-${chat}`);

/** Edits of 200 chats made one after another, as ratios to the same edits made at once. */
export async function benchChatEdits(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'orvanta-bench-'));
  let accounts: readonly PrintedAccount[] = [];
  const box = await serveBox({
    data: join(folder, 'box'),
    examples: false,
    // The accounts must have arrived here by the time serveBox resolves, because signing in comes
    // next.
    onAddress(_, printed) {
      accounts = printed;
    },
  });
  const access = await signIn(box.origin, accounts);
  await mirrorChats(access, CHATS);

  let requests = 0;
  const queue = openQueue(access, join(folder, 'thread-ledger.json'), () => {
    requests += 1;
  });
  // The counter is shared with the queue's callback and reset here, so two measurements must never
  // overlap. It is read only after the edit has finished.
  const measure = async (edit: () => Promise<unknown>) => {
    requests = 0;
    const started = performance.now();
    await edit();
    return { milliseconds: performance.now() - started, requests };
  };
  const requestRatios: number[] = [];
  const timeRatios: number[] = [];
  // The first round only warms the code up.
  for (let round = -1; round < ROUNDS; round += 1) {
    // This pass pins and the next one unpins, so each finds the chats in the opposite state and no
    // edit is without effect.
    const oneByOne = await measure(async () => {
      for (const id of CHATS) await queue.patch(id, { pinned: true });
    });
    const atOnce = await measure(() => queue.patchMany(CHATS, { pinned: false }));
    if (round < 0) continue;
    // 200 requests against 4 would give 50.
    requestRatios.push(oneByOne.requests / atOnce.requests);
    timeRatios.push(oneByOne.milliseconds / atOnce.milliseconds);
  }

  await box.close();
  rmSync(folder, { recursive: true, force: true });
  return [
    { name: 'edits one by one / at once: requests', ...medianAndSpread(requestRatios) },
    { name: 'edits one by one / at once: time', ...medianAndSpread(timeRatios) },
  ];
}

async function signIn(origin: string, [account]: readonly PrintedAccount[]): Promise<BoxAccess> {
  const address = { origin };
  const { email = '', password = '' } = account ?? {};
  const attempt = await signInByPassword(address, { email, password });
  // Stops the benchmark here, with the server's reason, instead of timing edits that nobody is
  // signed in for.
  if (!attempt.ok) throw new Error(attempt.message);
  return { address, getToken: () => attempt.token };
}

function openQueue(access: BoxAccess, file: string, onRequest: () => void): ThreadPatchQueue {
  const logger = { info() {}, warn: console.warn, error: console.error };
  const ledger = new ThreadLedgerStore(file, logger);
  // The same ledger also tells the queue which chats are present, so all of them are confirmed
  // before the queue is made.
  for (const id of CHATS) ledger.confirm(id);
  const writer = boxThreadWriter(access);
  return new ThreadPatchQueue({
    ledger,
    presence: ledger,
    lane: createLanes(),
    sender: {
      // Counted when the call is made, whatever its outcome. A patchMany counts as one, however
      // many edits it carries.
      patch(...edit) {
        onRequest();
        return writer.patch(...edit);
      },
      patchMany(...edits) {
        onRequest();
        return writer.patchMany(...edits);
      },
    },
    localThreads: async () => new Set(),
    onApplied() {},
    onRefused() {},
    logger,
  });
}
