/*
 * Puts a new question in the place of an earlier one, on an engine that it starts, and checks
 * which texts the chat then holds and which were kept aside. `openChat` fills a chat with the
 * messages 1, 2 and 3 and aims each replacement at the second, so a success leaves 1 and new,
 * while 2 and 3 go to the kept variants. The replacement's requests pass through `through`, where
 * a test swaps an entry of `answers` to make the question or the unrevert fail; what goes by
 * `direct` is never intercepted.
 */
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { EngineRequest } from '../../engine/connection/engine-client.ts';
import { type EngineRequests, requestsThrough, sessionPath } from '../engine-requests.ts';
import { openEngineChats } from '../test-engine-chats.ts';
import { createEarlierVariants } from './earlier-variants.ts';
import { createQuestionReplacement } from './question-replacement.ts';

type Answer = Awaited<ReturnType<EngineRequests['send']>>;

/** A chat with three messages that ask nothing. The test may put its own answers in the place of the engine's. */
async function openChat() {
  const { engine, requests: direct, begin, knownChats, logger } = await openEngineChats();
  // Only the parent folder is made here, so a test can put a plain file at this path and have the
  // keeping fail.
  const variantsFolder = join(mkdtempSync(join(tmpdir(), 'orvanta-variants-')), 'kept');
  const earlierVariants = createEarlierVariants(variantsFolder, logger);
  await engine.ensureRunning();
  const chat = await begin({});
  const query = { directory: chat.directory };
  const messages = { path: `${sessionPath(chat.sessionID)}/message`, query };
  const message = (text: string) =>
    ({ ...messages, method: 'POST', body: { noReply: true, parts: [{ type: 'text', text }] } }) as const;
  for (const text of ['1', '2', '3']) await direct.send(message(text));

  const read = async ({ ask }: EngineRequests) => {
    const loaded = await ask('', { ...messages, method: 'GET' });
    return loaded.ok ? (loaded.value as { info: { id: string }; parts: { text: string }[] }[]) : null;
  };
  const messageID = (await read(direct))![1]!.info.id;
  // Looked up anew at each request, so an answer that a test puts here also counts for a run that
  // was made before.
  const answers = {
    question: (request: EngineRequest): Promise<Answer> => direct.send(request),
    unrevert: (request: EngineRequest): Promise<Answer> => direct.send(request),
  };
  // The revert is a POST too, but its path is neither of these two, so it reaches the engine in
  // every test.
  const through = (request: EngineRequest) => {
    if (request.path.endsWith('/unrevert')) return answers.unrevert(request);
    return request.method === 'POST' && request.path === messages.path
      ? answers.question(request)
      : direct.send(request);
  };
  /** As one run of the program sees the engine. */
  const run = () => {
    // Each run has its own memory of which chats are whole, as after a restart, while the engine
    // and the chat stay the same.
    const requests = requestsThrough(through);
    const replacement = createQuestionReplacement({
      ...{ engine, requests, knownChats, earlierVariants, logger },
      cutOffAnswers: { explained: (load) => load },
      onReplaced: () => {},
    });
    return {
      replace: async () => {
        const place = { ...chat, messageID, after: null, isAskedAnew: false };
        const replaced = await replacement.replaceQuestion({ ...place, question: message('new') });
        return replaced.ok;
      },
      // Reads by the replacement's own requests, which first show again what is hidden. A refused
      // read gives undefined.
      texts: async () => (await read(replacement.requests))?.map(({ parts }) => parts[0]?.text),
    };
  };
  const takeBack = () =>
    direct.send({ method: 'POST', path: `${sessionPath(chat.sessionID)}/revert`, query, body: { messageID } });
  /** What is kept of each replacement, the latest first. */
  const kept = async () => {
    const texts: unknown[] = [];
    // Null asks for the latest variant, and the name of each leads to the one before it, until
    // nothing is found.
    for (let before: string | null = null; ; ) {
      const variant = await earlierVariants.read(chat.sessionID, before);
      if (!variant) return texts;
      texts.push(variant.messages.map(({ parts }) => parts[0]?.text));
      before = variant.name;
    }
  };
  return { ...run(), answers, run, takeBack, kept, variantsFolder };
}

/**
 * `ok` tells only that a reply came, so a 500 is still `ok: true` here; `lost` stands for no reply
 * at all.
 */
const replied = (status: number) => async (): Promise<Answer> => ({ ok: true, value: { status, body: {} } });
const lost = async (): Promise<Answer> => ({ ok: false, reason: 'Lost', cause: 'fault' });
const WHOLE = ['1', '2', '3'];

test('an earlier question and all that followed it go only when the new one is there', async () => {
  const { replace, texts, answers, kept } = await openChat();
  const { question } = answers;
  // By the time the question fails, the revert has been done, so the chat is whole again only
  // because the replacement undoes it.
  for (const answer of [replied(500), lost]) {
    answers.question = answer;
    expect([await replace(), await texts()]).toEqual([false, WHOLE]);
  }
  // The engine gets the question and only its reply is lost, so the replacement has to find out
  // otherwise that it arrived.
  answers.question = async (request) => {
    await question(request);
    return lost();
  };
  expect([await replace(), await texts()]).toEqual([true, ['1', 'new']]);
  // Once, though it was tried three times.
  expect(await kept()).toEqual([['2', '3']]);
});

test('nothing is replaced that can’t be kept before', async () => {
  const { replace, texts, variantsFolder } = await openChat();
  // The keeping comes before the revert, so when it fails the engine has hidden nothing yet.
  writeFileSync(variantsFolder, 'in the way');
  expect([await replace(), await texts()]).toEqual([false, WHOLE]);
});

test('what a program that died had taken back is there for its next run', async () => {
  const { run, takeBack } = await openChat();
  await takeBack();
  expect(await run().texts()).toEqual(WHOLE);
});

test('nobody reads or goes on with a part of a chat, unless the engine has no way to show it whole', async () => {
  const { replace, texts, answers } = await openChat();
  const { unrevert } = answers;
  answers.question = lost;
  answers.unrevert = replied(500);
  // The question is lost and the unrevert fails, so the chat counts as partly hidden and the next
  // read is refused, not answered with 1 alone.
  expect([await replace(), await texts()]).toEqual([false, undefined]);
  answers.unrevert = unrevert;
  expect(await texts()).toEqual(WHOLE);
  answers.unrevert = replied(404);
  // A 404 to the unrevert counts as done, so the read goes through and shows only what the engine
  // still shows.
  expect([await replace(), await texts()]).toEqual([false, ['1']]);
});
