/*
 * Feeds the meter what the engine's hooks would and compares the bodies that reach the
 * application. The sizes of the texts are chosen so that, at four bytes a token, each field of a
 * report has its own known number.
 */
import { expect, it } from 'vitest';
import { testHost } from '../test-host.ts';
import { createContextMeter } from './context-meter.ts';

const MESSAGES = [{ type: 'text', text: 'x'.repeat(40) }];
/**
 * The connector block has 363 + 37 bytes of tags, so 100 tokens. Once both blocks are cut out, 15
 * bytes with two line breaks remain as rules, rounded up to 4. The skill entry's 29 bytes make 8.
 */
const SYSTEM = [
  `<env>12</env>\n<mcp_instructions>${'x'.repeat(363)}</mcp_instructions>`,
  'Skills provide specialized help\n<available_skills><skill><name>a</name></skill></available_skills>',
];

async function startMeter() {
  const { host, calls } = await testHost({ answer: () => ({ body: '' }) });
  const meter = createContextMeter(host.settings);
  // Reports are sent without waiting, so their number is polled, and a set leaves their order
  // open.
  const reports = async (count: number) => {
    await expect.poll(() => calls.length).toBe(count);
    return new Set(calls.map(({ body }) => body));
  };
  const request = (sessionID: string, system = SYSTEM) => {
    // Messages come first: noteSystem reports nothing for a chat that has no measure yet.
    meter.noteMessages([{ info: { sessionID }, parts: MESSAGES }]);
    meter.noteSystem(sessionID, system);
  };
  return { meter, request, reports };
}

it('reports what fills a request, with the latest form of each tool of the engine itself', async () => {
  const { meter, request, reports } = await startMeter();
  meter.noteTool('read', { description: 'x'.repeat(4000) });
  // Replaces the 4000 bytes above: 38 and the two of "{}" make 10 tokens, and "write" adds 10 for
  // systemTools of 20.
  meter.noteTool('read', { description: 'x'.repeat(38), jsonSchema: {} });
  meter.noteTool('write', { description: 'x'.repeat(40) });
  for (const countedElsewhere of ['orvanta_crm-find', 'hub_document_read'])
    meter.noteTool(countedElsewhere, { description: 'x'.repeat(400) });
  request('chat');
  const snapshot = {
    kind: 'snapshot',
    sessionID: 'chat',
    systemTools: 20,
    rules: 4,
    connectorInstructions: 100,
    skills: [{ name: 'a', tokens: 8 }],
    messages: 10,
    files: [],
    foundBySearch: 0,
  };
  expect(await reports(1)).toEqual(new Set([snapshot]));
});

it('reports finished answers and summaries, and nothing of subtasks or of requests beside the talk', async () => {
  const { meter, request, reports } = await startMeter();
  const written = (sessionID: string, more = {}) => {
    const info = { sessionID, role: 'assistant', finish: 'stop', tokens: { output: 5, reasoning: 2 }, ...more };
    meter.noteEvent({ type: 'message.updated', properties: { info } });
  };
  meter.noteEvent({ type: 'session.created', properties: { info: { id: 'subtask', parentID: 'chat' } } });
  request('subtask');
  // Without the env tag this is no turn, so no snapshot goes out although the messages were
  // measured.
  request('chat', ['Give the chat a title']);
  written('subtask');
  written('chat', { finish: undefined });
  written('chat', { error: { name: 'Failed' } });
  written('chat', { tokens: {} });
  written('chat');
  // A summary is reported even with 0 tokens, whereas the answer without tokens two lines above
  // isn't.
  written('chat', { tokens: {}, summary: true });
  expect(await reports(2)).toEqual(
    new Set([
      { kind: 'answer', sessionID: 'chat', tokens: 7 },
      { kind: 'summary', sessionID: 'chat', tokens: 0 },
    ]),
  );
});
