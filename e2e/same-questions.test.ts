/*
 * Checks that regenerating, editing and branching act on the message they were pressed at, even
 * where several questions have the same text. The suite runs once for each engine setting, and its
 * second test goes on with the chat that the first has left. Sending, regenerating and editing
 * pass through one helper, which compares message ids in the engine before and after the act and
 * then the texts in the window. Places count from zero among the user's messages.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Locator } from 'playwright';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import type { Bridge } from '../src/bridge/bridge.ts';
import type { PromptPart } from '../src/shared/prompt-request.ts';
import { dropFile } from './drop-file.ts';
import { launchApp, type RunningApp } from './launch-app.ts';

declare const orvanta: Bridge;

/** Answered with one word, at once. */
const SAME = 'Длинно 1';
const OTHER = 'Длинно 2';
const FILE = 'Список.txt';

describe.each([
  ['keeps the marks of messages', {}],
  ['loses them', { STAND_NO_METADATA: 'yes' }],
])('with an engine that %s', (_, env) => {
  // Made once per suite and not in the start below, so that the app started again in the second
  // test finds the same chats.
  const dataFolder = mkdtempSync(join(tmpdir(), 'orvanta-data-'));
  let app: RunningApp;

  // Replaces the shared app. The helpers below read that variable when they are called, so they
  // work with the new window after a restart.
  const start = async () => {
    app = await launchApp({ dataFolder, env });
    await app.signIn();
    await app.field.waitFor();
  };
  beforeAll(start);
  afterAll(async () => {
    await app.quit();
    rmSync(dataFolder, { recursive: true, force: true });
  });

  const asked = (place: number) => app.page.locator('[data-user-message]').nth(place);
  // Takes the nearest assistant article after the message in document order. For a message without
  // an answer that would be the answer to a later one.
  const answerTo = (place: number) => asked(place).locator('xpath=following::article[@aria-label="Ассистент"][1]');
  const press = (name: string, message: Locator) => message.getByRole('button', { name }).click();
  const openChat = () => app.page.locator('[data-session-id][aria-current]').getAttribute('data-session-id');
  /** By their texts; one of files alone has none. */
  const shown = () =>
    app.page
      .locator('[data-user-message]')
      .evaluateAll((rows) => rows.map((row) => row.querySelector('p')?.textContent ?? ''));

  // Ids come from the engine because equal texts can't be told apart in the window. A message with
  // any synthetic part is left out, so a task's note takes up no place.
  const inEngine = async () =>
    app.page.evaluate(
      async (id) => {
        const sessions = await orvanta.chat.listSessions();
        const session = sessions.ok && sessions.value.find((known) => known.id === id);
        if (!session || session.directory === null) throw new Error('The engine has no such chat');
        const history = await orvanta.chat.loadMessages({ sessionID: session.id, directory: session.directory });
        // A history that fails to load counts as empty, which a polling caller sees as not there
        // yet.
        return (history.ok ? history.value : [])
          .filter(({ info, parts }) => info.role === 'user' && !parts.some(({ synthetic }) => synthetic))
          .map(({ info, parts }) => ({ id: info.id, text: parts.map(({ text = '' }) => text).join('') }));
      },
      await openChat(),
    );

  /** What is done asks one question in that place: it takes back what stood there and later, and nothing before. */
  const asks = async (text: string, place: number, act: () => Promise<void>) => {
    // For place 0 the list before is taken as empty, so a first message can be sent with no chat
    // open. Any question found then counts as new, but the list must still come down to one entry.
    const before = place === 0 ? [] : await inEngine();
    await act();
    const now = async () => {
      // A failed reading, such as that of a chat the engine doesn't know yet, becomes an empty
      // list, and the poll tries again.
      const questions = await inEngine().catch(() => []);
      const isNew = ({ id }: (typeof questions)[number]) => !before.some((known) => known.id === id);
      // With place 2 and ids a, b, c before, the result is [a, b, false] while c still stands, and
      // [a, b, text] once a new message has replaced it. A leftover after it would add an entry
      // and fail the comparison too.
      return [...questions.slice(0, place), ...questions.slice(place).map((it) => isNew(it) && it.text)];
    };
    await expect.poll(now).toEqual([...before.slice(0, place), text]);
    // The answer must have ended before the next act begins.
    await app.stop.waitFor({ state: 'detached' });
    await expect.poll(shown).toEqual([...before.slice(0, place).map((question) => question.text), text]);
  };
  /** An answer may be under way still, or a file be read. */
  const send = (place: number) => expect.poll(() => app.field.press('Enter').then(() => asked(place).count())).toBe(1);
  const write = (text: string, place: number) =>
    asks(text, place, async () => {
      await app.field.fill(text);
      await send(place);
    });
  const regenerate = (text: string, place: number) =>
    asks(text, place, () => press('Сгенерировать заново', answerTo(place)));
  const edit = (text: string, place: number) =>
    asks(text, place, async () => {
      await press('Изменить', asked(place));
      await app.page.getByRole('textbox', { name: 'Изменить сообщение' }).fill(text);
      await app.page.keyboard.press('Enter');
    });
  /** Said in the chat by somebody else than its window. */
  const say = async (part: PromptPart) =>
    app.page.evaluate(
      async ([id, said]) => {
        const sessions = await orvanta.chat.listSessions();
        const directory = sessions.ok ? sessions.value.find((known) => known.id === id)?.directory : null;
        if (!id || !directory) throw new Error('The engine has no such chat');
        const place = { sessionID: id, directory, workingDirectory: null };
        await orvanta.chat.prompt({ ...place, modelID: 'practice', parts: [said], busyElsewhere: false });
      },
      [await openChat(), part] as const,
    );
  const branchAfter = async (place: number) => {
    const [source, before] = [await openChat(), await inEngine()];
    await press('Создать ветку', answerTo(place));
    // Without this wait the texts below could be read from the chat that the branch was made from.
    await expect.poll(openChat).not.toBe(source);
    // The question at the place itself goes along: after place 4 a chat of six questions gives a
    // branch of five.
    const texts = before.slice(0, place + 1).map(({ text }) => text);
    await expect.poll(shown).toEqual(texts);
    expect((await inEngine()).map(({ text }) => text)).toEqual(texts);
  };

  test('of questions that read alike each press hits its own', async () => {
    // One after another, since each place exists only once the message before it has been sent.
    for (const place of [0, 1, 2]) await write(SAME, place);
    await regenerate(SAME, 2);
    // Editing place 1 drops the question at place 2, so the next line fills that place again and
    // leaves SAME, OTHER, SAME.
    await edit(OTHER, 1);
    await write(SAME, 2);
  });

  test('also among files without a word, a task’s note and a question without a mark, after a restart and in a branch', async () => {
    // A message of a file alone has no text, hence the empty string as its expected question.
    await asks('', 3, async () => {
      await dropFile(app, FILE, Buffer.from('Пункт'));
      await app.page.getByText(FILE).waitFor();
      await send(3);
    });
    const note = { orvantaNote: 'task-fired' };
    await say({ type: 'text', text: 'Сработала задача', synthetic: true, metadata: note });
    // Still place 4, although the note was said after place 3: synthetic messages aren't counted.
    await write(SAME, 4);
    // Goes past the message field, straight through the bridge and without metadata, yet must
    // count as an ordinary question at place 5.
    await asks(SAME, 5, () => say({ type: 'text', text: SAME }));
    await app.quit();
    await start();
    await expect.poll(shown).toEqual([SAME, OTHER, SAME, '', SAME, SAME]);

    await regenerate(SAME, 5);
    // Takes back place 5 as well, which the next line fills again. From here the number of
    // questions goes 5, 6, 5 in the branch, 4, 5, 4 in the second branch, 3 and at last 1.
    await regenerate(SAME, 4);
    await write(SAME, 5);
    await branchAfter(4);
    await regenerate('', 3);
    await write(SAME, 4);
    await branchAfter(3);
    await edit(SAME, 2);
    await regenerate(SAME, 0);
  });
});
