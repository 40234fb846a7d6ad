/*
 * Checks that the datasets behind a dashboard's version arrive complete or not at all. A test box
 * shows the usual course, with its budget, its data policy and its session. A prepared server then
 * lists sizes that its files don't keep to, or refuses a file, to show that the budget holds for
 * what arrives as well as for what was promised.
 */
import { expect, test } from 'vitest';
import { askBox } from '../box-fetch.ts';
import { startTestBox } from '../test-box.ts';
import { serve, type TestAnswer } from '../test-server.ts';
import { boxArtifacts } from './box-artifacts.ts';
import { boxDatasetSnapshots } from './box-dataset-snapshots.ts';

const ID = '6f1c9a52-3a0e-4c55-9b1e-0d6a3c1f7e21';
/**
 * `sizeBytes` is only what the list claims; the file itself is given separately. `decimal` is
 * there as a type that dashboards don't know.
 */
const listed = (id: string, sizeBytes: number) => ({
  id,
  version: 2,
  title: id,
  columns: [
    { name: 'Город', type: 'string' },
    { name: 'Сумма', type: 'decimal' },
  ],
  sizeBytes,
});

/** A server that gives what it lists, and maybe not as it has listed it. */
async function offering(datasets: readonly object[], files: Readonly<Record<string, TestAnswer>> = {}) {
  const { address, seen } = await serve(({ line }) => {
    // A request line that ends in a dataset's id asks for its file; the one that ends in
    // `/datasets` asks for the list. A file that the test hasn't given is answered with 404.
    const file = /\/datasets\/(\w+)$/.exec(line)?.[1];
    return file ? (files[file] ?? { status: 404 }) : { body: { rowsAllowed: true, datasets } };
  });
  return { fetchSnapshots: boxDatasetSnapshots({ address, getToken: () => 'token' }), seen };
}

const overBudget = { rowsAllowed: true, tooLarge: true, datasets: [] };

test('the rows behind a dashboard come whole or not at all', async () => {
  const { signIn } = await startTestBox({ examples: true });
  const access = await signIn();
  const listed = await boxArtifacts(access).list();
  const { id = '', headVersion = 0 } = (listed.ok && listed.value[0]) || {};
  const fetchSnapshots = boxDatasetSnapshots(access);
  const whole = await fetchSnapshots(id, headVersion, 1_000_000);
  expect(whole).toMatchObject({ rowsAllowed: true, datasets: [{ title: 'Продажи', columns: { length: 5 } }] });
  const size = whole.datasets[0]!.bytes.length;
  // The budget is inclusive: exactly the file's size is enough, and one byte less is not.
  expect(await fetchSnapshots(id, headVersion, size)).toEqual(whole);
  expect(await fetchSnapshots(id, headVersion, size - 1)).toEqual(overBudget);

  const policy = { method: 'PATCH', path: '/v1/admin/data-policy', json: { htmlRowsForbidden: true } };
  // The policy is changed in an admin's session, while the reader's own session goes on.
  await askBox(await signIn('admin'), policy);
  const withheld = { rowsAllowed: false, deniedByAdmin: true, datasets: [] };
  expect(await fetchSnapshots(id, headVersion, size)).toEqual(withheld);

  access.signOut();
  await expect(fetchSnapshots(id, headVersion, size)).rejects.toThrow('No session to read dataset snapshots');
});

test('more than the budget by the sizes listed: nothing is fetched', async () => {
  // 600 and 500 make 1100, over the budget of 1000. The one request seen is the one for the list.
  const { fetchSnapshots, seen } = await offering([listed('a', 600), listed('b', 500)]);
  expect(await fetchSnapshots(ID, 1, 1000)).toEqual(overBudget);
  expect(seen).toHaveLength(1);
});

// By the list, 4 and 4 fit into 10. After the first file 6 bytes are left, and the second has 7.
// Neither answer ever ends, so a client that waited for the whole file would hang.
test.each<[string, TestAnswer]>([
  ['as its header says', { body: '', headers: { 'content-length': '7' }, hangs: true }],
  ['as it turns out while it arrives', { body: '1234567', hangs: true }],
])('a file longer than listed is given up, %s', async (_, file) => {
  const { fetchSnapshots } = await offering([listed('a', 4), listed('b', 4)], { a: { body: '1234' }, b: file });
  expect(await fetchSnapshots(ID, 1, 10)).toEqual(overBudget);
});

test('a budget that is used up takes an empty file, and a type unknown to dashboards is text', async () => {
  // The first file leaves a budget of 0. The second must still count as a file of no bytes, not as
  // one that didn't fit.
  const { fetchSnapshots } = await offering([listed('a', 4), listed('b', 0)], { a: { body: '1234' }, b: { body: '' } });
  const { datasets } = await fetchSnapshots(ID, 1, 4);
  expect(datasets.map(({ bytes }) => Buffer.from(bytes).toString())).toEqual(['1234', '']);
  expect(datasets[0]?.columns).toEqual([
    { name: 'Город', type: 'string' },
    { name: 'Сумма', type: 'string' },
  ]);
});

test.each<[TestAnswer, string]>([
  [{ status: 403 }, 'Dataset snapshots answered 403'],
  [{ body: { rowsAllowed: true } }, 'Dataset snapshots answer has an unexpected shape'],
  [{ body: '<html>' }, 'Dataset snapshots answer has an unexpected shape'],
])('a list answered with %j', async (answer, message) => {
  const { address } = await serve(() => answer);
  const fetchSnapshots = boxDatasetSnapshots({ address, getToken: () => 'token' });
  await expect(fetchSnapshots(ID, 1, 1000)).rejects.toMatchObject({ name: 'SnapshotsUnavailable', message });
});

test('one file that is refused leaves none', async () => {
  // `b` is listed but not given, so it fails with 404 after `a` has already been fetched.
  const { fetchSnapshots } = await offering([listed('a', 4), listed('b', 4)], { a: { body: '1234' } });
  await expect(fetchSnapshots(ID, 1, 10)).rejects.toThrow('Dataset snapshots answered 404');
});
