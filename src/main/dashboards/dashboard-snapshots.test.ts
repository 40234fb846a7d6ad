/*
 * Runs withDashboardSnapshots over real temporary folders, with either a started test box or two
 * mocked calls as its server. Typically a test lets the wrapped client read or list while the
 * server answers, waits for the files to reach the expected state, then looks at what is still
 * given once the server is away. The waiting is needed because snapshots are written in the
 * background, after the answer has gone out. A second client opened on the same folder plays the
 * next start of the program: only the files connect the two.
 */
import { mkdirSync, readdirSync, readFileSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { ArtifactSummary, ArtifactVersionView } from '../../contract/artifacts.ts';
import { refusal, success } from '../../shared/result.ts';
import { temporaryFolder } from '../engine/test-engine.ts';
import { type BoxArtifacts, boxArtifacts } from '../server/library/box-artifacts.ts';
import { startTestBox } from '../server/test-box.ts';
import { withDashboardSnapshots } from './dashboard-snapshots.ts';

const UNREACHABLE = refusal('unreachable');
/**
 * Zero padding keeps the ids in the order of their numbers when sorted as text, which settled()
 * counts on: idOf(2) ends in 000000000002, idOf(100) in 000000000100.
 */
const idOf = (digit: number) => `6f1c9a52-3a0e-4c55-9b1e-${String(digit).padStart(12, '0')}`;
const [SALES, STOCK, STAFF] = [1, 2, 3].map(idOf) as [string, string, string];

/**
 * The update time follows the head version, so a higher version also looks like a later change; a
 * test that needs them apart passes its own fields in more, which win.
 */
const summary = (id: string, headVersion = 1, more: Partial<ArtifactSummary> = {}): ArtifactSummary => ({
  id,
  kind: 'dashboard',
  title: `Дашборд ${headVersion}`,
  headVersion,
  sourceThreadId: null,
  createdAtMs: 1,
  updatedAtMs: headVersion,
  ...more,
});
const version = (n: number): ArtifactVersionView => ({
  id: `v${n}`,
  n,
  parent: null,
  label: null,
  threadId: null,
  createdAtMs: n,
  spec: { title: `Дашборд ${n}` },
});

/** It is written last. */
const indexIn = (folder: string): readonly ArtifactSummary[] =>
  JSON.parse(readFileSync(join(folder, 'index.json'), 'utf8')).items;

/** A server that lists the given dashboards, and can be away. */
function openSnapshots(folder = temporaryFolder()) {
  // Tests change these fields between calls, and the mocks read them anew at each call.
  const server = { items: [] as ArtifactSummary[], isAway: false };
  const client = {
    version: vi.fn<BoxArtifacts['version']>(async (id, n) => {
      // Comes before the lookup, because only 'unreachable' makes the client turn to its
      // snapshots; 'not_found' is passed on as it is.
      if (server.isAway) return UNREACHABLE;
      const listed = server.items.find((item) => item.id === id);
      return listed && n <= listed.headVersion ? success(version(n)) : refusal('not_found');
    }),
    list: vi.fn<BoxArtifacts['list']>(async (limit = 50) =>
      server.isAway ? UNREACHABLE : success(server.items.slice(0, limit)),
    ),
  };
  const warn = vi.fn<(text: string) => void>();
  // Only version and list exist on this client, so a test that calls another method of
  // BoxArtifacts fails.
  const dashboards = withDashboardSnapshots(client as Partial<BoxArtifacts> as BoxArtifacts, folder, warn);
  const index = () => indexIn(folder);
  // Pass the ids in ascending order: they are compared with sorted names but aren't sorted
  // themselves. The folder must hold these snapshots and the index and nothing else, so a leftover
  // file fails the check too.
  const settled = (...ids: string[]) =>
    vi.waitFor(() => {
      expect(readdirSync(folder).sort()).toEqual([...ids.map((id) => `${id}.json`), 'index.json']);
      expect(
        index()
          .map(({ id }) => id)
          .sort(),
      ).toEqual(ids);
    });
  /** What the person finds without the server. */
  const offline = async () => {
    // The limit of 1 doesn't shorten the answer, since the whole index is returned while the
    // server is away. Afterwards the server is back, even if the test had set it away before.
    server.isAway = true;
    const listed = await dashboards.list(1);
    server.isAway = false;
    return listed.ok ? listed.value.map(({ id, headVersion }) => [id, headVersion]) : [];
  };
  return { folder, server, client, warn, dashboards, index, settled, offline };
}

test('what the server listed opens without it in its last version, also after the next start', async () => {
  const server = await startTestBox({ examples: true });
  const box = boxArtifacts(await server.signIn());
  const written = await box.create({ spec: { title: 'Продажи' } });
  if (written.kind !== 'saved') throw new Error(written.kind);
  // A second version makes the first one an older version, for which no snapshot is expected
  // below.
  await box.addVersion(written.view.artifact.id, { spec: { title: 'Продажи 2' } });
  const listed = await box.list();
  if (!listed.ok) throw new Error(listed.reason);
  // Read through the box itself, so that the expected values don't pass through the code under
  // test.
  const heads = await Promise.all(listed.value.map(({ id, headVersion }) => box.version(id, headVersion)));

  const folder = temporaryFolder();
  const warn = vi.fn<(text: string) => void>();
  withDashboardSnapshots(box, folder, warn).refresh();
  await vi.waitFor(() => expect(indexIn(folder)).toHaveLength(heads.length));

  server.box.fail('* /v1/*', { status: 503 });
  const dashboards = withDashboardSnapshots(box, folder, warn);
  const kept = await dashboards.list(1);
  expect(kept).toEqual({ ok: true, offline: true, value: expect.arrayContaining([...listed.value]) });
  for (const [index, { id, headVersion }] of listed.value.entries()) {
    expect(await dashboards.version(id, headVersion)).toEqual({ ...heads[index], offline: true });
  }
  // The folder keeps one version for a dashboard, here the second, so the refusal for the first
  // comes through unchanged.
  expect(await dashboards.version(written.view.artifact.id, 1)).toEqual(UNREACHABLE);
  expect(warn).not.toHaveBeenCalled();
});

test('reading a version again writes nothing, and an older one replaces none', async () => {
  const { folder, server, dashboards, settled, offline } = openSnapshots();
  server.items = [summary(SALES, 3)];
  await dashboards.version(SALES, 3);
  await settled(SALES);
  // A file that is written anew is another one.
  const places = () => readdirSync(folder).map((name) => statSync(join(folder, name), { bigint: true }).ino);
  // Inode numbers after the first write; finding the same ones at the end shows that neither the
  // snapshot nor the index was replaced.
  const before = places();
  // Shares the folder but not the memory of the first client, so the rule is also checked for what
  // was loaded from disk.
  const next = openSnapshots(folder);
  next.server.items = server.items;
  for (const { version } of [dashboards, next.dashboards]) {
    // Version 2 must not push out the kept version 3, and the second reading of 3 must find
    // nothing to write.
    for (const n of [3, 2, 3]) await version(SALES, n);
  }
  expect(await offline()).toEqual([[SALES, 3]]);
  next.server.isAway = true;
  expect(await next.dashboards.version(SALES, 3)).toEqual({ ...success(version(3)), offline: true });
  expect(places()).toEqual(before);
});

test('a whole list ends the snapshots of what was deleted, and of nothing that was saved meanwhile', async () => {
  const { server, client, dashboards, settled, offline } = openSnapshots();
  server.items = [summary(SALES), summary(STOCK)];
  dashboards.refresh();
  await settled(SALES, STOCK);

  const before = [summary(SALES)];
  let answer = (_: Awaited<ReturnType<BoxArtifacts['list']>>) => {};
  // Holds the list back until answer() is called. The ids held by then, SALES and STOCK, are asked
  // for before the list, so STAFF, which is opened during the wait, isn't among them.
  client.list.mockReturnValueOnce(new Promise((answered) => (answer = answered)));
  dashboards.refresh();
  server.items = [summary(SALES), summary(STAFF)];
  await dashboards.version(STAFF, 1);
  await settled(SALES, STOCK, STAFF);
  // The late answer names SALES alone. STOCK was held before and is missing, so it goes; STAFF is
  // missing too but wasn't held before, so it stays.
  answer(success(before));
  await settled(SALES, STAFF);
  expect(await offline()).toEqual([SALES, STAFF].map((id) => [id, 1]));

  // There may be more than the server lists at once.
  server.items = Array.from({ length: 200 }, (_, index) => summary(idOf(100 + index)));
  // Clearing makes the count of 200 below belong to this sweep alone. A 'not_found' is neither
  // kept nor remembered, so the sweep passes through the whole list without writing.
  client.version.mockClear().mockResolvedValue(refusal('not_found'));
  dashboards.refresh();
  // Snapshots are forgotten before the sweep starts, so by now a wrong removal of SALES or STAFF
  // would have happened.
  await vi.waitFor(() => expect(client.version).toHaveBeenCalledTimes(200));
  await settled(SALES, STAFF);
});

test('what is listed while others are still being read is read after them', async () => {
  const { server, client, dashboards, index } = openSnapshots();
  let answer = (_: Awaited<ReturnType<BoxArtifacts['version']>>) => {};
  // The sweep hangs on version 1 of SALES, which has already been taken off the map of what is to
  // be read.
  client.version.mockReturnValueOnce(new Promise((answered) => (answer = answered)));
  server.items = [summary(SALES), summary(STOCK)];
  dashboards.refresh();
  await vi.waitFor(() => expect(client.version).toHaveBeenCalled());
  // SALES joins the map again at its end, and a Map's iteration also visits entries added during
  // it. The same sweep thus goes on with STOCK, STAFF and then version 2 of SALES.
  server.items = [summary(STAFF), summary(SALES, 2), summary(STOCK)];
  await dashboards.list(200);
  answer(success(version(1)));
  const read = () => Object.fromEntries(index().map(({ id, headVersion }) => [id, headVersion]));
  await vi.waitFor(() => expect(read()).toEqual({ [SALES]: 2, [STOCK]: 1, [STAFF]: 1 }));
});

test('a dashboard that the server cannot give keeps no other from being kept, and is not asked for again', async () => {
  const { server, client, dashboards, settled } = openSnapshots();
  server.items = [summary(SALES), summary(STOCK)];
  // Only the first reading, that of SALES, fails. The sweep then asks for a list, gets one, and so
  // blames the dashboard instead of the server and goes on to STOCK.
  client.version.mockResolvedValueOnce(UNREACHABLE);
  dashboards.refresh();
  await settled(STOCK);
  dashboards.refresh();
  server.items = [summary(STAFF), ...server.items];
  dashboards.refresh();
  await settled(STOCK, STAFF);
  // Three refreshes make three readings: SALES still equals its withheld entry, and STOCK its
  // entry in the index.
  expect(client.version.mock.calls.map(([id]) => id)).toEqual([SALES, STOCK, STAFF]);
  // Version 2 of SALES differs from the withheld entry, which lets it be asked for again.
  server.items = [summary(SALES, 2), summary(STOCK), summary(STAFF)];
  dashboards.refresh();
  await settled(SALES, STOCK, STAFF);
});

test('what the list says of a dashboard replaces what was made of its version', async () => {
  const { server, dashboards, index, settled } = openSnapshots();
  // The title differs from the 'Дашборд 1' in version(1), so the list brings news although the
  // head version is the same.
  server.items = [summary(SALES, 1, { title: 'Как на сервере', updatedAtMs: 1 })];
  await dashboards.version(SALES, 1);
  await settled(SALES);
  dashboards.refresh();
  await vi.waitFor(() => expect(index()).toEqual(server.items));
});

// Each damage is done to a folder that holds SALES in version 2 and STOCK in version 1. The order
// of found matters, as arrays are compared entry by entry.
test.each<[damage: string, (folder: string) => void, found: readonly (readonly [string, number])[]]>([
  [
    'no index',
    (folder) => rmSync(join(folder, 'index.json')),
    [
      [SALES, 2],
      [STOCK, 1],
    ],
  ],
  [
    'half an index',
    (folder) => writeFileSync(join(folder, 'index.json'), '{"items":[{"id'),
    [
      [SALES, 2],
      [STOCK, 1],
    ],
  ],
  ['a lost snapshot', (folder) => rmSync(join(folder, `${SALES}.json`)), [[STOCK, 1]]],
  [
    'a snapshot newer than the index',
    (folder) => {
      const file = join(folder, `${STOCK}.json`);
      writeFileSync(file, JSON.stringify({ summary: summary(STOCK, 5), version: version(5) }));
      // A minute ahead, so that the file is later than the index however coarse the file system's
      // times are.
      utimesSync(file, new Date(), new Date(Date.now() + 60_000));
    },
    [
      [SALES, 2],
      [STOCK, 5],
    ],
  ],
  [
    'what is no snapshot',
    (folder) => {
      // In turn: a half-written temporary file, a proper name with no snapshot in it, a sound
      // snapshot under a name that is no id, and a folder named like a snapshot.
      writeFileSync(join(folder, `${STAFF}.json.tmp`), '{"summ');
      writeFileSync(join(folder, `${STAFF}.json`), 'null');
      writeFileSync(join(folder, 'notes.json'), JSON.stringify({ summary: summary('notes'), version: version(1) }));
      mkdirSync(join(folder, `${idOf(4)}.json`));
    },
    [
      [SALES, 2],
      [STOCK, 1],
    ],
  ],
])('after the next start with %s, the rest is found', async (_, damage, found) => {
  const { folder, server, dashboards, settled } = openSnapshots();
  server.items = [summary(SALES, 2), summary(STOCK)];
  dashboards.refresh();
  await settled(SALES, STOCK);
  damage(folder);
  expect(await openSnapshots(folder).offline()).toEqual(found);
  expect(readdirSync(folder).filter((name) => name.endsWith('.tmp'))).toEqual([]);
});

test('a damaged snapshot is told as missing, and brought anew with the next list', async () => {
  const { folder, server, dashboards, index, settled, offline } = openSnapshots();
  server.items = [summary(SALES)];
  dashboards.refresh();
  await settled(SALES);
  // Valid JSON of the wrong shape, so parsing alone doesn't reveal the damage.
  writeFileSync(join(folder, `${SALES}.json`), '{"summary":{}}');
  server.isAway = true;
  expect(await dashboards.version(SALES, 1)).toEqual(UNREACHABLE);
  // Reading the version has also taken SALES out of the index. The call leaves the server
  // reachable again, which the refresh below needs.
  expect(await offline()).toEqual([]);
  dashboards.refresh();
  await vi.waitFor(() => expect(index()).toEqual(server.items));
  expect(await offline()).toEqual([[SALES, 1]]);
});

test('a folder that cannot be written costs a warning, and no answer', async () => {
  // The path leads to a plain file, so no snapshot can be put beneath it.
  const folder = join(temporaryFolder(), 'file');
  writeFileSync(folder, '');
  const { server, dashboards, warn } = openSnapshots(folder);
  server.items = [summary(SALES)];
  expect(await dashboards.version(SALES, 1)).toEqual(success(version(1)));
  await vi.waitFor(() => expect(warn).toHaveBeenCalledWith(expect.stringMatching(/^Dashboard snapshot failed: /)));
});
