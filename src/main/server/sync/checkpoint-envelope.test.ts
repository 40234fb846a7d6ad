/*
 * Builds envelopes from small made-up chats and checks what the server is told of them: descent,
 * kinds of tools, skills, files and deletions. It then cuts an envelope in two and checks that
 * each half can be sent on its own. Two of the tests also run the built envelope through the
 * contract's schema, so that the builder and the contract can't drift apart unnoticed.
 */
import { expect, test } from 'vitest';
import { orvantaMetadata } from '../../../contract/chat-metadata.ts';
import { CheckpointEnvelope } from '../../../contract/checkpoint.ts';
import { buildEnvelope, buildTombstone, sliceByMessages, withMessageTombstones } from './checkpoint-envelope.ts';

const DEVICE = { id: 'laptop', platform: 'linux' } as const;

/**
 * Shared by all tests here, so that no two parts get the same id.
 */
let parts = 0;
const part = (messageID: string, type: string, fields: object = {}) => {
  parts += 1;
  return { id: `p${parts}`, messageID, type, ...fields };
};
const tool = (messageID: string, name: string, input = {}) => part(messageID, 'tool', { tool: name, state: { input } });
const file = (messageID: string, url: string, mime = '') => part(messageID, 'file', { url, mime });
const message = (id: string, ...parts: object[]) => ({ info: { id }, parts });
const build = (
  messages: ReturnType<typeof message>[],
  session = {},
  fork: Parameters<typeof buildEnvelope>[2] = null,
) => buildEnvelope({ session: { id: 'chat', ...session }, messages }, DEVICE, fork);

test('the server learns what a chat descends from', async () => {
  const preset = { id: 'sales', sites: ['example.org'] };
  const session = { parentID: 'parent', metadata: orvantaMetadata(null, false, preset) };
  const fork = { forkedFromThreadId: 'origin', forkedFromMessageId: 'm9' };
  const envelope = await build([], session, fork);
  expect(envelope.thread).toEqual({
    raw: { id: 'chat', ...session },
    origin_device_id: 'laptop',
    execution_target: 'local',
    parent_thread_id: 'parent',
    forked_from_thread_id: 'origin',
    forked_from_message_id: 'm9',
    preset_id: 'sales',
    preset_sites: ['https://example.org'],
  });
  expect(CheckpointEnvelope.safeParse(envelope).error).toBeUndefined();
  // An empty parent or preset id counts as none. The keys themselves are compared, because toEqual
  // would let a key holding undefined pass.
  const plain = await build([], { parentID: '', metadata: { orvanta: { preset: { id: '' } } } });
  expect(Object.keys(plain.thread)).toEqual(['raw', 'origin_device_id', 'execution_target']);
});

test('tools, skills and files are named for the server', async () => {
  const skills = Array.from({ length: 70 }, (_, index) => tool('m2', 'skill', { name: `s${index}` }));
  const envelope = await build([
    message(
      'm1',
      tool('m1', 'bash'),
      tool('m1', 'task'),
      tool('m1', 'orvanta_search'),
      tool('m1', 'skill', { name: ' report ' }),
      tool('m1', 'skill', { name: 'report' }),
      tool('m1', 'skill', { name: ' ' }),
      part('m1', 'text', { tool: 'bash' }),
    ),
    message('m2', ...skills),
    message(
      'm3',
      file('m3', 'data:image/png;base64,AAAA'),
      file('m3', 'data:,%00%00%00', 'image/webp'),
      file('m3', 'data:,%'),
      file('m3', 'data:,a', 'text/plain'),
    ),
  ]);
  // The first seven parts are those of m1. A tool that is neither built in, a subagent nor a skill
  // gets no kind, and neither does a text part, even with a tool's name on it. A skill call with a
  // blank name is still of the skill kind.
  expect(envelope.parts.slice(0, 7).map(({ tool_kind }) => tool_kind)).toEqual([
    'builtin',
    'subagent',
    undefined,
    'skill',
    'skill',
    'skill',
    undefined,
  ]);
  // In m1 the names are trimmed, the repeated one counts once and the blank one is left out, which
  // leaves one. The 70 different names of m2 are cut to 64.
  expect(envelope.messages.map(({ message_skills }) => message_skills.length)).toEqual([1, 64, 0]);
  expect(envelope.messages[0]!.message_skills).toEqual(['report']);
  const [zeros, letter] = envelope.files;
  // AAAA in base64 and %00%00%00 are the same three zero bytes, so they make one file, which keeps
  // the type it was first seen with. The letter's address names no type, so the type comes from
  // its part.
  expect(envelope.files).toMatchObject([
    { mime: 'image/png', size_bytes: 3 },
    { mime: 'text/plain', size_bytes: 1 },
  ]);
  // The two parts with equal bytes point to one file; the one with the broken escape points to
  // none, but stays in the envelope.
  expect(envelope.parts.slice(-4).map(({ file_sha256 }) => file_sha256)).toEqual([
    zeros!.id,
    zeros!.id,
    undefined,
    letter!.id,
  ]);
  expect(CheckpointEnvelope.safeParse(envelope).error).toBeUndefined();
});

test('a deletion tells nothing of the chat but its id', async () => {
  const { thread, ...rest } = await buildTombstone('chat', DEVICE);
  expect(thread).toMatchObject({ raw: { id: 'chat' }, removed: true });
  expect(rest).toEqual({ device: DEVICE, files: [], messages: [], parts: [] });
});

test('halves have their own parts and files, and the removals are shared out like messages', async () => {
  // Of the removals only m0 remains, and once: m1 is still in the chat, and the second m0 is a
  // repeat. That makes five entries to share out.
  const whole = withMessageTombstones(
    await build([
      message('m1', file('m1', 'data:,a')),
      message('m2', file('m2', 'data:,a'), part('m2', 'text')),
      message('m3', file('m3', 'data:,b'), part('elsewhere', 'text')),
      message('m4', file('m4', 'data:,a')),
    ]),
    ['m1', 'm0', 'm0'],
  );
  const [first, second] = sliceByMessages(whole);
  const shape = ({ messages, parts, files }: CheckpointEnvelope) => ({
    messages: messages.map(({ raw, removed }) => (removed ? `-${raw.id}` : raw.id)),
    parts: parts.map(({ raw }) => raw.messageID),
    files: files.length,
  });
  // Five entries split into three and two. The part that names a message outside the chat is in
  // neither half. File a serves both m1 and m2 but is listed once, beside b.
  expect(shape(first!)).toEqual({ messages: ['m1', 'm2', 'm3'], parts: ['m1', 'm2', 'm2', 'm3'], files: 2 });
  // File a is listed here again because m4 needs it and the halves are posted separately.
  expect(shape(second!)).toEqual({ messages: ['m4', '-m0'], parts: ['m4'], files: 1 });
  expect(second!.thread).toEqual(whole.thread);
  const single = await build([message('m1')]);
  // One message can't be cut further. The delivery tells by this single slice that it must send
  // the chat without the message instead of splitting again.
  expect(sliceByMessages(single)).toEqual([single]);
});
