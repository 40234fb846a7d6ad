/*
 * Runs the browser calls against a scripted application: the `answer` passed to `testHost` picks a
 * reply from the request body, and the tests then compare the result with the recorded requests
 * and questions. One test feeds `answerOf` directly, to cut the stream at chosen places. The
 * others go through `forward` and cover its ways out of the loop: a plain answer, a follow-up
 * call, a refusal and an error.
 */
import { expect, it } from 'vitest';
import type { JsonObject } from '../../contract/json-object.ts';
import { testHost } from '../test-host.ts';
import { answerOf, forward } from './call-browser.ts';

/**
 * By default the call has not happened yet and is to be repeated (`retry: true`). `more` comes
 * last, so a test can override any field.
 */
const consent = (site: string, more: JsonObject = {}) => ({
  host: site,
  origin: `https://${site}`,
  site: `https://${site}`,
  url: `https://${site}/page`,
  frame: false,
  navigation: false,
  allowed: false,
  retry: true,
  ...more,
});

// Size 1 splits every record, and 1000 exceeds the stream, so it arrives whole.
it.each([1, 2, 7, 1000])('reads progress and answer from pieces of %i characters', async (size) => {
  // The blank lines are to be skipped, the escaped `\\n` must not end a record, and the last
  // record has no line break after it.
  const stream = '{"progress":{"step":1}}\n\n  \n{"progress":{"step":2}}\n{"output":"Готово\\nсовсем"}';
  async function* pieces() {
    for (let start = 0; start < stream.length; start += size) yield stream.slice(start, start + size);
  }
  const shown: unknown[] = [];
  // It fails on purpose: progress that can't be shown must not cost the call its answer.
  const metadata = async ({ metadata: progress }: { metadata: JsonObject }) => {
    shown.push(progress);
    throw new Error('Nobody shows it');
  };
  expect(await answerOf(pieces(), { metadata })).toEqual({ output: 'Готово\nсовсем' });
  expect(shown).toEqual([{ step: 1 }, { step: 2 }]);
});

it('asks for each site that the tool needs, and repeats the call with the consent so far', async () => {
  const { host, context, calls, questions } = await testHost({
    conversations: { subtask: { parentID: 'chat' } },
    answer({ body: { consented = [] } }) {
      // The count of consents picks the reply: 0 asks for `a.example`, 1 for `b.example`, and 2
      // gives the page.
      const given = (consented as string[]).length;
      if (given < 2) return { body: { output: 'Ask first', consent: consent(['a.example', 'b.example'][given]!) } };
      return { body: { output: 'The page', metadata: { browserTab: { id: 't1' } }, attachments: [] } };
    },
  });
  const answer = await forward(host, 'look', { tabId: 't1' }, { ...context, sessionID: 'subtask' });
  // The empty `attachments` list is left out of the result.
  expect(answer).toEqual({ output: 'The page', metadata: { browserTab: { id: 't1' } } });
  // The subtask stays the caller, while `sessionID` is that of its parent chat.
  const caller = { conversation: 'subtask', message: context.messageID };
  const call = { sessionID: 'chat', ...caller, tool: 'look', args: { tabId: 't1' } };
  expect(calls.map(({ body }) => body)).toEqual([
    call,
    { ...call, consented: ['https://a.example'] },
    { ...call, consented: ['https://a.example', 'https://b.example'] },
  ]);
  expect(questions[0]).toEqual({
    permission: 'browser_site',
    patterns: ['a.example'],
    always: [],
    metadata: {
      host: 'a.example',
      site: 'https://a.example',
      url: 'https://a.example/page',
      frame: false,
      navigation: false,
      allowed: false,
    },
  });
});

it('does not repeat what has already happened: it goes on with what follows, or ends', async () => {
  const follow = { tool: 'look', args: { tabId: 't1' } };
  const { host, context, calls } = await testHost({
    answer: ({ body: { tool } }) =>
      tool === 'look'
        ? { body: { output: 'The new page' } }
        : {
            body: {
              output: 'Clicked',
              consent: consent('a.example', { retry: false, ...(tool === 'go' && { follow }) }),
            },
          },
  });
  // `go` is done and names a follow-up, so both outputs are joined; `key` names none, so the loop
  // ends with its own output.
  expect(await forward(host, 'go', { ref: 'l1' }, context)).toBe('Clicked\nThe new page');
  expect(await forward(host, 'key', { key: 'Enter' }, context)).toBe('Clicked');
  expect(calls.map(({ body }) => body.tool)).toEqual(['go', 'look', 'key']);
});

it('what has happened stays told where the person refuses the site that it led to', async () => {
  const refusals = async (retry: boolean) => {
    const { host, context } = await testHost({
      answer: () => ({
        body: { output: 'Clicked', metadata: { browserOutcome: 'moved-on' }, consent: consent('a.example', { retry }) },
      }),
      ask: () => Promise.reject(new Error('The person said no')),
    });
    return forward(host, 'go', { ref: 'l1' }, context);
  };
  // The work was done, so the refusal is added to its output and `site-refused` replaces
  // `moved-on`. With `retry: true` nothing was done, and the refusal itself fails the call.
  expect(await refusals(false)).toEqual({
    output: 'Clicked\nThe person said no',
    metadata: { browserOutcome: 'site-refused' },
  });
  await expect(refusals(true)).rejects.toThrow('The person said no');
});

it('fails with a sentence for the model', async () => {
  const { host, context } = await testHost({
    answer({ body: { tool } }) {
      // It asks again after each consent: eight are granted, and the ninth request for one ends
      // the call.
      if (tool === 'look') return { body: { output: '', consent: consent('a.example') } };
      if (tool === 'links') return { status: 503 };
      // Blank lines hold no record at all, whereas `table` gets a record without an `output`; the
      // two fail with different words.
      return { body: tool === 'find' ? '\n\n' : { metadata: {} } };
    },
  });
  const fails = (tool: string) => expect(forward(host, tool, {}, context)).rejects;
  await fails('look').toThrow('Orvanta browser asked about too many sites in one call; try again');
  await fails('links').toThrow('Orvanta browser answered 503');
  await fails('find').toThrow('Orvanta browser gave no answer');
  await fails('table').toThrow('Orvanta browser gave no output');
});
