/*
 * Plays a chat with the practice model and sends the specs it writes to a test box, so that the
 * two are checked against each other. The chat helper holds the message list, and the model gets
 * the whole of it at each step: a saying or a tool's result is appended, then the model's answer
 * is appended and returned as a call or as text. Refusals and receipts are handed to the model in
 * words that the test puts together itself.
 */
import { expect, test } from 'vitest';
import { SHOW_ARTIFACT } from '../../../src/contract/tool-names.ts';
import { readSpecInput } from '../../../src/dashboard-spec/input/read-spec-input.ts';
import { SPEC_ATTEMPTS_SPENT } from '../../../src/dashboard-spec/refusal-phrases.ts';
import { ReadyReply } from '../checked-routes.ts';
import { type AnyJson, openTestBox } from '../open-test-box.ts';
import type { ChatMessage } from './chat-request.ts';
import { practiceModel } from './practice-model.ts';

const tools = [SHOW_ARTIFACT, 'read'].map((name) => ({ function: { name } }));

/** A chat in which the test plays the tools. */
function startChat() {
  const messages: ChatMessage[] = [];
  // Returns at the first call and drops any text before it, so a test sees one step at a time. A
  // string means that the model had nothing more to call.
  const answer = (): { tool: string; args: AnyJson } | string => {
    const pieces = practiceModel(
      { model: 'practice', stream: true, messages, tools },
      { dataset: { id: 'ds_sales_2025', version: 1 }, recordTroubles: { bring: (text) => text } },
    );
    if (pieces instanceof ReadyReply) throw new Error('The model refuses');
    let text = '';
    for (const piece of pieces) {
      if ('text' in piece) text += piece.text;
      if (!('call' in piece)) continue;
      const { tool, args } = piece.call;
      // The id is the index this message is about to get. After the first saying that is "1", and
      // give finds it again as the length less one, so a result must follow its call directly.
      const call = { id: `${messages.length}`, function: { name: tool, arguments: args } };
      messages.push({ role: 'assistant', content: null, tool_calls: [call] });
      return { tool, args: JSON.parse(args) };
    }
    messages.push({ role: 'assistant', content: text });
    return text;
  };
  return {
    say(content: string) {
      messages.push({ role: 'user', content });
      return answer();
    },
    give(content: string) {
      messages.push({ role: 'tool', tool_call_id: `${messages.length - 1}`, content });
      return answer();
    },
  };
}

test('the model makes a dashboard that the box can compute, and then changes it', async () => {
  const anna = await (await openTestBox({ examples: true })).signIn('member');
  const chat = startChat();
  const first = chat.say('Покажи дашборд по продажам');
  expect(first).toMatchObject({ tool: SHOW_ARTIFACT, args: { spec: { version: 2 } } });
  const { status, body } = await anna('POST /v1/artifacts', (first as AnyJson).args);
  expect([status, body.notes]).toEqual([201, undefined]);
  const seeded = await anna(`POST /v1/artifacts/${body.artifact.id}/versions/1/records`, {
    block: 'total',
    limit: 200,
  });
  // The expected total is summed from the raw records, apart from the slice, so the limit has to
  // take in every one of them.
  const revenue = seeded.body.rows.reduce((sum: number, row: number[]) => sum + row[4]!, 0);
  expect(body.version.sliceResults.slices.total.rows).toEqual([[revenue]]);

  const { id: artifactId, title } = body.artifact;
  // A receipt is JSON on its first line with prose below; the model takes the title from it now
  // and the artifact id for the next request.
  const receipt = `${JSON.stringify({ artifactId, version: 1, saved: true, title })}\nShown to the person`;
  expect(chat.give(receipt)).toBe(`Готово: дашборд «${title}».`);
  const { args } = chat.say('столбцы по регионам') as AnyJson;
  expect(args).toMatchObject({ artifactId, spec: { blocks: { length: 3 } } });
  const next = await anna(`POST /v1/artifacts/${artifactId}/versions`, { spec: args.spec });
  expect(next).toMatchObject({ status: 201, body: { version: { n: 2 } } });
});

test('a damaged dashboard can be mended, all but what has not arrived', async () => {
  const anna = await (await openTestBox({ examples: true })).signIn('member');
  const { args } = startChat().say('дашборд битый') as AnyJson;
  const read = readSpecInput(args.spec);
  // The spec arrives as text here. Reading succeeds though its end is cut off, and the value it
  // yields, not the text, is what the box must accept.
  expect(read).toMatchObject({ ok: true, cut: true });
  const notes = (read.ok ? read.repaired : []).join('\n');
  expect(notes).toContain('added a missing closing bracket');
  expect(notes).toContain('escaped a line break');
  expect(notes).toContain('the unfinished entry after "source"');
  expect((await anna('POST /v1/artifacts', { spec: read.ok && read.value })).status).toBe(201);
});

test('the model reads the card that a refusal names, and calls again', () => {
  const chat = startChat();
  const first = chat.say('дашборд с карточкой');
  const card = '/skills of Anna/dashboard/references/catalog/charts/donut.md';
  const refused = `The spec was not accepted, nothing was shown. Fix every point and call show_artifact again with the full spec:\n- Chart type "donut" on "shares": its card was not opened in this chat. Read ${card}, then call show_artifact again.`;
  expect(chat.give(refused)).toEqual({ tool: 'read', args: { filePath: card } });
  // The spec with the donut does not depend on the attempt, so the repeated call equals the first.
  expect(chat.give('# donut')).toEqual(first);
});

test('the model tries other columns until its attempts are spent', async () => {
  const anna = await (await openTestBox({ examples: true })).signIn('member');
  const chat = startChat();
  const tried = new Set<string>();
  let call = chat.say('дашборд с ошибкой') as AnyJson;
  for (let attempt = 1; attempt <= 3; attempt += 1) {
    const { status, body } = await anna('POST /v1/artifacts', call.args);
    expect(status).toBe(422);
    tried.add(body.errors[0].message);
    const repeat = 'Fix it yourself and call show_artifact again now';
    // The first two refusals invite another call and the third forbids it. The phrase is shared
    // with the code that looks for it.
    const end = attempt < 3 ? repeat : `the ${SPEC_ATTEMPTS_SPENT}. Do not call show_artifact again`;
    call = chat.give(`The spec was not accepted\n- ${body.errors[0].message}\n${end}`);
  }
  expect(tried.size).toBe(3);
  expect(call).toBe('Построить дашборд в этот раз не получилось.');
});
