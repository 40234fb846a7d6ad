/*
 * Runs `terminate` against a hand-made engine that records the signals it receives and ends at one
 * chosen signal, or at none. The tests compare those signals and the logged warnings with what is
 * expected. The platform is passed in, so the signal path and the Windows path both run on any
 * machine, and on Windows a tree killer given as the last argument takes the place of the real
 * one. The grace is short because several cases have to wait until it runs out.
 */
import { expect, test, vi } from 'vitest';
import { terminate } from './terminate.ts';

const GRACE_MS = 50;

/** An engine that ends at one of the signals, or was over before. */
function engine(endsAt: string | null) {
  const signals: unknown[] = [];
  let ended = endsAt === 'before';
  let settle = () => {};
  // A promise runs its executor at once, so `settle` already holds the real resolver when `end()`
  // is called below for an engine that was over before.
  const exited = new Promise<void>((resolve) => {
    settle = resolve;
  });
  const end = () => {
    ended = true;
    settle();
  };
  if (ended) end();
  const spawned = {
    child: {
      pid: 20,
      kill(signal?: NodeJS.Signals | number) {
        signals.push(signal);
        // With `endsAt` null no signal matches, so the engine stays alive although `kill` reports
        // that the signal was sent.
        if (signal === endsAt) end();
        return true;
      },
    },
    exited,
    hasExited: () => ended,
    diagnostics: () => '',
    port: async () => 1,
  };
  return { spawned, signals, end };
}

function recordLog() {
  const warnings: string[] = [];
  return { warnings, logger: { info() {}, warn: (message: string) => warnings.push(message), error() {} } };
}

test.each([
  { endsAt: 'before', signals: [], warnings: [] },
  { endsAt: 'SIGTERM', signals: ['SIGTERM'], warnings: [] },
  { endsAt: 'SIGKILL', signals: ['SIGTERM', 'SIGKILL'], warnings: ['Engine ignored SIGTERM; killing it'] },
  {
    endsAt: null,
    signals: ['SIGTERM', 'SIGKILL'],
    warnings: ['Engine ignored SIGTERM; killing it', 'Engine did not report its exit after SIGKILL; leaving it behind'],
  },
])('asks an engine to end before it kills it: $endsAt', async ({ endsAt, ...expected }) => {
  const { spawned, signals } = engine(endsAt);
  const { warnings, logger } = recordLog();
  await terminate(spawned, GRACE_MS, logger, 'linux');
  expect({ signals, warnings }).toEqual(expected);
});

test.each([
  { tree: 'is killed', signals: [] },
  { tree: 'can not be killed', signals: ['SIGKILL'] },
  { tree: 'takes too long to kill', signals: ['SIGKILL'] },
])('on Windows the whole tree $tree', async ({ tree, signals: expected }) => {
  const { spawned, signals, end } = engine('SIGKILL');
  const { warnings, logger } = recordLog();
  await terminate(spawned, GRACE_MS, logger, 'win32', async () => {
    if (tree === 'can not be killed') throw new Error('denied');
    // This promise never settles, so only the grace timer can move `terminate` on to SIGKILL, at
    // which this engine ends. Nothing was rejected, so there is no warning either.
    if (tree === 'takes too long to kill') await new Promise(() => {});
    end();
    return true;
  });
  expect(signals).toEqual(expected);
  expect(spawned.hasExited()).toBe(true);
  expect(warnings).toEqual(tree === 'can not be killed' ? ['Could not kill the engine process tree: denied'] : []);
});

test('on Windows what an ended engine has left is killed, and nothing of its number', async () => {
  const { spawned, signals } = engine('before');
  const killTree = vi.fn<(pid: number, platform: NodeJS.Platform, deps?: object) => Promise<boolean>>();
  killTree.mockRejectedValue(new Error('denied'));
  const { warnings, logger } = recordLog();
  await terminate(spawned, GRACE_MS, logger, 'win32', killTree);
  // The root is skipped because the number 20 may belong to another process by now. The rejected
  // kill is swallowed, so nothing is logged.
  expect(killTree).toHaveBeenCalledExactlyOnceWith(20, 'win32', { skipRoot: true });
  expect([...signals, ...warnings]).toEqual([]);
});
