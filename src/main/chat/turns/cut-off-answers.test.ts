/*
 * Checks that an answer cut off by a sign-out or the end of the program keeps its cause across a
 * restart. Events feed one store, which writes the causes to a temporary file when the end is
 * noted; a second store on the same file then rewrites the errors of loaded messages. Three chats
 * tell the cases apart: a is still answering, b has gone idle, and c lost its engine before the
 * end was noted.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { CUT_OFF_ERRORS, type CutOffCause } from '../../../shared/cut-off-answer.ts';
import type { EngineEvent } from '../../../shared/engine-event.ts';
import { success } from '../../../shared/result.ts';
import { createTestLog } from '../../server/test-log.ts';
import { createCutOffAnswers } from './cut-off-answers.ts';

const STOPPED = { name: 'MessageAbortedError' };
/**
 * With nothing in more, the answer has neither an error nor a completion time, which counts as
 * unfinished.
 */
const answer = (id: string, more: object = {}) => ({
  info: { id, role: 'assistant', time: { created: 1 }, ...more },
  parts: [],
});

const tell = (type: string, sessionID: string, properties: object = {}): EngineEvent => ({
  ...{ id: null, type, sessionID, directory: null, project: null },
  properties: { ...properties },
});

test.each<CutOffCause>(['signed-out', 'ended'])('an answer that is %s in its midst says so for good', async (cause) => {
  const file = join(mkdtempSync(join(tmpdir(), 'orvanta-cut-off-')), 'cut-off-answers.json');
  const { logger } = createTestLog();
  const ending = createCutOffAnswers(file, logger);
  const begin = (chat: string, id: string) => ending.track(tell('message.updated', chat, answer(id)));
  begin('c', 'c1');
  ending.engineGone();
  for (const [chat, id] of [
    ['a', 'a1'],
    ['a', 'a2'],
    ['b', 'b1'],
  ] as const)
    begin(chat, id);
  // The person has stopped this one.
  ending.track(tell('session.idle', 'b'));
  ending.note(cause);

  const next = createCutOffAnswers(file, logger);
  const history = [
    answer('a1', { error: STOPPED }),
    answer('a2', { error: STOPPED }),
    answer('b1', { error: STOPPED }),
  ];
  const errorsIn = async (sessionID: string, messages = history) => {
    const loaded = await next.explained(async () => success(messages))({ sessionID, directory: '/' });
    return loaded.ok && loaded.value.map(({ info }) => info.error);
  };
  const told = { name: 'UnknownError', data: { message: CUT_OFF_ERRORS[cause] } };
  // Chat a began a1 and then a2; only the latest is remembered, so a2 alone gets the cause.
  expect(await errorsIn('a')).toEqual([STOPPED, told, STOPPED]);
  expect(await errorsIn('b')).toEqual([STOPPED, STOPPED, STOPPED]);
  // Unfinished too, but engineGone dropped c1 before note ran, so no cause is on record.
  expect(await errorsIn('c', [answer('c1')])).toEqual([undefined]);
  // An engine that was killed has written no end, and one that was quicker a good one.
  expect(await errorsIn('a', [answer('a2')])).toEqual([told]);
  expect(await errorsIn('a', [answer('a2', { time: { created: 1, completed: 2 } })])).toEqual([undefined]);

  next.forgetChat('a');
  expect(await errorsIn('a')).toEqual([STOPPED, STOPPED, STOPPED]);
});
