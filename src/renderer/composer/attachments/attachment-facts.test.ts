import { expect, test } from 'vitest';
import type { Attachment, AttachmentStatus } from '../../thread-runtime/attachment.ts';
import { type AttachmentFacts, hasSomethingToSend, sendHint } from './attachment-facts.ts';

const READING: AttachmentStatus = { type: 'running', reason: 'uploading', progress: 0 };
const chip = (status: AttachmentStatus, facts: AttachmentFacts = {}): Attachment & AttachmentFacts => ({
  id: 'a',
  type: 'file',
  name: 'a.txt',
  contentType: 'text/plain',
  status,
  ...facts,
});

test.each([
  ['no text, no files', '', [], false],
  ['blank text', ' \n', [], false],
  ['text', 'а', [], true],
  ['text beside a refused file', 'а', [chip({ type: 'incomplete', reason: 'error' })], true],
  ['a refused file', '', [chip({ type: 'incomplete', reason: 'error' })], false],
  ['a file that is being read', '', [chip(READING)], false],
  ['a file that the server prepares', '', [chip(READING, { preparing: { since: 1 } })], true],
  ['a finished file', '', [chip({ type: 'complete' })], true],
  ['one ready file of two', '', [chip(READING), chip({ type: 'requires-action', reason: 'composer-send' })], true],
])('%s can be sent: %3$s', (_, text, chips, sendable) => {
  expect(hasSomethingToSend(text, chips)).toBe(sendable);
});

const REFUSED = chip({ type: 'incomplete', reason: 'error' });

test.each([
  ['', [chip(READING)], 'Документ ещё читается'],
  ['а', [chip(READING)], null],
  ['', [chip(READING, { preparing: { since: 1 } })], null],
  ['', [REFUSED], '«a.txt» не прочитался и не уйдёт с сообщением'],
  ['', [REFUSED, chip(READING)], '«a.txt» не прочитался и не уйдёт с сообщением. Документ ещё читается'],
  ['а', [REFUSED, { ...REFUSED, name: 'b.txt' }], '«a.txt», «b.txt» не прочитались и не уйдут с сообщением'],
])('before %j is sent with its files, the button says: %3$s', (text, chips, hint) => {
  expect(sendHint(text, chips)).toBe(hint);
});
