import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { Page } from 'playwright';
import { isProcess, launchApp } from '../e2e/launch-app.ts';
import { serveDictatedModel } from './dictated-model.ts';
import type { Figure } from './figure.ts';

const SETTLING_MS = 1500;
/** Long enough that whoever keeps the answers of chats that were left is seen after a few of them. */
const ANSWER = 'Абзац с **важным** словом, ссылкой на [раздел](https://example.org) и числом 3,5.\n\n'.repeat(1000);

/**
 * What the program holds after work in several chats, opened in turns, as ratios to what it holds after the first answer.
 * An hour of work is 20 chats with 10 turns in each.
 *
 * All objects on both heaps count, the page's elements among them. Compiled code doesn't: it grows until every function
 * that runs often is compiled, and a leak could hide in it. Nor does the resident size: most of it is room for later.
 */
export async function benchMemory(chats = 5, turnsInEach = 4): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'orvanta-bench-'));
  const model = await serveDictatedModel();
  const app = await launchApp({
    env: { ...model.env, NODE_OPTIONS: `--heapsnapshot-signal=SIGUSR2 --diagnostic-dir=${folder}` },
  });
  const { page, field } = app;

  const startChat = async () => {
    await page.getByText('Новый чат').first().click();
    await page.getByText('Чем помочь?').waitFor();
  };
  const ask = async (text: string) => {
    const question = model.nextQuestion();
    await app.say(text);
    const answer = await question;
    answer.write('content', ANSWER);
    answer.end(false);
    await app.stop.waitFor({ state: 'detached' });
  };
  /** In an empty chat, after one with a single answer: React holds on to what it has shown before. */
  const measure = async () => {
    await startChat();
    await pause(SETTLING_MS);
    const main = app.processes().find(isProcess('main'));
    if (!main) throw new Error('The program has ended');
    const [mainHolds, pageHolds] = await Promise.all([mainSnapshot(main.pid, folder), pageSnapshot(page)]);
    return { main: heldBytes(mainHolds), page: heldBytes(pageHolds) };
  };

  await app.signIn();
  await field.waitFor();
  await ask(questionOf(1, 1));
  const first = await measure();
  for (let chat = 2; chat <= chats; chat += 1) {
    await startChat();
    await ask(questionOf(chat, 1));
  }
  for (let turn = 2; turn <= turnsInEach; turn += 1) {
    for (let chat = 1; chat <= chats; chat += 1) {
      await page.locator('[data-session-id]').getByText(questionOf(chat, 1), { exact: true }).click();
      await page
        .locator('[data-user-message]')
        .getByText(questionOf(chat, turn - 1), { exact: true })
        .waitFor();
      await ask(questionOf(chat, turn));
    }
  }
  await startChat();
  await ask('Последний вопрос');
  const last = await measure();

  await app.quit();
  await model.close();
  rmSync(folder, { recursive: true });
  const what = `${chats * turnsInEach} turns / 1 turn`;
  return [
    { name: `main process memory: ${what}`, ratio: last.main / first.main, spread: 0 },
    { name: `page memory: ${what}`, ratio: last.page / first.page, spread: 0 },
  ];
}

/** The first one becomes the chat's title. */
const questionOf = (chat: number, turn: number) => `Чат ${chat}, вопрос ${turn}`;

interface HeapSnapshot {
  readonly snapshot: { readonly meta: { readonly node_fields: string[]; readonly node_types: [string[]] } };
  /** The fields of one node after those of another. */
  readonly nodes: readonly number[];
}

function heldBytes({ snapshot: { meta }, nodes }: HeapSnapshot): number {
  const fields = meta.node_fields;
  const [type, size] = [fields.indexOf('type'), fields.indexOf('self_size')];
  const code = meta.node_types[0].indexOf('code');
  let held = 0;
  for (let node = 0; node < nodes.length; node += fields.length) {
    if (nodes[node + type] !== code) held += nodes[node + size] ?? 0;
  }
  return held;
}

async function pageSnapshot(page: Page): Promise<HeapSnapshot> {
  const devtools = await page.context().newCDPSession(page);
  let text = '';
  devtools.on('HeapProfiler.addHeapSnapshotChunk', ({ chunk }) => {
    text += chunk;
  });
  await devtools.send('HeapProfiler.takeHeapSnapshot');
  await devtools.detach();
  return JSON.parse(text);
}

/** Written by Node itself, as it was told when the program was started. */
async function mainSnapshot(pid: number, folder: string): Promise<HeapSnapshot> {
  const before = readdirSync(folder);
  process.kill(pid, 'SIGUSR2');
  for (;;) {
    await pause(200);
    const written = readdirSync(folder).find((file) => !before.includes(file));
    const text = written ? readFileSync(join(folder, written), 'utf8') : '';
    if (text.endsWith(']}')) return JSON.parse(text);
  }
}
