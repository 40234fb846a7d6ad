/*
 * Puts questions to one chat while the server, the engine or the program is killed at moments
 * drawn from a seeded sequence. In each turn `act` and `kill` run together, then `see` brings
 * everything to rest, sends again what was left in the field, and returns the questions shown,
 * which must match one of the outcomes allowed for that turn. At the end the page after an orderly
 * restart, the engine and the server must all give the same list.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test } from 'vitest';
import type { Bridge } from '../src/bridge/bridge.ts';
import { chatInEngine } from './chat-in-engine.ts';
import { isProcess, type RunningApp } from './launch-app.ts';
import { startOwnServer } from './own-server.ts';

/**
 * Exists in the page alone, so it can be used just inside functions handed to `evaluate`.
 */
declare const orvanta: Bridge;

/** For more of it: `KILLS=10 SEED=7 npm test -- e2e/endurance.test.ts`. */
const KILLS = Number(process.env.KILLS ?? 1);
const VICTIMS = ['server', 'engine', 'program'] as const;
const LONGEST_WAIT_MS = 1500;
/** What is typed needs this long to reach the program: the page doesn't notice its end at once. */
const SAFE_AFTER_MS = 50;

/**
 * The test's random choices all draw from this one sequence: a draw added or moved shifts those
 * after it, and an old seed then plays out differently.
 */
const below = randomNumbers(Number(process.env.SEED ?? 1));

test('whatever is killed and when, window, engine and server end with the same chat, each message once', {
  timeout: 60_000 * (1 + KILLS),
}, async () => {
  const server = await startOwnServer();
  const dataFolder = mkdtempSync(join(tmpdir(), 'orvanta-endurance-'));
  let app: RunningApp;
  let chat: string | null = null;

  const start = async () => {
    app = await server.launch({ dataFolder });
    await app.page.evaluate((account) => orvanta.auth.login(account), server.accounts[0]!);
    await app.field.waitFor();
    if (chat) await openAnew();
  };
  const asked = (question: string) => app.page.locator('[data-user-message]', { hasText: question }).last();
  const shown = () => app.page.locator('[data-user-message] p').allTextContents();
  const runs = () => app.processes().some(isProcess('main'));
  const openAnew = async () => {
    await app.page.keyboard.press('Control+N');
    const row = app.page.locator(`[data-session-id="${chat}"]`);
    await row.click();
    await row.and(app.page.locator('[aria-current]')).waitFor();
    await app.page.locator('[data-user-message]').first().waitFor();
  };

  const kill = async (victim: (typeof VICTIMS)[number], acted: Promise<void>) => {
    if (victim === 'program') await acted.then(() => pause(SAFE_AFTER_MS));
    // About half of the time the first factor is 0 and there is no wait; otherwise it is up to
    // 1499 ms. For the server and the engine this can fall in the middle of the action.
    await pause(below(2) * below(LONGEST_WAIT_MS));
    if (victim === 'server') {
      await server.stop();
      await pause(below(LONGEST_WAIT_MS));
      await server.start();
    } else if (victim === 'engine') {
      if (app.processes().some(isProcess('engine'))) app.kill('engine');
    } else {
      app.kill('main');
      await app.ended();
    }
  };

  /** Null when the program has ended meanwhile. */
  const atRest = async (): Promise<{ readonly written: string; readonly questions: string[] } | null> => {
    // Rest means about 1.5 seconds of checks, 100 ms apart, without a stop button. Seeing one
    // starts the count over.
    for (let quietMs = 0; quietMs < 1500; quietMs += 100) {
      await pause(100);
      if (!runs()) return null;
      // An engine that has ended too often waits for the person's word.
      const retry = app.page.getByRole('button', { name: 'Попробовать снова' });
      if (await retry.isVisible()) await retry.click();
      if ((await app.stop.count()) > 0) quietMs = 0;
    }
    return { written: await app.field.inputValue(), questions: await shown() };
  };

  /**
   * As a person would: opens the chat anew, which then shows what the engine has, and sends the question again if it stands
   * in the field.
   */
  const see = async (question: string): Promise<string[]> => {
    // Each round starts the program if it has ended, or else opens the known chat anew. The loop
    // ends when a page at rest no longer has the question in its field.
    for (;;) {
      if (!runs()) await start();
      else if (chat && (await atRest())) await openAnew();
      // A program that ends during the check makes the calls to its page throw. That counts as
      // null too, and the next round starts it.
      const rest = await atRest().catch(() => null);
      if (!rest) continue;
      if (rest.written !== question) {
        chat ??= await app.page.locator('[data-session-id]').getAttribute('data-session-id');
        return rest.questions;
      }
      await app.field.press('Enter');
    }
  };

  // `replaced` chooses the action: undefined sends a new message, the same text asks for another
  // answer, and a different text edits the old question.
  const act = async (question: string, replaced: string | undefined) => {
    if (replaced === undefined) {
      await app.say(question);
    } else if (replaced === question) {
      const answer = asked(question).locator('xpath=following::article[1]');
      await answer.getByRole('button', { name: 'Сгенерировать заново' }).click();
    } else {
      await asked(replaced).getByRole('button', { name: 'Изменить' }).click();
      await app.page.getByRole('textbox', { name: 'Изменить сообщение' }).fill(question);
      await app.page.keyboard.press('Enter');
    }
  };

  await start();
  let questions: string[] = [];
  const victims = VICTIMS.flatMap((victim) => Array.from({ length: KILLS }, () => victim));
  for (let turn = 1; victims.length > 0; turn += 1) {
    // The first two turns just ask, so that there is something to change later. After them 0 and 1
    // ask, 2 answers anew and 3 edits.
    const kind = turn > 2 ? below(4) : 0;
    // With 3 questions, asking takes place 3, where `questions[place]` is undefined, and a change
    // takes place 2 or 1.
    const place = kind < 2 ? questions.length : questions.length - 1 - below(Math.min(2, questions.length));
    const question = kind === 2 ? questions[place]! : `Длинно ${20 + turn} о деле ${turn}`;
    const acted = act(question, questions[place]);
    // `splice` takes the victim out of the list, which is what ends the loop: three turns when
    // KILLS is 1.
    await Promise.all([acted, kill(victims.splice(below(victims.length), 1)[0]!, acted)]);
    const before = questions;
    questions = await see(question);
    // For [a, b, c] with b edited to d, a finished change gives [a, d] and one that was cut off
    // gives [a, b, c, d]. An answer written anew may also leave the list as it was.
    const replaced = [...before.slice(0, place), question];
    // A change that was cut off comes back as the text of a new message.
    const added = [...before, question];
    expect([replaced, added, ...(kind === 2 ? [before] : [])]).toContainEqual(questions);
  }

  await app!.quit();
  await start();
  expect(await shown()).toEqual(questions);
  const inEngine = await chatInEngine(app!.page);
  expect(inEngine.questions).toEqual(questions);
  const atServer = () =>
    app.page.evaluate(async (id) => {
      const history = await orvanta.chat.remoteMessages(id!);
      const messages = history.ok ? history.value.filter(({ info }) => info.role === 'user') : [];
      return messages.map(({ parts }) => parts.map(({ text = '' }) => text).join(''));
    }, chat);
  await expect.poll(atServer, { timeout: 20_000 }).toEqual(questions);
  await app!.quit();
  await server.dispose();
  rmSync(dataFolder, { recursive: true });
});

/** The same ones for the same seed: each below the given limit. */
function randomNumbers(seed: number): (limit: number) => number {
  let state = seed;
  return (limit) => {
    // Seed 1 first gives the state 1103527590, about 0.514 of the modulus, hence 1 for a limit of
    // 2 and 770 for 1500.
    state = (state * 1_103_515_245 + 12_345) % 2_147_483_648;
    return Math.floor((state / 2_147_483_648) * limit);
  };
}
