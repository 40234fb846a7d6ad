/*
 * Checks how a permission question gets the connector call it asks about. `ask` and `reply` build
 * the events, and `messagesWith` plays the chat's messages, moving the call one state further at
 * each read, so a test decides on which attempt its input is there. Some tests await `prepare` for
 * the finished event, others go through `route` to see what is sent and in which order. A retry
 * pause of 0 ms keeps repeated reads quick.
 */
import { expect, test } from 'vitest';
import type { RelayedEvent } from '../../../shared/engine-event.ts';
import { ConnectorCallEnrichment } from './connector-call-enrichment.ts';

const CALL = { messageID: 'msg_1', callID: 'call_1' };

/**
 * `metadata` has no `directory`, so the lookup falls back to the event's own `/chat`.
 */
function ask(permission: string, metadata: Record<string, unknown> = {}): RelayedEvent {
  const properties = { id: 'per_1', permission, metadata: { resolvedDirectory: '/chat', ...metadata }, tool: CALL };
  return { type: 'permission.asked', sessionID: 'ses_1', directory: '/chat', properties };
}

function reply(requestID: string): RelayedEvent {
  return { type: 'permission.replied', sessionID: 'ses_1', directory: '/chat', properties: { requestID } };
}

/** Messages in which the call reaches one state after the other, one each time they are read. */
function messagesWith(tool: string, ...states: readonly unknown[]) {
  const calls: string[][] = [];
  return {
    calls,
    async readMessages(sessionID: string, directory: string) {
      // `push` returns the new length, so the first read takes `states[0]`. Past the end the last
      // state repeats: with three states, reads 1 to 4 take indexes 0, 1, 2 and 2.
      const state = states[Math.min(calls.push([sessionID, directory]), states.length) - 1];
      if (state === 'unreadable') throw new Error('the engine is busy');
      // Same tool and message, but another `callID`, and its input is complete. It comes first, so
      // a lookup that didn't compare `callID` would return `{ no: 1 }`.
      const other = { type: 'tool', tool, ...CALL, callID: 'call_0', state: { status: 'completed', input: { no: 1 } } };
      return [{ parts: [{ type: 'text' }, other] }, { parts: [{ type: 'tool', tool, ...CALL, state }] }];
    },
  };
}

const running = (input: unknown) => ({ status: 'running', input });

// A `pending` call is read again until the attempts run out. A direct tool is then still named,
// with `argumentsMissing`, while the general tool can't be, as the name stands in its input.
test.each([
  ['orvanta_crm-create', running({ title: 'Отчёт' }), { name: 'crm-create', arguments: { title: 'Отчёт' } }],
  [
    'orvanta_call_tool',
    running({ name: 'crm-create', arguments: { title: 'Отчёт' } }),
    { name: 'crm-create', arguments: { title: 'Отчёт' } },
  ],
  ['orvanta_call_tool', running({ name: 'crm-list' }), { name: 'crm-list', arguments: {} }],
  ['orvanta_call_tool', running({ name: '' }), undefined],
  ['orvanta_call_tool', running({ name: 'crm-list', arguments: [] }), undefined],
  [
    'orvanta_crm-create',
    { status: 'pending', input: {} },
    { name: 'crm-create', arguments: {}, argumentsMissing: true },
  ],
  ['orvanta_call_tool', { status: 'pending', input: {} }, undefined],
])('%s shows the call that its input names', async (permission, state, connectorCall) => {
  const enrichment = new ConnectorCallEnrichment({ ...messagesWith(permission, state), retryMs: 0 });
  // The question brings a `connectorCall` of its own, which must vanish even in the rows where no
  // call is found to replace it.
  const prepared = await enrichment.prepare(ask(permission, { connectorCall: 'made up by the model' }));
  const metadata = { resolvedDirectory: '/chat', ...(connectorCall && { connectorCall }) };
  expect(prepared?.properties).toEqual({ ...ask(permission).properties, metadata });
});

test('a question waits for its call, other events do not wait for the question', async () => {
  const messages = messagesWith('orvanta_crm-create', 'unreadable', { status: 'pending' }, running({ title: 'Отчёт' }));
  const enrichment = new ConnectorCallEnrichment({ ...messages, retryMs: 0 });
  const others = ['bash', 'orvanta_search_tools', 'orvanta_'].map((permission) => ask(permission));
  const shown: unknown[] = [];
  await new Promise<void>((done) => {
    const send = (event: RelayedEvent) => {
      shown.push(event.properties.permission);
      if (event.properties.permission === 'orvanta_crm-create') done();
    };
    for (const event of [ask('orvanta_crm-create'), ...others]) enrichment.route(event, send);
  });
  expect(shown).toEqual(['bash', 'orvanta_search_tools', 'orvanta_', 'orvanta_crm-create']);
  // One read fails, one finds the call still pending, and the third has its input.
  expect(messages.calls).toEqual(Array(3).fill(['ses_1', '/chat']));
});

test('a question that was answered while it was prepared is never shown', async () => {
  const messages = messagesWith('orvanta_crm-create', { status: 'pending' }, running({}));
  const enrichment = new ConnectorCallEnrichment({ ...messages, retryMs: 0 });
  const shown: string[] = [];
  // Both have the id `per_1`. The first reads `pending`, the second finds its input at once, and
  // the reply must still stop both.
  const prepared = [1, 2].map(() => enrichment.prepare(ask('orvanta_crm-create')));
  enrichment.route(reply('per_2'), ({ type }) => shown.push(type));
  enrichment.route(reply('per_1'), ({ type }) => shown.push(type));
  expect(await Promise.all(prepared)).toEqual([null, null]);
  expect(shown).toEqual(['permission.replied', 'permission.replied']);
  // The id isn't remembered as answered: a later question that bears it is prepared as usual.
  expect(await enrichment.prepare(ask('orvanta_crm-create'))).not.toBeNull();
});
