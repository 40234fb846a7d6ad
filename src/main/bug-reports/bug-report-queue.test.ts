import { randomUUID } from 'node:crypto';
import { mkdtempSync, readdirSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { type BugReportQueue, createBugReportQueue, type QueuedReport } from './bug-report-queue.ts';

const DAY_MS = 24 * 60 * 60 * 1000;
const NOW = Date.now();
const bundle = new Uint8Array([1, 2, 3]);

let dir: string;
let queue: BugReportQueue;
beforeEach(() => {
  dir = join(mkdtempSync(join(tmpdir(), 'queue-')), 'bug-reports');
  queue = createBugReportQueue(dir);
});

const reportOf = (createdAtMs: number): QueuedReport => ({
  id: randomUUID(),
  createdAtMs,
  kind: 'manual',
  facts: {},
  clientTimeMs: createdAtMs,
  attempts: 0,
});

test('keeps the twenty youngest reports of a week, in order', () => {
  const reports = Array.from({ length: 21 }, (_, at) => reportOf(NOW - at * 1000));
  for (const report of reports.toReversed()) queue.add(report, bundle);
  expect(queue.list()).toEqual(reports.slice(0, 20).toReversed());
  expect(queue.sizeBytes()).toBe(60);
  expect(queue.evict(NOW + 7 * DAY_MS - 9_500)).toHaveLength(10);
  expect(readdirSync(dir)).toHaveLength(20);
});

test('what a crash or a foreign hand left behind goes, and costs no other report', async () => {
  const kept = reportOf(NOW);
  queue.add(kept, bundle);
  const stray = { ...reportOf(NOW), id: '../../elsewhere' };
  writeFileSync(join(dir, `${randomUUID()}.json`), '{"id":');
  writeFileSync(join(dir, `${randomUUID()}.json`), JSON.stringify(stray));
  writeFileSync(join(dir, `${randomUUID()}.tar.gz`), bundle);
  writeFileSync(join(dir, `${randomUUID()}.tar.gz.tmp`), bundle);
  expect(queue.evict(NOW)).toEqual([]);
  expect(readdirSync(dir)).toEqual([`${kept.id}.json`, `${kept.id}.tar.gz`]);
  expect(await queue.bundleOf(kept.id)).toEqual(Buffer.from(bundle));
  expect(await queue.bundleOf(randomUUID())).toBeNull();
});

test('a bundle that is still being written is no leftover', async () => {
  const large = reportOf(NOW);
  const written = queue.addLarge(large, new Uint8Array(20_000_000));
  const evicting = setInterval(() => createBugReportQueue(dir).evict(NOW), 0);
  await written;
  clearInterval(evicting);
  expect(await queue.bundleOf(large.id)).toHaveLength(20_000_000);
  expect(queue.list()).toEqual([large]);
});
