/*
 * Checks the Python cell runner end to end: each test starts a local HTTP server with scripted
 * answers, points a real `boxKernel` client at it and looks at the text returned and the requests
 * the server saw. `answering` builds this setup and is shared by nearly all tests. Many cases run
 * with both 120 and 600 seconds, because longer cells take another request path and both must
 * behave alike.
 */
import { expect, test, vi } from 'vitest';
import { boxKernel } from '../../server/box-kernel.ts';
import { type SeenRequest, serve, type TestAnswer } from '../../server/test-server.ts';
import { type Clock, realClock } from '../../time/clock.ts';
import { leapingClock } from '../../time/test-clock.ts';
import { createRunPython } from './run-python.ts';

const CELLS = '/v1/threads/ses_1/kernel/cells';
const cell = { cellId: 'c 1', seq: 1, status: 'ok', preview: '42', ms: 3, wake: null };
const running = { status: 202, body: { ...cell, status: 'running', preview: '', ms: null } };
const forever = new AbortController().signal;

/**
 * `seen` already holds the current request when `answer` is called, so `before` is 0 for the start
 * and 1 for the first read. A test can therefore index a list of answers with it.
 */
async function answering(answer: (request: SeenRequest, before: number) => TestAnswer, clock: Clock = leapingClock()) {
  const server = await serve((request) => answer(request, server.seen.length - 1));
  const { address, seen, close } = server;
  const kernel = boxKernel({ address, getToken: () => 'token' });
  const run = createRunPython({ server: kernel, isTemporary: (chat) => chat === 'temporary', clock });
  return {
    seen,
    close,
    // `args` is spread last, so a test can replace the default code as well as add to it.
    run: (args: object, signal = forever, sessionID = 'ses_1') =>
      run({ sessionID, args: { code: '6 * 7', ...args } }, signal),
  };
}

// Past five minutes, requests go another way.
test.each([undefined, 600])(
  'a cell that may take %s seconds is started once and read until it ends',
  async (seconds) => {
    // The first answer goes to the start, the other six to reads. The four unusable ones in the
    // middle say nothing about the cell, so the loop must keep reading until the seventh request
    // brings the finished one.
    const answers: TestAnswer[] = [
      running,
      running,
      { status: 502, body: '<html>' },
      { body: '<html>' },
      { status: 302, headers: { location: 'https://proxy.example/' } },
      { status: 401 },
      { body: cell },
    ];
    const { run, seen } = await answering((_, before) => answers[before]!);
    expect(await run({ title: ' Считаю\n ответ ', timeoutSeconds: seconds })).toEqual({ output: '42' });
    const [start, ...reads] = seen;
    expect(start).toMatchObject({ line: `POST ${CELLS}`, headers: { authorization: 'Bearer token' } });
    // The title's line break and outer spaces collapse to single spaces. With no timeout given,
    // 120 seconds are sent as 120,000 ms; 600 become 600,000.
    expect(JSON.parse(start!.body)).toEqual({
      code: '6 * 7',
      title: 'Считаю ответ',
      timeoutMs: (seconds ?? 120) * 1000,
    });
    // Everything after the first request is a GET, so a failed read never starts the cell again.
    // The space in the id `c 1` has to arrive as `%20`.
    expect(reads.map(({ line }) => line)).toEqual(answers.slice(1).map(() => `GET ${CELLS}/c%201`));
  },
);

test('a cell that outlives its time is given up, and nobody is told that it still runs who can not know', async () => {
  /** Each read takes as long as it may: there are few until the time is over. */
  const slowClock = () => {
    // Time passes fifteen times faster than on the leaping clock. The budget here is 1,000 +
    // 600,000 = 601,000 ms, and larger steps use it up in fewer reads.
    const clock = leapingClock();
    return { ...clock, now: () => 15 * clock.now() };
  };
  const busy = await answering(() => running, slowClock());
  expect(await busy.run({ timeoutSeconds: 1 })).toEqual({ error: expect.stringContaining('still running') });
  // Only the start got a usable answer. As the last read failed too, the runner can't claim that
  // the cell still runs and has to give the `lost` text.
  const away = await answering((_, before) => (before === 0 ? running : { status: 502 }), slowClock());
  expect(await away.run({ timeoutSeconds: 1 })).toEqual({ error: expect.stringContaining('may have run') });
});

test.each([120, 600])('a start of %s seconds whose answer is lost may have run the cell', async (timeoutSeconds) => {
  const mayHaveRun = { error: expect.stringContaining('may have run') };
  // Half a JSON body that never ends: the server has taken the request, but its answer can't be
  // completed.
  const { run, seen, close } = await answering(() => ({ body: '{', hangs: true }));
  const cutOff = run({ timeoutSeconds });
  // The connection may be cut only after the request has arrived. Cut earlier, the cell could not
  // have run, and another text would be right.
  await vi.waitUntil(() => seen.length === 1);
  close();
  expect(await cutOff).toEqual(mayHaveRun);
  // Nobody listens there any more.
  expect(await run({ timeoutSeconds })).toEqual({ error: expect.stringContaining('could not reach the server') });

  // None of these answers tells whether the cell was started, so each must lead to the cautious
  // text and not to the one that suggests simply trying again.
  for (const answer of [{ status: 504, body: '<html>' }, { body: '<html>' }, { body: 'a'.repeat(5_000_000) }]) {
    expect(await (await answering(() => answer)).run({ timeoutSeconds })).toEqual(mayHaveRun);
  }
});

test('the token goes to no other address', async () => {
  const elsewhere = await serve(() => ({ body: cell }));
  // A 307 asks the client to repeat the same method and body at the new address, so following it
  // would hand the cell over as well. The second server must see no request at all.
  const headers = { location: elsewhere.address.origin };
  const { run } = await answering(() => ({ status: 307, headers }));
  expect(await run({ timeoutSeconds: 600 })).toHaveProperty('error');
  expect(elsewhere.seen).toEqual([]);
});

test.each([120, 600])('whoever stops a cell of %s seconds waits no longer', async (timeoutSeconds) => {
  const stopped = new AbortController();
  // First case: the stop comes while the start itself is still unanswered.
  const starting = await answering(() => ({ body: '', hangs: true }));
  const start = starting.run({ timeoutSeconds }, stopped.signal);
  await vi.waitUntil(() => starting.seen.length === 1);
  stopped.abort();
  expect(await start).toHaveProperty('error');

  const stoppedLater = new AbortController();
  // Second case: the stop comes between reads. The real clock makes the first pause last a full
  // second, so the abort falls inside it and the server sees the start alone.
  const { run, seen } = await answering(() => running, realClock);
  const waiting = run({ timeoutSeconds }, stoppedLater.signal);
  await vi.waitUntil(() => seen.length === 1);
  stoppedLater.abort();
  expect(await waiting).toHaveProperty('error');
  expect(seen).toHaveLength(1);
});

// `toString` exists on every plain object, so looking up the server's error name carelessly would
// find a function. It must count as an unknown error, like the HTML page.
test.each([
  [{ status: 409, body: { error: 'kernel_busy' } }, 'Another cell of this chat is still running'],
  [{ status: 503, body: { error: 'kernel_unavailable' } }, 'The sandbox is not available on this server'],
  [{ status: 409, body: { error: 'toString' } }, 'could not reach the server'],
  [{ status: 503, body: '<html>' }, 'could not reach the server'],
])('a start answered with %j', async (answer, told) => {
  const { run, seen } = await answering(() => answer);
  expect(await run({})).toEqual({ error: expect.stringContaining(told) });
  expect(seen).toHaveLength(1);
});

// A fresh kernel is mentioned only from the second cell on, as the first had no variables to lose.
// The dot doesn't match a line break, so the patterns also fix the order and number of lines.
test.each([
  [{ preview: '' }, /^\(no output\)$/],
  [{ wake: { method: 'fresh' } }, /^42$/],
  [{ wake: { method: 'fresh' }, seq: 2 }, /^The kernel started afresh.*\n42$/],
  [
    { wake: { method: 'replay', detail: '3 cells' }, status: 'error' },
    /^.+replaying.+\(3 cells\)\.\nThe cell failed.+\n42$/,
  ],
  [{ status: 'timeout' }, /^The cell ran out of time.+\n42$/],
])('a cell that ended with %j', async (ended, output) => {
  const { run } = await answering(() => ({ body: { ...cell, ...ended } }));
  expect(await run({})).toEqual({ output: expect.stringMatching(output) });
});

test('what the server would refuse is not sent, and nothing of a temporary chat is', async () => {
  const { run, seen } = await answering(() => ({ body: cell }));
  // Each value lies just outside a limit or has the wrong type. The empty `seen` below proves that
  // they were refused before any request.
  const refused: readonly (readonly [object, string])[] = [
    [{ code: ' \n' }, 'code is required'],
    [{ code: 'a'.repeat(100_001) }, 'code is required'],
    [{ title: 7 }, 'title must be'],
    [{ title: 'т'.repeat(201) }, 'title must be'],
    [{ timeoutSeconds: 601 }, 'timeoutSeconds must be'],
    [{ timeoutSeconds: 1.5 }, 'timeoutSeconds must be'],
    [{ timeoutSeconds: '5' }, 'timeoutSeconds must be'],
  ];
  for (const [args, told] of refused) expect(await run(args)).toEqual({ error: expect.stringContaining(told) });
  expect(await run({}, forever, 'temporary')).toEqual({ error: expect.stringContaining('this is a temporary chat') });
  expect(seen).toEqual([]);
  // The largest values still accepted: the title has 202 characters as given but 200 once trimmed,
  // and a null timeout counts as not given.
  const taken = { code: 'a'.repeat(100_000), title: ` ${'т'.repeat(200)} `, timeoutSeconds: null };
  expect(await run(taken)).toEqual({ output: '42' });
  expect(await run({ title: ' \n' })).toEqual({ output: '42' });
  // `seen[1]` is the call with the blank title, which is left out instead of being sent as an
  // empty string.
  expect(JSON.parse(seen[1]!.body)).not.toHaveProperty('title');
});
