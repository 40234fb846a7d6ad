/*
 * Checks when a conversation is replaced by a summary and what the model sees afterwards. The test
 * model counts 800 tokens in a window of 1000, or reports an overflow, and the tests compare the
 * kinds of messages in order with the requests that were sent. Both ways to a summary are covered,
 * before a question and amid the work, as well as the summary that a person asks for and its
 * failure. The last test uses long tool output, so that the sizes themselves decide.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openTestEngine } from '../server/open-test-engine.ts';
import { type AnyJson, calls, type ModelAnswer, says, serveTestModel } from './serve-test-model.ts';

/**
 * Told by its last message, which opens with these words; system text and history play no part.
 */
const isSummaryRequest = ({ messages }: AnyJson) => messages.at(-1).content.startsWith('Write the record');

/** Writes a summary when it is asked for one, and gives its answers in turn otherwise. */
function summing(answers: ModelAnswer[]) {
  // Summaries don't use up the prepared answers, so a test lists only the others.
  return serveTestModel((request) => (isSummaryRequest(request) ? says('THE SUMMARY') : answers.shift()!));
}

/**
 * A request for a summary is a user message whose first part is a compaction; a summary is an
 * assistant message and has to be tested for first.
 */
const kindsOf = (messages: readonly AnyJson[]) =>
  messages.map(({ info, parts }) =>
    info.summary ? 'summary' : parts[0]?.type === 'compaction' ? 'request' : info.role,
  );

test('a full conversation is summed up before the next question, which stays whole', async () => {
  const model = await summing([says('First.', { tokens: 800 }), says('Second.')]);
  const engine = await openTestEngine({ model, contextWindow: 1000 });
  await engine.prompt('One');
  await engine.idle();
  await engine.prompt('Two');
  await engine.idle(2);

  const messages = await engine.messages();
  // The second question is saved before the check, so request and summary come after it, although
  // it isn't part of them.
  expect(kindsOf(messages)).toEqual(['user', 'assistant', 'user', 'request', 'summary', 'assistant']);
  expect(messages[3].parts).toMatchObject([{ auto: true, tail_start_id: messages[2].info.id }]);
  expect(messages[4]).toMatchObject({ info: { finish: 'stop', parentID: messages[3].info.id } });
  expect(model.requests[1].tools).toBeUndefined();
  // The first two messages are skipped. After them the model gets the summary and then the
  // question in its own words, in reverse of the order in which they were saved.
  expect(model.requests[2].messages.slice(2)).toEqual([
    { role: 'assistant', content: 'THE SUMMARY' },
    { role: 'user', content: 'Two' },
  ]);
});

test('work that grew too long goes on from its summary', async () => {
  const model = await summing([calls([['list', {}]], { tokens: 800 }), says('Done.')]);
  const engine = await openTestEngine({ model, contextWindow: 1000 });
  await engine.prompt('Look');
  await engine.idle();
  const messages = await engine.messages();
  expect(kindsOf(messages)).toEqual(['user', 'assistant', 'request', 'summary', 'user', 'assistant']);
  expect(messages[4].parts).toMatchObject([{ synthetic: true }]);
  // The first question isn't sent again; what is known of it has to come from the summary.
  expect(JSON.stringify(model.requests[2].messages)).not.toContain('Look');
});

test('a question that overflows the model is asked again after a summary, and once only', async () => {
  const overflow = { status: 400, body: { error: { message: "This model's maximum context length is 1000" } } };
  // Used in this order: the first question overflows and then fits, and the second overflows both
  // before and after its summary.
  const model = await summing([overflow, says('Now it fits.'), overflow, overflow]);
  const engine = await openTestEngine({ model, contextWindow: 1000 });
  const note = {
    type: 'file',
    mime: 'text/plain',
    filename: 'note.txt',
    url: `data:text/plain;base64,${btoa('short')}`,
  };
  // 25,000 characters, far more than the window holds, beside a note of five.
  const book = { ...note, filename: 'book.txt', url: `data:text/plain;base64,${btoa('long '.repeat(5000))}` };
  await engine.prompt('', { parts: [{ type: 'text', text: 'Compare' }, note, book] });
  await engine.idle();
  const messages = await engine.messages();
  expect(kindsOf(messages)).toEqual(['user', 'assistant', 'request', 'summary', 'user', 'assistant']);
  expect(messages[2].parts).toMatchObject([{ auto: true, overflow: true }]);
  // Asked again, the question keeps its text and the small file, while the large one is replaced
  // by a line that names it.
  expect(messages[4].parts).toMatchObject([
    { type: 'text', text: 'Compare' },
    { type: 'file', url: note.url },
    { type: 'text', text: '[Attached text/plain: book.txt]' },
  ]);
  expect(messages[5].parts[0].text).toBe('Now it fits.');
  // The overflowed answer stays in the conversation, but the application isn't told of an error
  // that was overcome.
  expect(engine.events.some(({ type }) => type === 'session.error')).toBe(false);

  await engine.prompt('More');
  await engine.idle(2);
  // The overflow after the summary is the second in a row, so the turn ends with it.
  expect((await engine.messages()).at(-1).info.error.name).toBe('ContextOverflowError');
  // It is said again in full, and would make the summary's own request too long.
  expect(JSON.stringify(model.requests[4])).toContain('Now it fits.');
  expect(JSON.stringify(model.requests[4])).not.toContain('More');
});

test('a person has a conversation summed up, or learns that it failed', async () => {
  // No helper for summaries here: they are taken from the list in turn, and the last of them fails
  // with status 402.
  const model = await serveTestModel([says('Hello.'), says('THE SUMMARY'), says('Yes.'), { status: 402, body: {} }]);
  const engine = await openTestEngine({ model });
  const summarize = () =>
    engine.ask(`POST /session/${engine.id}/summarize`, { providerID: 'box', modelID: 'clever', auto: false });
  await engine.prompt('Hi');
  await engine.idle();
  // The reply comes only after the summary is written, so the next line can read it without
  // waiting.
  expect((await summarize()).status).toBe(200);
  expect((await engine.messages()).at(-1)).toMatchObject({ info: { summary: true, finish: 'stop' } });
  await engine.prompt('Do you remember?');
  await engine.idle(3);
  expect(JSON.stringify(model.requests[2].messages)).not.toContain('Hello.');

  expect((await summarize()).status).toBe(502);
  // The request and the answer that failed; both were saved.
  const failed = (await engine.messages()).slice(-2);
  expect(failed[1].info.error).toBeDefined();
  // The application removes both, and the summary before them holds again.
  for (const { info } of failed) await engine.ask(`DELETE /session/${engine.id}/message/${info.id}`);
  // With the two gone, the earlier summary and the exchange after it are at the end again.
  expect(kindsOf(await engine.messages()).slice(-3)).toEqual(['summary', 'user', 'assistant']);
});

test.each([
  { calls: 1, summaries: 0 },
  // Together they fill the window all the same.
  { calls: 4, summaries: 1 },
])('$calls long answers take as many calls, and $summaries summaries', async ({ calls: wanted, summaries }) => {
  const contextWindow = 12_000;
  const model = await serveTestModel((request) => {
    const text = JSON.stringify(request.messages);
    // Takes four bytes for a token: with a window of 12,000, a request of more than 48,000 bytes
    // is turned down. Cyrillic letters have two bytes each.
    if (Buffer.byteLength(text) / 4 > contextWindow) return { status: 400, body: 'maximum context length' };
    if (isSummaryRequest(request)) return says('The person wants the debts.');
    // The model has read the file if a result is in the request or the text records a read that
    // succeeded. Without the second test it would ask for the reads again after a summary.
    const knows = request.messages.some(({ role }: AnyJson) => role === 'tool') || /- read .*: succeeded/.test(text);
    return knows
      ? says('Done.')
      : calls(Array.from({ length: wanted }, (_, index) => ['read', { filePath: 'debts.md', offset: index + 1 }]));
  });
  const engine = await openTestEngine({ model, contextWindow });
  // A line has 300 words of 9 bytes, 30 lines make about 81,000 bytes, so even a single read must
  // be cut.
  writeFileSync(join(engine.directory, 'debts.md'), `${'долг '.repeat(300)}\n`.repeat(30));
  await engine.prompt('Which debts are there?');
  await engine.idle();
  const messages = await engine.messages();
  const made = messages.flatMap(({ parts }) => parts).filter(({ type }) => type === 'tool');
  // A summary doesn't cause a file to be read a second time.
  expect(made).toHaveLength(wanted);
  expect(kindsOf(messages).filter((kind) => kind === 'summary')).toHaveLength(summaries);
  expect(messages.at(-1).parts[0].text).toBe('Done.');
  const { output } = made[0].state;
  // Four outputs of up to 12,000 bytes come to 48,000, which with the rest of the request is too
  // much; one alone fits easily.
  expect(Buffer.byteLength(output)).toBeLessThanOrEqual(contextWindow);
  // A replacement character would show that the cut had split a two-byte letter. The note gives
  // the full length in characters: 30 lines of 1,501 are 45,030, and the line numbers add a
  // little.
  expect(output).toMatch(/^1\tдолг [^\uFFFD]*\n\n\[The rest is cut: the answer has 45\d+ characters/);
});
