/*
 * Tests through the routes of a box with example data what becomes of dashboards when a file
 * behind them is replaced. Each test opens a fresh box with openSales, uploads a changed CSV with
 * `replace` and reads the dashboard again. The cases are fewer rows, a renamed column, content
 * that is no table, and a table made of several files.
 */
import { expect, test } from 'vitest';
import { type Ask, openTestBox } from '../open-test-box.ts';

const DASHBOARDS = '/v1/artifacts';

async function openSales() {
  const { signIn } = await openTestBox({ examples: true });
  const anna = await signIn('member');
  // Relies on the sales dashboard standing first in the list of a fresh box.
  const { id } = (await anna(`GET ${DASHBOARDS}`)).body.items[0];
  const [file] = (await anna(`GET /v1/files?q=${encodeURIComponent('Продажи 2025')}`)).body.files;
  return { anna, dashboard: `${DASHBOARDS}/${id}`, file: `/v1/files/${file.fileId}` };
}
/**
 * Changes what the file holds at that moment, so several calls in one test build on each other.
 */
const replace = async (ask: Ask, file: string, change: (csv: string) => string) => {
  const csv = (await ask(`GET ${file}/content`)).body.toString();
  return (await ask(`POST ${file}/versions`, Buffer.from(change(csv)))).body;
};
/** The header and the sales of one region. */
const onlyOf = (region: string) => (csv: string) =>
  csv
    .split('\n')
    .filter((line, place) => place === 0 || line.includes(region))
    .join('\n');

test('a replaced file brings a newer version that tells what has changed, and the old one stays', async () => {
  const { anna, dashboard, file } = await openSales();
  const before = (await anna(`GET ${dashboard}`)).body;
  // Sending the same content back must start no refresh. The version numbers below confirm it: two
  // uploads take the dashboard from 2 to 3, not to 4.
  expect(await replace(anna, file, (csv) => csv)).toMatchObject({ unchanged: true, refreshId: null });
  expect(await replace(anna, file, onlyOf('Урал'))).toMatchObject({ refreshId: expect.any(String) });

  const { artifact, version } = (await anna(`GET ${dashboard}`)).body;
  expect([artifact.headVersion, version.parent, artifact.attention]).toEqual([3, 2, null]);
  const was = before.version.sliceResults.slices.total.rows[0][0];
  const is = version.sliceResults.slices.total.rows[0][0];
  // One region's sales are a part of the former rows, so the yearly total has to shrink.
  expect(is).toBeLessThan(was);
  expect(version.refresh).toMatchObject({
    fileName: 'Продажи 2025.csv',
    from: 2,
    changes: [{ block: 'total', title: 'Выручка за год', before: was, after: is }],
    problems: [],
  });
  const recordsOf = async (n: number) =>
    (await anna(`POST ${dashboard}/versions/${n}/records`, { block: 'total' })).body;
  // The old version still counts on the first version of the dataset with its 108 records, the new
  // one on the second with 36. `matches` says that the records add up to the number shown.
  expect([await recordsOf(2), await recordsOf(3)]).toMatchObject([
    { total: 108, dataset: { version: 1 }, point: { measures: [{ matches: true }] } },
    { total: 36, dataset: { version: 2 }, point: { measures: [{ matches: true }] } },
  ]);
  expect((await anna(`GET ${dashboard}/versions/2`)).body).toEqual(before.version);
});

test('a column that is gone needs attention until a chat saves the next version', async () => {
  const { anna, dashboard, file } = await openSales();
  // Replaces the first occurrence, the one in the header, so the rows stay as they were and what
  // fails is whatever needs the old column name.
  await replace(anna, file, (csv) => csv.replace('Штук', 'Количество'));
  const { artifact, version } = (await anna(`GET ${dashboard}`)).body;
  const gone = { code: 'slices_failed', block: 'regions', text: '«Регионы»: в новом файле нет колонки «Штук»' };
  expect(artifact.attention).toMatchObject({ fileName: 'Продажи 2025.csv', problems: [gone] });
  expect(version.refresh).toMatchObject({ changes: [], problems: [gone] });
  // A failed slice does not spoil the others: by_region is missing, and the two that do not need
  // the column are still counted.
  expect(Object.keys(version.sliceResults.slices)).toEqual(['total', 'by_month']);

  // Leaves out the failed slice and keeps the first two blocks, so that nothing in the new spec
  // asks for the missing column.
  const { by_region: _, ...slices } = version.spec.slices;
  const blocks = version.spec.blocks.slice(0, 2);
  const next = await anna(`POST ${dashboard}/versions`, { spec: { ...version.spec, slices, blocks } });
  // The refresh itself had made version 3, hence 4. The save also clears the attention.
  expect(next).toMatchObject({ status: 201, body: { artifact: { headVersion: 4, attention: null } } });
});

test('a file that is no table any more leaves the numbers as they were', async () => {
  const { anna, dashboard, file } = await openSales();
  await replace(anna, file, () => 'PK\0\0');
  // The version stays at 2: an unreadable file brings attention, but no new version.
  expect((await anna(`GET ${dashboard}`)).body.artifact).toMatchObject({
    headVersion: 2,
    attention: { problems: [{ code: 'prepare_failed' }] },
  });
});

test('of a table put together from several files only the replaced part changes', async () => {
  const { anna } = await openSales();
  const [file] = (await anna(`GET /v1/files?q=${encodeURIComponent('апрель')}`)).body.files;
  await replace(anna, `/v1/files/${file.fileId}`, onlyOf('Тула'));
  // The refreshed dashboard now heads the list, unlike in openSales; the title below confirms that
  // it is the right one.
  const [{ id, title }] = (await anna(`GET ${DASHBOARDS}`)).body.items;
  const { total, dataset } = (await anna(`POST ${DASHBOARDS}/${id}/versions/2/records`, { block: 'sum' })).body;
  // The replaced file keeps 4 records for its one town, and the two untouched files give their 16
  // each, 36 in all.
  expect([title, total, dataset.version]).toEqual(['Филиалы, второй квартал', 4 + 16 + 16, 2]);
});
