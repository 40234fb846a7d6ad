/*
 * Runs waitForTables against a scripted server and a clock that leaps ahead, so that waits of up
 * to fifteen minutes pass at once. A row of the table gives the server's answers in short form;
 * replyOf turns them into box replies, and ask feeds them in and collects the outcome, the waits
 * asked for, the stages told and the time spent. The clock moves by skipped holds and by the
 * pauses of the waiting code, which makes the times exact.
 */
import { expect, test } from 'vitest';
import type { ThreadTable } from '../../../contract/file-preparation.ts';
import type { BoxReply } from '../../../shared/box-reply.ts';
import { leapingClock } from '../../time/test-clock.ts';
import { waitForTables } from './wait-for-tables.ts';

const FILE_IDS = [`fil_${'1'.repeat(32)}`];

type Answer = 'silence' | 'unknown' | `${'' | ThreadTable['state']}${'' | ':' | ':prepare' | ':assemble' | ':relate'}`;

/** An answer "ready:relate" tells of one table and of what is pending; without a colon the server names no stages. */
function replyOf(answer: Answer): BoxReply {
  if (answer === 'silence') return { outcome: 'unreachable' };
  if (answer === 'unknown') return { outcome: 'response', status: 404, body: { error: 'not_found' } };
  // Splitting ':' gives two empty strings: no table, and an empty pending list, so all is done.
  // The answer '' gives just one, and the body then lacks the pending key, which is how a server
  // without stages looks.
  const [state = '', pending] = answer.split(':');
  const tables = state ? [{ title: 'Год', parts: 2, fileIds: FILE_IDS, state }] : [];
  const body = { tables, ...(pending !== undefined && { pending: pending ? [pending] : [] }) };
  return { outcome: 'response', status: 200, body };
}

/** The server gives one answer after another, the last for ever; each takes as long as it was allowed to, or no time. */
async function ask(answers: readonly Answer[], { maxWaitMs = 900_000, holds = true } = {}) {
  const clock = leapingClock();
  const left = [...answers];
  const waits: number[] = [];
  const told: string[] = [];
  const known = await waitForTables(
    {
      clock,
      async readFromBox(path) {
        const waitMs = Number(new URL(path, 'http://box').searchParams.get('waitMs'));
        waits.push(waitMs);
        const answer = left.length > 1 ? left.shift()! : left[0]!;
        // An unreachable server costs no time here, so a silence is measured by the pauses alone:
        // two silences make 4000 ms, and 45 of them reach 90 000.
        if (holds && answer !== 'silence') clock.skip(waitMs);
        return replyOf(answer);
      },
    },
    {
      threadId: 'ses_1',
      fileIds: FILE_IDS,
      maxWaitMs,
      retry: true,
      signal: new AbortController().signal,
      onStatus: ({ stage }) => void told.push(stage),
    },
  );
  const [table] = known?.tables ?? [];
  // Null stays null, while an answer without tables becomes an empty string; the rows tell the two
  // apart.
  return { result: known && [table?.state, table?.reason].filter(Boolean).join(' '), waits, told, tookMs: clock.now() };
}

test.each<[string, readonly Answer[], object]>([
  [
    'a table in the making',
    ['assembling:assemble', 'ready:'],
    { result: 'ready', waits: [0, 50_000], told: ['assemble'] },
  ],
  ['no tables', [':'], { result: '', waits: [0] }],
  ['a server that knows nothing of tables', ['unknown'], { result: '', waits: [0] }],
  ['a server that forgets the chat', ['assembling:assemble', 'unknown'], { result: 'failed not_assembled' }],
  ['a server that is silent', ['silence'], { result: null, tookMs: 90_000 }],
  ['a server that falls silent', ['assembling:assemble', 'silence'], { result: null, tookMs: 90_000 }],
  [
    'a server that is back in time',
    ['silence', 'silence', 'ready:'],
    { result: 'ready', waits: [0, 0, 0], tookMs: 4000 },
  ],
  ['a server that falls silent at the relations', ['ready:relate', 'silence'], { result: 'ready' }],
  ['relations that take long', ['ready:relate'], { result: 'ready', waits: [0, 50_000], told: ['relate', 'relate'] }],
  ['a refusal before the relations', ['failed:relate'], { result: 'failed', waits: [0] }],
  ['a table that is never ready', ['assembling:assemble'], { result: 'failed not_assembled', tookMs: 900_000 }],
  ['a server that names no stages', ['', 'ready'], { result: 'ready', waits: [0, 50_000], told: [] }],
  ['such a server after a silence', [...Array<Answer>(30).fill('silence'), '', 'ready'], { result: 'ready' }],
])('%s', async (_, answers, outcome) => {
  // Keys that a row leaves out aren't compared, but a list such as waits must match in full.
  expect(await ask(answers)).toMatchObject(outcome);
});

test('a server that does not hold its answers back is not pressed', async () => {
  const { waits, tookMs } = await ask(['assembling:prepare'], { holds: false });
  // The first two questions go out at 0 and the later ones 2000 ms apart, which makes 452 by the
  // deadline at 900 000.
  expect(waits.length).toBeLessThan(500);
  expect(tookMs).toBe(900_000);
  // Without stages the wait ends at the second quick answer in a row. The first question doesn't
  // count, the second is followed by a pause, and the third ends it at 2000 ms.
  expect(await ask(['assembling'], { holds: false })).toMatchObject({ result: 'failed not_assembled', tookMs: 2000 });
});

test('a message that has waited long enough gets one look', async () => {
  expect(await ask(['assembling:assemble'], { maxWaitMs: 0 })).toMatchObject({
    result: 'failed not_assembled',
    waits: [0],
  });
  // Nothing was heard of the tables, so the outcome is null and not a failed table.
  expect(await ask(['silence'], { maxWaitMs: 0 })).toMatchObject({ result: null, waits: [0] });
});
