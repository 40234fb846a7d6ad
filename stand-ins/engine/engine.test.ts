/*
 * Runs whole engines against a model that gives scripted replies in order, and checks what a
 * client sees through the routes. Tests open engines of their own, so the position of a reply or
 * of a recorded request can be counted from the start of the test. Where a test needs a certain
 * state on disk, it changes the files in the data folder directly. Answers are written after a
 * prompt has returned, so `idle` or `eventually` must come before a look at their results.
 */
import { appendFileSync, cpSync, mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openTestEngine } from './server/open-test-engine.ts';
import { calls, says, serveTestModel } from './turns/serve-test-model.ts';

test('refuses strangers, unknown names and bodies that do not fit', async () => {
  const engine = await openTestEngine({ model: await serveTestModel([]) });
  const { id } = engine;
  expect((await engine.ask('GET /session', undefined, { authorization: 'Basic guess' })).status).toBe(401);
  expect((await engine.ask('GET /global/health')).body).toEqual({ healthy: true, version: '1.18.4' });
  const prompt = await engine.ask(`POST /session/${id}/prompt_async`, { parts: [] });
  // One message has to name both faults, `model` before `parts`; `[\s\S]*` lets them stand on
  // different lines.
  expect(prompt).toMatchObject({
    status: 400,
    body: { data: { message: expect.stringMatching(/model[\s\S]*parts/) } },
  });
  // The routes that start from the real `id` get past the conversation, so their 404 is about the
  // message or the permission.
  const unknown = [
    ['GET /session/ses_none'],
    ['DELETE /session/ses_none'],
    [`POST /session/${id}/fork`, { messageID: 'msg_none' }],
    [`POST /session/${id}/revert`, { messageID: 'msg_none' }],
    [`POST /session/${id}/permissions/per_none`, { response: 'once' }],
    ['POST /question/que_none/reply', { answers: [] }],
    ['POST /mcp/none/connect'],
  ] as const;
  const statuses = await Promise.all(unknown.map(async ([route, body]) => (await engine.ask(route, body)).status));
  expect(statuses).toEqual(unknown.map(() => 404));
});

test('what a killed engine had written is there for the next one, which goes on from it', async () => {
  // The first reply stops without an end, which keeps its answer open and makes the second
  // question wait.
  const model = await serveTestModel([says('Half an answer', { end: 'silence' }), says('The rest.')]);
  const first = await openTestEngine({ model });
  await first.prompt('Begin');
  await first.prompt('And then?');
  const written = { parts: [{ text: 'Half an answer' }] };
  // The copy below must not be taken before the half answer is on disk. It is at index 1 although
  // another question is written too, because a waiting message stands last.
  await first.eventually(async () => expect((await first.messages())[1]).toMatchObject(written));
  // All that a kill leaves is what is on the disk at that moment, the last line perhaps cut off.
  const dataFolder = join(first.directory, 'left-behind');
  cpSync(first.dataFolder, dataFolder, { recursive: true });
  // Neither whole JSON nor ended by a line break. The next engine has to skip it and end the line,
  // or its own first line would be glued to this one and lost too.
  appendFileSync(join(dataFolder, 'sessions', first.id, 'messages.jsonl'), '{"delta":" th');

  const second = await openTestEngine({ model, dataFolder });
  const [question, answer, waiting] = await second.messages(first.id);
  expect([question, waiting].map(({ parts }) => parts[0].text)).toEqual(['Begin', 'And then?']);
  expect(answer).toMatchObject(written);
  expect(answer.info.time.completed).toBeUndefined();
  // The scripted model has one reply left and it goes to this question: the one that waited when
  // the engine was killed stays in its place without an answer.
  await second.prompt('Go on', {}, first.id);
  await second.idle(1, first.id);
  expect((await second.messages(first.id)).map(({ parts }) => parts[0].text)).toEqual([
    'Begin',
    'Half an answer',
    'And then?',
    'Go on',
    'The rest.',
  ]);
});

test('a question that is written counts, and its answer ends, where the disk takes nothing more beside it', async () => {
  const engine = await openTestEngine({ model: await serveTestModel([says('One.')]) });
  const record = join(engine.dataFolder, 'sessions', engine.id, 'session.json');
  // With a folder in its place the record can't be replaced, while `messages.jsonl` beside it
  // still takes lines. A failed save of the record must not undo the question or stop the answer.
  rmSync(record);
  mkdirSync(record);
  expect((await engine.prompt('1')).status).toBe(204);
  await engine.idle();
  expect((await engine.messages()).map(({ parts }) => parts[0].text)).toEqual(['1', 'One.']);
});

test('what is written during an answer stands after it', async () => {
  const model = await serveTestModel([
    calls([['write', { filePath: 'a.md', content: '' }]]),
    says('One.'),
    says('Two.'),
  ]);
  const engine = await openTestEngine({ model, permission: { write: 'ask' } });
  await engine.prompt('1');
  // Once the permission is asked for, the first answer is held halfway, so the note and the second
  // question are certain to be written during it.
  const { id } = await engine.eventually(async () => {
    const { body } = await engine.ask('GET /permission');
    expect(body).toHaveLength(1);
    return body[0];
  });
  const parts = [{ type: 'text', text: 'A note' }];
  await engine.ask(`POST /session/${engine.id}/message`, { noReply: true, parts });
  await engine.prompt('2');
  await engine.ask(`POST /session/${engine.id}/permissions/${id}`, { response: 'once' });
  await engine.idle();
  // A message whose first part has no text, such as the one with the tool call, drops out of the
  // list here.
  const texts = (await engine.messages()).flatMap(({ parts }) => parts[0].text ?? []);
  expect(texts).toEqual(['1', 'One.', 'A note', '2', 'Two.']);
  // Request 0 led to the tool call and request 1 follows its result, still within the first
  // answer. The note was on disk by then, but its turn had not come.
  expect(JSON.stringify(model.requests[1])).not.toContain('A note');
});

test('what is taken back hides at once, comes back when that is asked for, and goes with the next question', async () => {
  const model = await serveTestModel([says('One.'), says('Two.'), says('Three.'), says('Summary.')]);
  const engine = await openTestEngine({ model });
  await engine.prompt('1');
  await engine.idle();
  await engine.prompt('2');
  await engine.idle(2);
  const before = await engine.messages();
  // Index 0 is the first question, so all four messages hide. The comparison after `unrevert`
  // covers ids and times too: they come back as they were, not as copies.
  await engine.ask(`POST /session/${engine.id}/revert`, { messageID: before[0].info.id });
  expect(await engine.messages()).toEqual([]);
  await engine.ask(`POST /session/${engine.id}/unrevert`);
  expect(await engine.messages()).toEqual(before);
  // Index 2 is the second question; it hides together with its answer, and the third question then
  // takes their place for good.
  await engine.ask(`POST /session/${engine.id}/revert`, { messageID: before[2].info.id });
  expect(await engine.messages()).toEqual(before.slice(0, 2));
  await engine.prompt('3');
  await engine.idle(3);
  expect((await engine.messages()).map(({ parts }) => parts[0].text)).toEqual(['1', 'One.', '3', 'Three.']);
  expect(JSON.stringify(model.requests[2])).not.toContain('Two.');

  // A summary is also a new message, so it takes the place of the hidden third question and its
  // answer.
  await engine.ask(`POST /session/${engine.id}/revert`, { messageID: (await engine.messages())[2].info.id });
  await engine.ask(`POST /session/${engine.id}/summarize`, { providerID: 'box', modelID: 'clever', auto: false });
  expect((await engine.messages()).at(-1)).toMatchObject({ info: { summary: true }, parts: [{ text: 'Summary.' }] });
});

test('a fork begins with what came before the message, under a name that tells it', async () => {
  const model = await serveTestModel([says('One.'), says('Two.')]);
  const engine = await openTestEngine({ model });
  await engine.prompt('Привет! Составь отчёт о продажах за третий квартал для совета директоров.');
  await engine.idle();
  await engine.prompt('2');
  await engine.idle(2);
  const original = await engine.messages();
  const { body: fork } = await engine.ask(`POST /session/${engine.id}/fork`, { messageID: original[2].info.id });
  // The greeting is left out of the title. The 50th character falls inside «совета», so the cut
  // goes back to the end of «для», and the ellipsis follows.
  expect(fork.title).toBe('Составь отчёт о продажах за третий квартал для… (fork #1)');
  const copied = await engine.messages(fork.id);
  expect(copied.map(({ parts }) => parts[0].text)).toEqual([original[0].parts[0].text, 'One.']);
  // Copies get new ids, so the answer's parent has to be the copied question and not the original
  // one.
  expect(copied[1].info.parentID).toBe(copied[0].info.id);
  // The number at the end is raised, not followed by a second one. Without a `messageID` the whole
  // conversation is copied.
  expect((await engine.ask(`POST /session/${fork.id}/fork`, {})).body.title).toMatch(/\(fork #2\)$/);

  const elsewhere = join(engine.directory, 'fork');
  const move = { sessionID: fork.id, destination: { directory: elsewhere } };
  await engine.ask('POST /experimental/control-plane/move-session', move);
  expect((await engine.ask(`GET /session/${fork.id}`)).body.directory).toBe(elsewhere);
});

test('a note asks nothing, and a part can be replaced', async () => {
  // With no replies scripted, the empty list of requests at the end shows that neither the note
  // nor the change of its part reached the model.
  const model = await serveTestModel([]);
  const engine = await openTestEngine({ model });
  const parts = [{ type: 'text', text: 'Missed', synthetic: true, metadata: { orvantaNote: 'task-missed' } }];
  const { body: note } = await engine.ask(`POST /session/${engine.id}/message`, { noReply: true, parts });
  expect(note).toMatchObject({ info: { role: 'user' }, parts });
  // Keeps the ids, which say what is to be replaced, and leaves `metadata` out: that it is gone
  // afterwards shows that the new part replaces the old one and isn't merged into it.
  const { metadata: _, ...part } = { ...note.parts[0], text: '', ignored: true };
  await engine.ask(`PATCH /session/${engine.id}/message/${note.info.id}/part/${part.id}`, part);
  expect((await engine.messages())[0].parts).toEqual([part]);
  expect(model.requests).toEqual([]);
});
