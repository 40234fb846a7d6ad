/*
 * Plays turns written as strings against the compaction limits: a letter is a compaction's id, a
 * dot is work done in between.
 */
import { expect, test } from 'vitest';
import { CompactionRun } from './compaction-run.ts';

test.each([
  ['without work in between, the third', 'abc', 'c'],
  ['work starts the row anew', 'ab.cd.', ''],
  ['a row after work', 'ab.cde', 'e'],
  ['the same one told twice', 'aabbab', ''],
  ['the tenth of a turn, whatever was done', 'a.b.c.d.e.f.g.h.i.j', 'j'],
  ['each further one, until the turn has ended', 'abc.d', 'cd'],
])('a turn is over the limit: %s', (_, turn, over) => {
  const run = new CompactionRun();
  // `noteWork` returns nothing, so dots drop out; in 'ab.cde' the row restarts at c, and only e,
  // its third, stays.
  const past = [...turn].filter((step) => (step === '.' ? run.noteWork() : run.noteCompaction(step)));
  expect([past.join(''), run.over()]).toEqual([over, over !== '']);
});
