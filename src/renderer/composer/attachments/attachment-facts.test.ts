/*
 * Checks the two decisions behind the send button, whether a message would carry anything and
 * which hint it shows, on plain attachment objects without a composer or server.
 */
import { expect, test } from 'vitest';
import type { Attachment, AttachmentStatus } from '../../thread-runtime/attachment.ts';
import { type AttachmentFacts, hasSomethingToSend, sendHint } from './attachment-facts.ts';

const READING: AttachmentStatus = { type: 'running', reason: 'uploading', progress: 0 };
/**
 * The facts lie beside the attachment's own fields, where `factsOf` looks for them.
 */
const chip = (status: AttachmentStatus, facts: AttachmentFacts = {}): Attachment & AttachmentFacts => ({
  id: 'a',
  type: 'file',
  name: 'a.txt',
  contentType: 'text/plain',
  status,
  ...facts,
});

// A running file counts only with `preparing`, whatever moment that holds; one file that can go is
// enough.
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
])('whether there is anything to send: %s', (_, text, chips, sendable) => {
  expect(hasSomethingToSend(text, chips)).toBe(sendable);
});

const REFUSED = chip({ type: 'incomplete', reason: 'error' });

// The reading hint appears only when nothing else can be sent, so the text «а» silences it.
// Refused files are named in any case, and two hints are joined by a full stop.
test.each([
  ['Документ ещё читается', '', [chip(READING)]],
  [null, 'а', [chip(READING)]],
  [null, '', [chip(READING, { preparing: { since: 1 } })]],
  ['«a.txt» не прочитался и не уйдёт с сообщением', '', [REFUSED]],
  ['«a.txt» не прочитался и не уйдёт с сообщением. Документ ещё читается', '', [REFUSED, chip(READING)]],
  ['«a.txt», «b.txt» не прочитались и не уйдут с сообщением', 'а', [REFUSED, { ...REFUSED, name: 'b.txt' }]],
])('the button says %j beside a file and the text %j', (hint, text, chips) => {
  expect(sendHint(text, chips)).toBe(hint);
});
