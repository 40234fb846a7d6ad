import { unzipSync } from 'fflate';
import { expect, test } from 'vitest';
import { type Ask, openTestBox } from '../open-test-box.ts';

const DASHBOARDS = '/v1/artifacts';

const spec = (title: string, more: object = {}) => ({
  version: 2,
  title,
  datasets: [],
  slices: {},
  blocks: [],
  ...more,
});
const note = (id: string, text: string) => ({ id, kind: 'note', text });

async function exampleOf(ask: Ask) {
  const [dashboard] = (await ask(`GET ${DASHBOARDS}`)).body.items;
  return `${DASHBOARDS}/${dashboard.id}`;
}

test('a turn makes one version of a dashboard, and the next turn another', async () => {
  const anna = await (await openTestBox()).signIn('member');
  const created = await anna(`POST ${DASHBOARDS}`, { spec: spec('Один'), threadId: 't', turnId: 'turn 1' });
  expect(created).toMatchObject({
    status: 201,
    body: { artifact: { title: 'Один', headVersion: 1, sourceThreadId: 't' } },
  });
  const dashboard = `${DASHBOARDS}/${created.body.artifact.id}`;
  const add = async (body: object) => (await anna(`POST ${dashboard}/versions`, body)).body;

  expect(await add({ spec: spec('Два'), turnId: 'turn 1' })).toMatchObject({ version: { n: 1, parent: null } });
  expect(await add({ spec: spec('Три'), turnId: 'turn 2' })).toMatchObject({ version: { n: 2, parent: 1 } });
  expect(await add({ spec: spec('Четыре') })).toMatchObject({ version: { n: 3, parent: 2 } });
  // A dashboard of the first version holds its own numbers: each write stays.
  expect(await add({ spec: { title: 'Пять' }, parent: 1, turnId: 'turn 3' })).toMatchObject({
    version: { n: 4, parent: 1 },
  });
  expect(await add({ spec: { title: 'Шесть' }, turnId: 'turn 3' })).toMatchObject({ version: { n: 5, parent: 4 } });
  expect(await add({ spec: spec('Семь'), parent: 9 })).toEqual({ error: 'parent_not_found' });

  expect((await anna(`GET ${dashboard}/versions`)).body.items.map(({ n }: { n: number }) => n)).toEqual([
    1, 2, 3, 4, 5,
  ]);
  expect((await anna(`GET ${dashboard}/versions/1`)).body.spec.title).toBe('Два');
  expect((await anna(`GET ${dashboard}`)).body).toMatchObject({ artifact: { title: 'Шесть' }, version: { n: 5 } });
  expect((await anna(`GET ${dashboard}/versions/6`)).status).toBe(404);
});

test('the last changed dashboard leads a list as long as asked, and each person has their own', async () => {
  const { signIn } = await openTestBox();
  const [anna, admin] = [await signIn('member'), await signIn('admin')];
  const [first] = [
    await anna(`POST ${DASHBOARDS}`, { spec: spec('А') }),
    await anna(`POST ${DASHBOARDS}`, { spec: spec('Б') }),
  ];
  const dashboard = `${DASHBOARDS}/${first.body.artifact.id}`;
  await anna(`POST ${dashboard}/versions`, { spec: spec('В') });
  expect((await anna(`GET ${DASHBOARDS}`)).body.items).toMatchObject([{ title: 'В' }, { title: 'Б' }]);
  expect((await anna(`GET ${DASHBOARDS}?limit=1`)).body.items).toMatchObject([{ title: 'В' }]);

  expect((await admin(`GET ${DASHBOARDS}`)).body.items).toEqual([]);
  const missing = { status: 404, body: { error: 'not_found' } };
  for (const path of ['', '/versions', '/versions/1', '/versions/1/datasets', '/versions/1/recipe?block=b']) {
    expect(await admin(`GET ${dashboard}${path}`)).toEqual(missing);
  }
  expect(await admin(`POST ${dashboard}/versions`, { spec: spec('Г') })).toEqual(missing);
  expect(await admin(`POST ${dashboard}/versions/1/records`, { block: 'b' })).toEqual(missing);
});

test('a block is replaced within the version before', async () => {
  const anna = await (await openTestBox()).signIn('member');
  const before = spec('Отчёт', { blocks: [note('a', 'Было'), note('b', 'Остаётся')] });
  const { artifact } = (await anna(`POST ${DASHBOARDS}`, { spec: before })).body;
  const patch = (blockId: string, block: unknown) =>
    anna(`POST ${DASHBOARDS}/${artifact.id}/versions`, { patch: { blockId, block } });
  const { body } = await patch('a', '{ "kind": "note", "text": "Стало", }');
  expect(body.version.spec).toEqual({ ...before, blocks: [note('a', 'Стало'), note('b', 'Остаётся')] });
  expect(body.repaired).toHaveLength(1);
  expect(await patch('c', {})).toMatchObject({
    status: 422,
    body: { error: 'invalid_spec', errors: [{ block: 'c' }] },
  });
});

test.each([
  ['{"title":"Т"}', 0],
  ['Вот дашборд:\n```json\n{"title":"Т"}\n```', 1],
  ['{"title":"Т","blocks":[{"text":"a,]",},],}', 1],
])('the text %j is read as a dashboard', async (text, repairs) => {
  const anna = await (await openTestBox()).signIn('member');
  const { status, body } = await anna(`POST ${DASHBOARDS}`, { spec: text });
  expect([status, body.artifact.title, body.repaired?.length ?? 0]).toEqual([201, 'Т', repairs]);
  if (text.includes('a,]')) expect(body.version.spec.blocks).toEqual([{ text: 'a,]' }]);
});

test.each([
  ['no object at all', 'not valid JSON'],
  ['{"title": "unfinished', 'not valid JSON'],
  [
    spec('Т', { slices: { s: { dataset: 'ds_sales_2025', measures: [{ id: 'm', agg: 'sum', column: 'Цена' }] } } }),
    'column "Цена" is not in the dataset',
  ],
  [
    spec('Т', { slices: { s: { dataset: 'ds_sales_2025', group_by: [{ column: 'Регион', grain: 'week' }] } } }),
    'column "Регион" is of type string, not date',
  ],
  [spec('Т', { slices: { s: { dataset: 'ds_other', measures: [] } } }), '"ds_other" is not in datasets'],
  [spec('Т', { slices: { s: { measures: [] } } }), 'slices.s.dataset'],
])('a dashboard with a fault is refused with a reason: %j', async (faulty, reason) => {
  const anna = await (await openTestBox({ examples: true })).signIn('member');
  const { status, body } = await anna(`POST ${DASHBOARDS}`, { spec: faulty });
  expect([status, body.error]).toEqual([422, 'invalid_spec']);
  expect(JSON.stringify(body.errors)).toContain(JSON.stringify(reason).slice(1, -1));
});

test('the records behind a point add up to its number', async () => {
  const anna = await (await openTestBox({ examples: true })).signIn('member');
  const dashboard = await exampleOf(anna);
  const { spec, sliceResults } = (await anna(`GET ${dashboard}`)).body.version;
  const [month, revenue] = sliceResults.slices.by_month.rows[3];
  expect(month).toBe('2025-04-01');

  const records = async (body: object) => (await anna(`POST ${dashboard}/versions/2/records`, body)).body;
  const page = await records({
    block: 'months',
    points: [{ month, revenue }],
    where: [{ kind: 'category', column: 'Регион', values: ['Казань', 'Урал'] }],
    order: { column: 'Выручка', direction: 'desc' },
    offset: 1,
    limit: 3,
  });
  expect(page).toMatchObject({ lineage: 'rows', total: 6, offset: 1, limit: 3 });
  expect(page.point).toEqual({
    records: 9,
    measures: [{ id: 'revenue', title: 'Выручка', agg: 'sum', point: revenue, records: revenue, matches: true }],
  });
  const place = page.columns.findIndex(({ name }: { name: string }) => name === 'Выручка');
  const shown = page.rows.map((row: number[]) => row[place]);
  expect(shown).toEqual([...shown].sort((one, other) => other - one));
  expect(await records({ block: 'total' })).toMatchObject({ total: 108, point: { measures: [{ matches: true }] } });
  expect(await records({ block: 'nothing' })).toMatchObject({ error: 'invalid_request' });

  const recipe = (await anna(`GET ${dashboard}/versions/2/recipe?block=regions`)).body;
  expect(recipe.steps.map(({ kind }: { kind: string }) => kind)).toEqual(['file', 'step', 'dataset', 'slice']);
  expect(recipe.steps[0]).toMatchObject({ name: spec.sources[0].file, deleted: false });
});

test('records leave as files only when the organisation allows it, and it sees which have left', async () => {
  const { signIn } = await openTestBox({ examples: true });
  const [anna, admin] = [await signIn('member'), await signIn('admin')];
  const version = `${await exampleOf(anna)}/versions/2`;
  const workbook = () => anna(`POST ${version}/records/xlsx`, { block: 'regions', points: [{ region: 'Урал' }] });
  const sheet = Buffer.from(unzipSync((await workbook()).body)['xl/worksheets/sheet1.xml']!).toString();
  expect(sheet.match(/<row>/g)).toHaveLength(1 + 36);
  expect(sheet).toContain('Урал');
  expect(sheet).not.toContain('Казань');

  const { rowsAllowed, datasets } = (await anna(`GET ${version}/datasets`)).body;
  expect([rowsAllowed, datasets.length]).toEqual([true, 1]);
  const file = (await anna(`GET ${version}/datasets/${datasets[0].id}`)).body;
  expect([file.length, file.subarray(0, 4).toString()]).toEqual([datasets[0].sizeBytes, 'PAR1']);
  expect((await admin('GET /v1/admin/export-events')).body.items).toMatchObject([
    { kind: 'dataset_parquet', rows: 108, bytes: file.length },
    { kind: 'records_xlsx', rows: 36, version: 2 },
  ]);

  await admin('PATCH /v1/admin/data-policy', { htmlRowsForbidden: true, recordsExportForbidden: true });
  expect(await workbook()).toEqual({ status: 403, body: { error: 'forbidden_by_admin' } });
  expect((await anna(`GET ${version}/datasets`)).body).toEqual({ rowsAllowed: false, deniedBy: 'admin', datasets: [] });
  expect((await anna(`GET ${version}/datasets/${datasets[0].id}`)).body).toEqual({ error: 'rows_not_allowed' });
});

test('a dashboard without datasets has no records', async () => {
  const anna = await (await openTestBox()).signIn('member');
  const { artifact, version } = (await anna(`POST ${DASHBOARDS}`, { spec: { title: 'Т' } })).body;
  expect(version.records).toBe('unavailable');
  const path = `${DASHBOARDS}/${artifact.id}/versions/1`;
  const unavailable = { status: 409, body: { error: 'records_unavailable' } };
  expect(await anna(`POST ${path}/records`, { block: 'b' })).toEqual(unavailable);
  expect(await anna(`GET ${path}/recipe?block=b`)).toEqual(unavailable);
  expect((await anna(`GET ${path}/datasets`)).body).toEqual({ rowsAllowed: true, datasets: [] });
});
