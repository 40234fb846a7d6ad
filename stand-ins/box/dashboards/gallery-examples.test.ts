/*
 * Opens a test box filled with the examples, signs in as the owner and reads the dashboards back
 * through the artifact routes. One test goes through the gallery dashboard block by block; the
 * other reads every listed example and then checks how the files behind a joined table are
 * reported.
 */
import { expect, test } from 'vitest';
import { CHART_TYPES } from '../../../src/dashboard-spec/charts/chart-types.ts';
import { readShownSpec } from '../../../src/dashboard-spec/shown/read-shown-spec.ts';
import { type AnyJson, openTestBox } from '../open-test-box.ts';

const DASHBOARDS = '/v1/artifacts';

async function openExamples() {
  const owner = await (await openTestBox({ examples: true })).signIn('owner');
  const { items } = (await owner(`GET ${DASHBOARDS}`)).body;
  // Looks the id up by title in the list fetched above; a title that isn't listed throws at the
  // destructuring.
  const read = (title: string) => {
    const { id } = items.find((one: AnyJson) => one.title === title);
    return owner(`GET ${DASHBOARDS}/${id}`).then(({ body }) => body);
  };
  return { owner, items, read };
}

test('the gallery draws each type of chart, and each has its records and its recipe', async () => {
  const { owner, read } = await openExamples();
  const { artifact, version } = await read('Все виды графиков');
  const shown = readShownSpec({ ...version.spec, sliceResults: version.sliceResults });
  // A spec that can't be read leaves no blocks, so the comparison below fails.
  const blocks = shown.ok ? shown.spec.blocks : [];
  const drawn = blocks.flatMap((block) => (block.kind === 'chart' ? block.chart.type : []));
  // Both sides are sorted, so the order of blocks doesn't matter, but a type drawn twice fails.
  expect(drawn.toSorted()).toEqual(CHART_TYPES.toSorted());

  const path = `${DASHBOARDS}/${artifact.id}/versions/1`;
  const refused = [];
  for (const { id, kind } of blocks.filter((block) => ['chart', 'table', 'number'].includes(block.kind))) {
    const records = await owner(`POST ${path}/records`, { block: id });
    if (records.status !== 200) refused.push([id, records.body.error]);
    // Kind and id stand on both sides so that a failure names its block.
    expect([kind, id, (await owner(`GET ${path}/recipe?block=${id}`)).status]).toEqual([kind, id, 200]);
  }
  expect(refused).toEqual([
    ['archive', 'records_unavailable'],
    ['correlogram', 'no_records_behind_point'],
  ]);
  expect((await owner(`GET ${path}/datasets`)).body.datasets).toHaveLength(7);
});

test('the other examples are a dashboard of the first version and a table of three files', async () => {
  const { items, read } = await openExamples();
  for (const { title } of items) {
    const { spec, sliceResults } = (await read(title)).version;
    expect([title, readShownSpec({ ...spec, sliceResults }).ok]).toEqual([title, true]);
  }
  const { version } = await read('Филиалы, второй квартал');
  expect(Object.values(version.parts)).toEqual([
    {
      name: 'Отчёты филиалов',
      total: 3,
      items: [
        { file: 'Филиалы, апрель.csv', sheet: null, deleted: false },
        { file: 'Филиалы, май.xlsx', sheet: 'Записи', deleted: true },
      ],
    },
  ]);
  // The dataset was given its rows directly, not just the files, so a trashed file and a missing
  // one don't take the records away.
  expect(version.records).toBe('available');
});
