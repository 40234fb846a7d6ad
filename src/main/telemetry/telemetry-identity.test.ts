/*
 * Checks who is reported as the current person when answers come late, out of order or not at all.
 * `makeWorld` keeps the resolver of each question in the order of asking, so a test decides when
 * and how each is answered, and `people` lists what the gate was told.
 */
import { expect, test } from 'vitest';
import type { BoxReply } from '../../shared/box-reply.ts';
import type { IdentifiedPerson } from './telemetry-gate.ts';
import { createTelemetryIdentity } from './telemetry-identity.ts';

/**
 * Leaves out the role, which has to reach the gate as null.
 */
const replyFor = (id: string): BoxReply => ({
  outcome: 'response',
  status: 200,
  body: { user: { id, email: `${id}@example.ru` } },
});

function makeWorld() {
  const questions: ((reply: BoxReply) => void)[] = [];
  const people: (IdentifiedPerson | null)[] = [];
  const identity = createTelemetryIdentity({
    ask: () => new Promise((answer) => questions.push(answer)),
    telemetry: { identify: (person) => people.push(person) },
  });
  return { questions, people, identity };
}

test('only the newest question counts, and none after a sign-out', async () => {
  const { questions, people, identity } = makeWorld();
  const anna = identity.signedIn();
  const boris = identity.signedIn();
  // Boris was asked about second, so his answer counts; Anna's comes from turn 1 while the turn is
  // already 2, and is dropped.
  questions[1]?.(replyFor('boris'));
  questions[0]?.(replyFor('anna'));
  await Promise.all([anna, boris]);
  expect(people).toEqual([{ id: 'boris', email: 'boris@example.ru', role: null }]);

  const late = identity.signedIn();
  // Raises the turn from 3 to 4, so the answer to question 3 is void and only the null of the
  // sign-out is added.
  identity.signedOut();
  questions[2]?.(replyFor('boris'));
  await late;
  expect(people.slice(1)).toEqual([null]);
});

test('asks again only where a signed-in person is still unknown', async () => {
  const { questions, people, identity } = makeWorld();
  // Nobody is signed in yet, so this asks nothing.
  await identity.ensure();
  const first = identity.signedIn();
  // A question is still open, and a second one would only make its answer void.
  await identity.ensure();
  expect(questions).toHaveLength(1);
  // A failed question leaves the person unknown, the one state in which `ensure` asks again.
  questions[0]?.({ outcome: 'unreachable' });
  await first;
  const second = identity.ensure();
  questions[1]?.(replyFor('anna'));
  await second;
  await identity.ensure();
  expect(questions).toHaveLength(2);
  expect(people).toMatchObject([{ id: 'anna' }]);
});
