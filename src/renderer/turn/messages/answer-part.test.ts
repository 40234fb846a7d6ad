/*
 * Pins down how the engine's record of a tool call becomes a part of a shown message: its outcome,
 * the name and arguments it shows, its pictures and its id. The cases build their parts with one
 * helper and state only what differs from a plain call.
 */
import { expect, test } from 'vitest';
import type { MessagePart } from '../../thread-runtime/thread-message.ts';
import { distinctToolCallIds, stillRunning, toolCallPart } from './answer-part.ts';

/**
 * Later spreads win: `state` can replace the default input, and `part` any field of the call.
 */
const call = (state: object, part: object = {}) =>
  toolCallPart({ tool: 'read', callID: 'c', messageID: 'm', state: { input: { path: 'a' }, ...state }, ...part }, 'p');

// An empty output is still a result. A stop is told by the error's text or by the metadata, and
// shows neither a result nor an error; the duration is 8 - 5 = 3.
test.each([
  ['running', { status: 'running' }, { artifact: { step: 'm' } }],
  ['done', { status: 'completed', output: '', title: 'A' }, { result: '', artifact: { step: 'm', title: 'A' } }],
  ['failed', { status: 'error', error: 'No file' }, { result: 'No file', isError: true, artifact: { step: 'm' } }],
  ['stopped', { status: 'error', error: 'Tool execution aborted' }, { artifact: { step: 'm', interrupted: true } }],
  [
    'stopped while it was waiting',
    { status: 'error', error: 'x', metadata: { interrupted: true }, time: { start: 5, end: 8 } },
    { artifact: { step: 'm', interrupted: true, metadata: { interrupted: true }, durationMs: 3 } },
  ],
])('a call that is %s', (state, given, shown) => {
  const part = call(given);
  expect(part).toEqual({ type: 'tool-call', toolCallId: 'c', toolName: 'read', args: { path: 'a' }, ...shown });
  // A stopped call has no result either, yet it must not be taken for one that runs.
  expect('status' in stillRunning(part)).toBe(state === 'running');
});

// The name in the input takes the place of `call_tool` behind the prefix, and missing arguments
// become {}. With '-send' the call keeps its own name and whole input.
test.each([
  [{ name: 'mail-send', arguments: { to: 'a' } }, 'orvanta_mail-send', { to: 'a' }],
  [{ name: 'mail-send' }, 'orvanta_mail-send', {}],
  [{ name: '-send' }, 'orvanta_call_tool', { name: '-send' }],
])('a connector called with %j shows as %s', (input, toolName, args) => {
  expect(call({ input }, { tool: 'orvanta_call_tool' })).toMatchObject({ toolName, args });
});

test('of what a call attached, only embedded pictures are shown', () => {
  // Only the first may pass: the others are an SVG, data with a quote in it and a remote address.
  // The null entry must do no harm.
  const urls = [
    'data:image/png;base64,AA==',
    'data:image/svg+xml;base64,AA==',
    'data:image/png;base64,A"A',
    'https://a/b.png',
  ];
  const attachments = [...urls.map((url) => ({ url })), null];
  expect(call({ status: 'completed', attachments }).artifact?.images).toEqual([urls[0]]);
});

test('calls that share an id are told apart, and stay the same objects', () => {
  const ids = (content: readonly MessagePart[]) =>
    content.map((part) => (part.type === 'tool-call' ? part.toolCallId : part.type));
  // The second 'a' becomes 'a#1', so the call that came with that id moves on to 'a#1#1', and the
  // next 'a' finds 'a#1' taken and gets 'a#2'.
  const content = ['a', 'a', 'a#1', 'a', 'b'].map((callID) => call({}, { callID }));
  const distinct = distinctToolCallIds([{ type: 'text', text: '…' }, ...content]);
  expect(ids(distinct)).toEqual(['text', 'a', 'a#1', 'a#1#1', 'a#2', 'b']);
  const again = distinctToolCallIds(content);
  // Compared by identity, shifted by one for the text part in front.
  expect(again.every((part, index) => part === distinct[index + 1])).toBe(true);
  expect(ids(distinctToolCallIds(distinct))).toEqual(ids(distinct));
});
