/*
 * Tests dashboards through the routes of the box, from saving versions to taking records out as
 * files. Each test opens a box of its own, signs people in and sends requests with the function
 * that signing in gives. Boxes opened with examples hold the sales and the dashboard of two
 * versions, and many expected numbers come from there: 108 sales are 12 months times 3 regions
 * times 3 products. The helpers at the top build a valid spec, so that a test states only what
 * differs from it.
 */
import { unzipSync } from 'fflate';
import { expect, test } from 'vitest';
import { type Ask, openTestBox } from '../open-test-box.ts';

const DASHBOARDS = '/v1/artifacts';

/**
 * Called without rows it still has one, so that specs which aren't about data stay valid. The
 * columns name no types.
 */
const table = (...rows: readonly (readonly unknown[])[]) => ({
  id: 't',
  title: 'Таблица',
  origin: 'conversation',
  columns: [{ name: 'Город' }, { name: 'Сумма' }],
  rows: rows.length > 0 ? rows : [['Казань', 5]],
});
const note = (id: string, text: string) => ({ id, kind: 'note', text });
/**
 * What is given in more replaces whole fields and isn't merged into them: new blocks take the
 * place of the note.
 */
const spec = (title: string, more: object = {}) => ({
  version: 2,
  title,
  datasets: [table()],
  slices: {},
  blocks: [note('a', 'Текст')],
  ...more,
});

/**
 * Takes the first of the list, which leads with the last changed, so it finds the example only
 * while the person has saved nothing else.
 */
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

  // The turn that created the dashboard writes again, so version 1 is replaced: the number stays 1
  // and there is still no parent.
  expect(await add({ spec: spec('Два'), turnId: 'turn 1' })).toMatchObject({ version: { n: 1, parent: null } });
  expect(await add({ spec: spec('Три'), turnId: 'turn 2' })).toMatchObject({ version: { n: 2, parent: 1 } });
  // Without a turn there is no version to replace, so one is added.
  expect(await add({ spec: spec('Четыре') })).toMatchObject({ version: { n: 3, parent: 2 } });
  // The number goes on from the newest version even when the parent is an older one.
  expect(await add({ spec: spec('Пять'), parent: 1, turnId: 'turn 3' })).toMatchObject({
    version: { n: 4, parent: 1 },
  });
  // Half a dashboard never takes the place of a whole one.
  const half = JSON.stringify(spec('Шесть', { blocks: [note('a', 'Текст'), note('b', 'Ещё')] })).slice(0, -9);
  // Turn 3 has made version 4 already, yet the cut text becomes version 5 on top of it. The nine
  // characters cut off are the colon and text of the last note with the closing brackets.
  expect(await add({ spec: half, turnId: 'turn 3' })).toMatchObject({ version: { n: 5, parent: 4 } });
  expect(await add({ spec: spec('Семь'), parent: 9 })).toEqual({ error: 'parent_not_found' });
  // A spec without a version is one of the first version, and may not follow one of the second.
  expect(await add({ spec: { title: 'Числа' } })).toMatchObject({
    errors: [{ message: expect.stringContaining('keep version: 2') }],
  });

  // The two refused writes before this have left no version behind.
  expect((await anna(`GET ${dashboard}/versions`)).body.items.map(({ n }: { n: number }) => n)).toEqual([
    1, 2, 3, 4, 5,
  ]);
  // The first text is gone, since the second write of turn 1 took its place.
  expect((await anna(`GET ${dashboard}/versions/1`)).body.spec.title).toBe('Два');
  expect((await anna(`GET ${dashboard}`)).body).toMatchObject({ artifact: { title: 'Шесть' }, version: { n: 5 } });
  expect((await anna(`GET ${dashboard}/versions/6`)).status).toBe(404);
});

test('a dashboard of the first version holds its own numbers, and each write stays', async () => {
  const anna = await (await openTestBox()).signIn('member');
  const { artifact } = (await anna(`POST ${DASHBOARDS}`, { spec: { title: 'Раз' }, turnId: 'turn' })).body;
  // The same turn writes twice and still gets a second version, unlike the specs with datasets in
  // the test before.
  const next = await anna(`POST ${DASHBOARDS}/${artifact.id}/versions`, { spec: { title: 'Два' }, turnId: 'turn' });
  expect(next.body.version).toMatchObject({ n: 2, spec: { title: 'Два' }, records: 'unavailable' });
});

test('the last changed dashboard leads a list as long as asked, and each person has their own', async () => {
  const { signIn } = await openTestBox();
  const [anna, admin] = [await signIn('member'), await signIn('admin')];
  // Created one after the other, so the second would lead the list if nothing else happened.
  const [first] = [
    await anna(`POST ${DASHBOARDS}`, { spec: spec('А') }),
    await anna(`POST ${DASHBOARDS}`, { spec: spec('Б') }),
  ];
  const dashboard = `${DASHBOARDS}/${first.body.artifact.id}`;
  // A new version renames the first dashboard and moves it ahead of the one created later.
  await anna(`POST ${dashboard}/versions`, { spec: spec('В') });
  expect((await anna(`GET ${DASHBOARDS}`)).body.items).toMatchObject([{ title: 'В' }, { title: 'Б' }]);
  expect((await anna(`GET ${DASHBOARDS}?limit=1`)).body.items).toMatchObject([{ title: 'В' }]);

  expect((await admin(`GET ${DASHBOARDS}`)).body.items).toEqual([]);
  // The same answer is expected on each path, so that nobody can tell the dashboard of another
  // person from one that doesn't exist.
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
  // Each patch is sent under the same turn, which matters for the numbers below.
  const patch = (blockId: string, block: unknown) =>
    anna(`POST ${DASHBOARDS}/${artifact.id}/versions`, { patch: { blockId, block }, turnId: 'turn' });
  // The comma before the brace isn't valid JSON, which makes the one repair that is told. The
  // block has no id in the text; it gets the one named by blockId.
  const { body } = await patch('a', '{ "kind": "note", "text": "Стало", }');
  expect(body.version.spec.blocks).toEqual([note('a', 'Стало'), note('b', 'Остаётся')]);
  expect(body.repaired).toHaveLength(1);
  // Half a block takes the place of no whole one.
  const half = await patch('a', '{ "kind": "insight", "title": "Вывод", "body": "Пото');
  // The cut patch belongs to the turn that made version 2, yet it is added as version 3 and
  // replaces nothing.
  expect([body.version.n, half.body.version.n]).toEqual([2, 3]);
  // The version before has no block c, so there is nothing to replace.
  expect(await patch('c', {})).toMatchObject({
    status: 422,
    body: { error: 'invalid_spec', errors: [{ block: 'c' }] },
  });
});

const sum = { id: 'sum', agg: 'sum', column: 'Сумма' };
/**
 * Refers to the sales of the examples by id and version, without rows. The empty measures come
 * before more, so a case can bring its own. The default block is a note, which shows nothing of
 * the slice.
 */
const sales = (more: object, blocks: readonly object[] = [note('a', 'Текст')]) => ({
  datasets: [{ id: 'ds_sales_2025', version: 1 }],
  slices: { s: { dataset: 'ds_sales_2025', measures: [], ...more } },
  blocks,
});
/**
 * Changes the table that is brought along but keeps its id t, by which the messages name it.
 */
const own = (more: object) => ({ datasets: [{ ...table(), ...more }] });

/**
 * A reason is a part of the message that is expected, not all of it. The first three are worded
 * alike, so the copy that belongs to the administrator reads the same as a dataset that doesn't
 * exist.
 */
const REFUSED: readonly (readonly [change: object, reason: string])[] = [
  [{ datasets: [{ id: 'ds_other', version: 1 }] }, 'dataset "ds_other" version 1 is not available'],
  [{ datasets: [{ id: 'ds_sales_2025', version: 2 }] }, 'dataset "ds_sales_2025" version 2 is not available'],
  [{ datasets: [{ id: 'ds_sales_2025_copy', version: 1 }] }, 'dataset "ds_sales_2025_copy" version 1 is not available'],
  [sales({ measures: [{ ...sum, column: 'Цена' }] }), 'slices.s: column "Цена" is not in the dataset'],
  [sales({ measures: [{ ...sum, column: 'Товар' }] }), 'column "Товар" is of type string, not integer or number'],
  [sales({ group_by: [{ column: 'Регион', grain: 'week' }] }), 'column "Регион" is of type string, not date'],
  [sales({ measures: [{ id: 'm', agg: 'sum' }] }), 'measure "m": sum needs a column'],
  [sales({ group_by: ['Регион'], order: [{ by: 'sum' }] }), 'order refers to "sum"; use one of: Регион'],
  [sales({ group_by: ['Регион', 'Регион'] }), 'named "Регион"'],
  [
    sales({ group_by: ['Регион'], filter: [{ column: 'Штук', op: 'gt', value: 'много' }] }),
    'column "Штук" is of type integer and can\'t be compared with "много"',
  ],
  [
    sales({ group_by: ['Регион'], measures: [{ id: 'n', agg: 'count' }] }, [
      { id: 'b', kind: 'number', title: 'Ч', value: 's.n' },
    ]),
    'blocks[0] ("b"): "s.n": slice "s" returned 3 rows, a single value needs exactly one',
  ],
  [{ blocks: [{ id: 'b', kind: 'table', title: 'Т', slice: 'none' }] }, 'slice "none" is not defined in slices'],
  [{ slices: JSON.parse('{"__proto__": {"dataset": "t", "group_by": ["Город"]}}') }, '"__proto__" is reserved'],
  [own({ columns: [{ name: 'Город' }, { name: '_сумма' }] }), 'a column name cannot start with "_"'],
  [own({ rows: [['Омск', 1], ['Тула']] }), 'datasets[0] ("t"): rows[1] has 1 cells, expected 2'],
  [
    own({
      columns: [{ name: 'Город' }, { name: 'Сумма', type: 'number' }],
      rows: [
        ['Омск', '1,5 млн ₽'],
        ['Тула', 'много'],
      ],
    }),
    'datasets[0] ("t"): rows[1] has "много" in column "Сумма", which is of type number',
  ],
  [{ datasets: Array.from({ length: 11 }, (_, id) => ({ ...table(), id: `t${id}` })) }, 'at most 10'],
];

test('what the box can’t compute is refused with a reason', async () => {
  const anna = await (await openTestBox({ examples: true })).signIn('member');
  // All cases run in one box, so the reason is passed to expect to show which of them failed.
  for (const [change, reason] of REFUSED) {
    const { status, body } = await anna(`POST ${DASHBOARDS}`, { spec: spec('Т', change) });
    expect([status, body.error], reason).toEqual([422, 'invalid_spec']);
    // A refusal can hold several errors, so they are joined and the reason may stand in any of
    // them.
    expect(body.errors.map(({ message }: { message: string }) => message).join('\n')).toContain(reason);
  }
});

test('all that is wrong with a dashboard is told at once, and nothing that only follows from it', async () => {
  const anna = await (await openTestBox({ examples: true })).signIn('member');
  const faultsOf = async (change: object) => {
    const { body } = await anna(`POST ${DASHBOARDS}`, { spec: spec('Т', change) });
    return body.errors.map(({ message }: { message: string }) => message);
  };
  // Two slices name a column that isn't there. The one over regions is sound, but gives 3 rows.
  const slices = {
    own: { dataset: 't', group_by: ['Улица'], measures: [{ id: 'n', agg: 'count' }] },
    regions: { dataset: 'ds_sales_2025', group_by: ['Регион'], measures: [{ ...sum, column: 'Штук' }] },
    wrong: { dataset: 'ds_sales_2025', measures: [{ ...sum, column: 'Цена' }] },
  };
  const number = (id: string, value: string) => ({ id, kind: 'number', title: 'Ч', value });
  // Blocks a and c only suffer from the faults of their slices and must add no error. Block b asks
  // for a single value out of 3 rows, which is a fault of its own.
  const blocks = [number('a', 'own.n'), number('b', 'regions.sum'), number('c', 'wrong.sum')];
  const datasets = (more: object) => [
    { ...table(), ...more },
    { id: 'ds_sales_2025', version: 1 },
  ];
  // The list must match in full and in this order: datasets, then slices, then blocks.
  expect(await faultsOf({ datasets: datasets({ rows: [['Омск', 1], ['Тула']] }), slices, blocks })).toEqual([
    expect.stringMatching(/rows\[1\] has 1 cells/),
    expect.stringMatching(/^slices\.own: column "Улица"/),
    expect.stringMatching(/^slices\.wrong: column "Цена"/),
    expect.stringMatching(/^blocks\[1\] \("b"\): .* returned 3 rows/),
  ]);
  // Empty rows already break the shape of the spec. The columns that slices lack aren't told then,
  // but a reference to a slice that is nowhere defined still is.
  expect(await faultsOf({ datasets: datasets({ rows: [] }), slices, blocks: [number('a', 'none.sum')] })).toEqual([
    expect.stringMatching(/^datasets\.0\.rows: /),
    expect.stringContaining('"none"'),
  ]);
});

test('a text is repaired, or refused with what is wrong in it', async () => {
  const anna = await (await openTestBox()).signIn('member');
  const create = (text: string) => anna(`POST ${DASHBOARDS}`, { spec: text });
  // Words and a fence stand around the JSON, and a comma is put before its last brace. The test
  // below checks how many repairs are told, not how they are worded.
  const fenced = await create(`Вот дашборд:\n\`\`\`json\n${JSON.stringify(spec('Т')).slice(0, -1)},}\n\`\`\``);
  expect(fenced).toMatchObject({ status: 201, body: { artifact: { title: 'Т' }, repaired: { length: 4 } } });
  expect(await create('no object at all')).toMatchObject({
    status: 422,
    body: { errors: [{ message: expect.stringContaining('not valid JSON') }] },
  });
  // This is valid JSON, so it gets past the repairs and is refused for not being an object.
  expect((await create('[1]')).body.errors).toEqual([{ message: 'the spec must be a JSON object' }]);
});

test('a table that a dashboard brings along becomes a dataset, whose types are read from its cells', async () => {
  const anna = await (await openTestBox()).signIn('member');
  // Amounts come as texts with units, as a dash and as a plain number. For the first city 1 500
  // 000 + 500 000 make 2 000 000. The dash is an empty cell, so the sum of its city is null and
  // comes last.
  const brought = table(['Казань', '1,5 млн ₽'], ['Омск', '—'], ['Казань', '500 тыс. ₽'], ['Тула', 100]);
  const slices = {
    cities: {
      dataset: 't',
      group_by: [{ column: 'Город', as: 'city' }],
      measures: [sum],
      order: [{ by: 'sum', dir: 'desc' }],
    },
  };
  // The group goes by the name given with as, here in the title and later in the point, not by the
  // name of its column.
  const blocks = [{ id: 'b', kind: 'table', title: 'Города {{cities.city[0]}}', slice: 'cities' }];
  const create = () => anna(`POST ${DASHBOARDS}`, { spec: spec('Т', { datasets: [brought], slices, blocks }) });
  const { artifact, version } = (await create()).body;
  // The dataset gets a new id in place of t, so it has to be read from the answer.
  const [{ id }] = version.spec.datasets;
  expect(version).toMatchObject({
    spec: { datasets: [{ id: expect.stringMatching(/^ds_/), version: 1, origin: 'conversation' }] },
    sliceResults: {
      slices: {
        cities: {
          dataset: { id, version: 1 },
          rows: [
            ['Казань', 2_000_000],
            ['Тула', 100],
            ['Омск', null],
          ],
        },
      },
    },
    records: 'available',
    origins: { [id]: 'conversation' },
  });
  // Two rows stand behind this point, and matches tells that their sum is the number which the
  // slice shows.
  const records = await anna(`POST ${DASHBOARDS}/${artifact.id}/versions/1/records`, {
    block: 'b',
    points: [{ city: 'Казань' }],
  });
  expect(records.body).toMatchObject({ lineage: 'dataset', total: 2, point: { measures: [{ matches: true }] } });
  // Bringing the same table again leads to the same dataset, not to a second one.
  expect((await create()).body.version.spec.datasets[0].id).toBe(id);
});

test('the author is told what is empty, false or not drawn', async () => {
  const anna = await (await openTestBox({ examples: true })).signIn('member');
  const dataset = 'ds_sales_2025';
  const pieces = { id: 'pieces', agg: 'sum', column: 'Штук' };
  const regions = { dataset, group_by: [{ column: 'Регион', as: 'region' }], measures: [pieces] };
  // No sale has the region that the second slice asks for, so it comes out empty.
  const slices = {
    regions,
    none: { ...regions, filter: [{ column: 'Регион', op: 'eq', value: 'Омск' }] },
  };
  const chart = (id: string, type: string, slice: string) => ({
    id,
    kind: 'chart',
    chart: { type, title: 'Г', slice, enc: { x: 'region', y: 'pieces' } },
  });
  const insight = (id: string, condition: string) => ({ id, kind: 'insight', title: 'В', condition });
  // The line over regions is expected not to be drawn, while the bars over the same slice are.
  // Half of a positive number is never greater than the number, so the second condition is false.
  // The last one compares a whole column where a single value is needed, so it can't be checked.
  const blocks = [
    chart('bars', 'bar', 'regions'),
    chart('line', 'line', 'regions'),
    chart('empty', 'line', 'none'),
    insight('holds', "regions.pieces[0] > 10 and not regions.region[0] = 'Омск'"),
    insight('broken', 'regions.pieces[0] / 2 > regions.pieces[0]'),
    insight('unknown', 'regions.pieces > 0'),
  ];
  // Only the datasets of sales({}) are used here, as its slices and blocks are replaced by those
  // that follow.
  const { body } = await anna(`POST ${DASHBOARDS}`, { spec: spec('Т', { ...sales({}), slices, blocks }) });
  // Notes about slices come before those about blocks. The chart over the empty slice has none of
  // its own, and neither has the condition that holds. The slice is shown only for a note without
  // a block.
  expect(body.notes.map(({ code, block, slice }: Record<string, string>) => [code, block ?? slice])).toEqual([
    ['empty_slice', 'none'],
    ['chart_not_drawn', 'line'],
    ['condition_false', 'broken'],
    ['condition_unknown', 'unknown'],
  ]);
  expect(body.version.sliceResults.insights).toEqual({
    holds: { status: 'holds' },
    broken: { status: 'broken' },
    unknown: { status: 'unknown' },
  });
});

test('the records behind a point add up to its number', async () => {
  const anna = await (await openTestBox({ examples: true })).signIn('member');
  const dashboard = await exampleOf(anna);
  const { spec, sliceResults } = (await anna(`GET ${dashboard}`)).body.version;
  // Months come in ascending order and the index starts at 0, so this is April; the next line
  // makes sure of it.
  const [month, revenue] = sliceResults.slices.by_month.rows[3];
  expect(month).toBe('2025-04-01');

  const records = async (body: object) => (await anna(`POST ${dashboard}/versions/2/records`, body)).body;
  // April has 9 sales, 3 products in 3 regions, and where leaves the 6 of two regions. Offset and
  // limit then take the second to the fourth of these.
  const page = await records({
    block: 'months',
    points: [{ month, revenue }],
    where: [{ kind: 'category', column: 'Регион', values: ['Казань', 'Урал'] }],
    order: { column: 'Выручка', direction: 'desc' },
    offset: 1,
    limit: 3,
  });
  expect(page).toMatchObject({ lineage: 'rows', total: 6, offset: 1, limit: 3 });
  // The point is compared with all 9 records, not with the 6 that where leaves, because its number
  // was counted without that condition.
  expect(page.point).toEqual({
    records: 9,
    measures: [{ id: 'revenue', title: 'Выручка', agg: 'sum', point: revenue, records: revenue, matches: true }],
  });
  // The cell is found by the name of its column, so the test doesn't depend on the order of
  // columns in the page.
  const place = page.columns.findIndex(({ name }: { name: string }) => name === 'Выручка');
  const shown = page.rows.map((row: number[]) => row[place]);
  // Sorts a copy, since sort works in place and the list would otherwise be compared with itself.
  expect(shown).toEqual([...shown].sort((one, other) => other - one));
  // A single number needs no points, so all the sales stand behind it.
  expect(await records({ block: 'total' })).toMatchObject({ total: 108, point: { measures: [{ matches: true }] } });
  expect(await records({ block: 'nothing' })).toMatchObject({ error: 'invalid_request' });

  // The block with regions exists only in the second version, hence the 2 in the path. The steps
  // run from the file to the slice.
  const recipe = (await anna(`GET ${dashboard}/versions/2/recipe?block=regions`)).body;
  expect(recipe.steps.map(({ kind }: { kind: string }) => kind)).toEqual(['file', 'step', 'dataset', 'slice']);
  expect(recipe.steps[0]).toMatchObject({ name: spec.sources[0].file, deleted: false });
});

test('records leave as files only when the organisation allows it, and it sees which have left', async () => {
  const { signIn } = await openTestBox({ examples: true });
  const [anna, admin] = [await signIn('member'), await signIn('admin')];
  const version = `${await exampleOf(anna)}/versions/2`;
  const workbook = () => anna(`POST ${version}/records/xlsx`, { block: 'regions', points: [{ region: 'Урал' }] });
  // An xlsx file is a zip archive with a part of XML for each sheet, so the rows can be counted in
  // the text.
  const sheet = Buffer.from(unzipSync((await workbook()).body)['xl/worksheets/sheet1.xml']!).toString();
  // One row of headings and 36 sales of one region, which is 12 months times 3 products.
  expect(sheet.match(/<row>/g)).toHaveLength(1 + 36);
  expect(sheet).toContain('Урал');
  expect(sheet).not.toContain('Казань');
  // Days are numbers with the look of a day.
  expect(sheet).toMatch(/<c s="1"><v>45\d{3}<\/v><\/c>/);

  const { rowsAllowed, datasets } = (await anna(`GET ${version}/datasets`)).body;
  expect([rowsAllowed, datasets.length]).toEqual([true, 1]);
  // The size told in the list has to be the size of the file that is sent. A Parquet file starts
  // with the four bytes PAR1.
  const file = (await anna(`GET ${version}/datasets/${datasets[0].id}`)).body;
  expect([file.length, file.subarray(0, 4).toString()]).toEqual([datasets[0].sizeBytes, 'PAR1']);
  // The latest comes first: the whole dataset with 108 rows was taken after the workbook with 36.
  // Listing the datasets has left no event.
  expect((await admin('GET /v1/admin/export-events')).body.items).toMatchObject([
    { kind: 'dataset_parquet', rows: 108, bytes: file.length },
    { kind: 'records_xlsx', rows: 36, version: 2 },
  ]);

  // Has to come after the exports above, which it would have stopped.
  await admin('PATCH /v1/admin/data-policy', { htmlRowsForbidden: true, recordsExportForbidden: true });
  expect(await workbook()).toEqual({ status: 403, body: { error: 'forbidden_by_admin' } });
  // The list still answers, empty and with who forbids it, while asking for the dataset itself is
  // an error.
  expect((await anna(`GET ${version}/datasets`)).body).toEqual({ rowsAllowed: false, deniedBy: 'admin', datasets: [] });
  expect((await anna(`GET ${version}/datasets/${datasets[0].id}`)).body).toEqual({ error: 'rows_not_allowed' });
});

test('a dashboard without datasets has no records', async () => {
  const anna = await (await openTestBox()).signIn('member');
  const { artifact, version } = (await anna(`POST ${DASHBOARDS}`, { spec: { title: 'Т' } })).body;
  expect(version.records).toBe('unavailable');
  const path = `${DASHBOARDS}/${artifact.id}/versions/1`;
  // The dashboard is there and belongs to the person, so the answer is 409 and not 404: it just
  // has no records to show.
  const unavailable = { status: 409, body: { error: 'records_unavailable' } };
  expect(await anna(`POST ${path}/records`, { block: 'b' })).toEqual(unavailable);
  expect(await anna(`GET ${path}/recipe?block=b`)).toEqual(unavailable);
  // Rows are allowed here and the list is empty for lack of datasets, which must not look like the
  // refusal by the administrator, so there is no deniedBy.
  expect((await anna(`GET ${path}/datasets`)).body).toEqual({ rowsAllowed: true, datasets: [] });
});
