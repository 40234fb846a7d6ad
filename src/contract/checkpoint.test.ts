/*
 * Checks which chat envelopes the checkpoint schema accepts and which messages it gives for the
 * others. One valid envelope is the shared base: each test replaces some of its top-level members
 * and reads the resulting issues as pairs of path and message. Whole lists are compared, so the
 * order of the issues counts as much as their wording.
 */
import { expect, test } from 'vitest';
import { CheckpointEnvelope } from './checkpoint.ts';

const digest = 'ab'.repeat(32);
const file = { id: digest, mime: 'text/csv', storage_backend: 'local' };
/**
 * The skills default to an empty list because message_skills is a required member.
 */
const message = (id: string, message_skills: string[] = []) => ({ raw: { id, role: 'user' }, message_skills });
const part = (id: string, messageID: string, ordinal?: number) => ({ raw: { id, messageID }, ordinal });

/**
 * Sits on the edges of the rules and still passes: the ordinals 0, 9 and 5 of m1 have a gap and
 * are out of order, m2 uses no ordinals, and p5 names a message that the envelope doesn't list.
 */
const envelope = {
  device: { id: 'dev', platform: 'linux' },
  files: [file],
  thread: { raw: { id: 'ses' }, origin_device_id: 'dev', execution_target: 'local' },
  messages: [message('m1', ['s1', 's2']), message('m2')],
  parts: [part('p1', 'm1', 0), part('p2', 'm1', 9), part('p3', 'm1', 5), part('p4', 'm2'), part('p5', 'elsewhere')],
};

/**
 * Replaces whole members, not parts of them: a change with parts drops all five parts of the base.
 * An accepted envelope gives an empty list.
 */
const issuesOf = (change: object) =>
  CheckpointEnvelope.safeParse({ ...envelope, ...change }).error?.issues.map(({ path, message }) => [
    path.join('.'),
    message,
  ]) ?? [];

test('a whole chat passes, its engine records untouched', () => {
  const read = CheckpointEnvelope.parse(envelope);
  // Compares by identity, so a schema that rebuilt the record, even with equal content, would fail
  // here.
  expect(read.parts[0]!.raw).toBe(envelope.parts[0]!.raw);
});

test('every broken rule of an envelope is named, in order', () => {
  // The parts of m2 come first, so its issue precedes that of m1: messages are judged in the order
  // in which their first explicit ordinal appears.
  const mixed = [part('p4', 'm2'), part('p5', 'm2', 1)];
  const repeated = [part('p1', 'm1', 0), part('p2', 'm1', 5), part('p3', 'm1', 5)];
  // Three equal files give one issue, since a list is reported by its first duplicate.
  expect(issuesOf({ files: [file, file, file], parts: [...mixed, ...repeated] })).toEqual([
    ['files', `duplicate file id "${digest}" within one checkpoint`],
    ['parts', 'message "m2" mixes explicit and positional part ordinals in one checkpoint'],
    ['parts', 'duplicate part ordinal 5 for message "m1" within one checkpoint'],
  ]);
  // In a, b, b, a the repeat of b is met before that of a, so b is named.
  expect(
    issuesOf({
      messages: [message('m1'), message('m1', ['a', 'b', 'b', 'a'])],
      parts: [part('p1', 'm1'), part('p1', 'm1')],
    }),
  ).toEqual([
    ['messages', 'duplicate message id "m1" within one checkpoint'],
    ['parts', 'duplicate part id "p1" within one checkpoint'],
    ['messages.1.message_skills', 'duplicate skill ref "b" on one message'],
  ]);
});

test('an engine record without its ids is refused at each of them', () => {
  const idIssue = (key: string) => `raw.${key} must be a non-empty id of at most 256 characters`;
  expect(issuesOf({ parts: [{ raw: { id: 'p', messageID: '' } }] })).toEqual([
    ['parts.0.raw.messageID', idIssue('messageID')],
  ]);
  // A null record and an absent one give the same three issues, and the checks across the
  // envelope, which would read ids from the record, don't run.
  for (const parts of [[{ raw: null }], [{}]]) {
    expect(issuesOf({ parts })).toEqual([
      ['parts.0.raw', 'raw must be a JSON object'],
      ['parts.0.raw.id', idIssue('id')],
      ['parts.0.raw.messageID', idIssue('messageID')],
    ]);
  }
  expect(issuesOf({ messages: [{ raw: { id: 'm', text: '\ud83d' }, message_skills: [] }] })).toEqual([
    ['messages.0.raw.text', 'raw is not canonicalizable: string contains an unpaired high surrogate'],
  ]);
});

test.each([
  ['an unknown member', { extra: 1 }],
  ['an unknown member of a file', { files: [{ ...file, name: 'a.csv' }] }],
  ['a chat that runs on the server', { thread: { ...envelope.thread, execution_target: 'server-sandbox' } }],
  [
    '65 skills',
    {
      messages: [
        message(
          'm',
          Array.from({ length: 65 }, (_, i) => `s${i}`),
        ),
      ],
    },
  ],
])('%s is refused', (_, change) => {
  // Counts the issues without reading their text, so each case must break exactly one rule.
  expect(issuesOf(change)).toHaveLength(1);
});
