/*
 * Tests the skill search policy against a pretend server whose answers can be changed between
 * calls, and a clock that moves when a test says so. The tests cover which skills are kept, how
 * long an answer holds, when the server is asked again after a failure, and what a caller gets
 * while the server is slow.
 */
import { expect, test } from 'vitest';
import { SYSTEM_SKILL_NAMES } from '../../../contract/system-skill-names.ts';
import type { BoxReply } from '../../../shared/box-reply.ts';
import { createTestLog } from '../../server/test-log.ts';
import { type SkillSearchPolicyDeps, skillSearchPolicy } from './skill-search-policy.ts';

const CONFIG = { dsn: '', telemetryEnabled: false, environment: '', release: '', dynamicToolSearch: true };
/**
 * The third skill is both marked and a system skill, so the expected lists also show that a name
 * isn't kept twice.
 */
const OFFERED = [
  { name: 'ours', orvanta: true },
  { name: 'theirs', orvanta: false },
  { name: SYSTEM_SKILL_NAMES[1], orvanta: true },
];
const config = (body: unknown): BoxReply => ({ outcome: 'response', status: 200, body });

/**
 * The readers look at server and clock on each call, so a test changes the next answer by
 * assigning to them. Entries in deps come last and replace the defaults, even with undefined.
 */
function policyOf(deps: Partial<SkillSearchPolicyDeps> = {}) {
  const { logger, lines } = createTestLog();
  const asked = { config: 0, skills: 0 };
  const clock = { ms: 1_000_000 };
  const server = { config: config(CONFIG), skills: OFFERED as readonly { name: string; orvanta?: boolean }[] | null };
  const policy = skillSearchPolicy({
    async read() {
      asked.config += 1;
      return server.config;
    },
    async listOffered() {
      asked.skills += 1;
      if (!server.skills) throw new Error('Skill catalog answered with status 500');
      return server.skills;
    },
    clientVersion: '0.28.0',
    logger,
    nowMs: () => clock.ms,
    ...deps,
  });
  return { policy, asked, clock, server, lines };
}

// The rows with null skills would make listOffered throw and log a line. The empty log therefore
// shows that an application without search never asks for the skills.
test.each([
  ['the marked skills stay', {}, OFFERED, true, ['ours']],
  ['without skills, only our own stay', {}, [], true, []],
  ['a server that marks none leaves them all', {}, [{ name: 'theirs' }], false, []],
  ['an old application reads of them all', { clientVersion: '0.27.9' }, null, false, []],
  ['so does one without a version', { clientVersion: undefined }, null, false, []],
])('%s', async (_, deps, skills, search, marked) => {
  const { policy, server, lines } = policyOf(deps);
  server.skills = skills;
  expect(await policy.current()).toEqual({ search, keep: [...SYSTEM_SKILL_NAMES, ...marked] });
  expect(lines).toEqual([]);
});

// Two calls at once share one reading. It holds for 59,999 ms and is stale at 60,000; each failure
// then puts off the next try by 5000 ms.
test('the last good answer holds while the server gives none, and is asked for rarely', async () => {
  const { policy, asked, clock, server, lines } = policyOf();
  const [first, second] = await Promise.all([policy.current(), policy.current()]);
  expect([first, asked]).toEqual([second, { config: 1, skills: 1 }]);

  const afterMs = async (ms: number) => {
    clock.ms += ms;
    expect(await policy.current()).toEqual(first);
    return asked.config;
  };
  expect(await afterMs(59_999)).toBe(1);
  server.skills = null;
  expect(await afterMs(1)).toBe(2);
  expect(lines).toEqual(['chat: could not read the skill search policy']);
  expect(await afterMs(4999)).toBe(2);
  // An unreachable server and a body that the schema refuses count as failures without a warning,
  // so the log stays at the one line from the rejected skill list.
  server.config = { outcome: 'unreachable' };
  expect(await afterMs(1)).toBe(3);
  server.config = config({ dsn: 1 });
  expect(await afterMs(5000)).toBe(4);
  expect(lines).toHaveLength(1);

  server.config = config({ ...CONFIG, dynamicToolSearch: false });
  clock.ms += 5000;
  expect((await policy.current()).search).toBe(false);
});

test('nobody waits long for a slow server, whose answer holds once it is there', async () => {
  let answer = (_: BoxReply) => {};
  const slow = new Promise<BoxReply>((resolve) => {
    answer = resolve;
  });
  const { policy } = policyOf({ read: () => slow, waitMs: 10 });
  expect((await policy.current()).search).toBe(false);
  // The first call gave up after 10 ms, but its reading went on. The second call joins that same
  // reading instead of starting another.
  answer(config(CONFIG));
  expect((await policy.current()).search).toBe(true);
});
