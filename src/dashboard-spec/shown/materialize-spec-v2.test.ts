/*
 * Runs whole dashboards through materializeSpecV2 and checks the blocks, values and metrics that
 * come out. The tests share two slices, total with a single number and regions with two rows, and
 * change them through the last argument of shown. That helper parses the input by its schemas,
 * checks the output by another and returns it; textOf and noteOf narrow it to text. Ids such as v1
 * and v2 follow the order in which values are first met in the blocks, so moving a reference in a
 * test changes what it must expect.
 */
import { expect, test } from 'vitest';
import { type Cell, type SliceResult, sliceResultsSchema } from '../slices/slice-results.ts';
import { artifactSpecV2Schema } from '../version-2/spec-v2.ts';
import { materializeSpecV2 } from './materialize-spec-v2.ts';
import { valuePlaceholders } from './shown-references.ts';
import { type ShownBlock, shownSpecSchema } from './shown-spec.ts';

const ROUBLES = { t: 'money', currency: 'RUB' } as const;
/**
 * The column is itself called «Сумма», so in the expected formula "сумма «Сумма»" the first word
 * is the function and the second the column.
 */
const sum = { id: 'sum', agg: 'sum', column: 'Сумма', semantic: ROUBLES };
const region = { column: 'Регион', as: 'region' };
/**
 * The two slices read different datasets, so that the grades file_exact and external both occur.
 */
const SLICES = {
  total: { dataset: 'ds', measures: [sum] },
  regions: { dataset: 'web', group_by: [region], measures: [{ ...sum, title: 'Выручка' }] },
};

/**
 * Cells of a row stand in the order of groups, then measures. Groups are typed as regions and
 * measures as roubles, so a test that needs another type has to replace the semantic afterwards.
 */
const result = (dataset: string, groups: string[], measures: string[], ...rows: Cell[][]): SliceResult => ({
  dataset: { id: dataset, version: 1 },
  columns: [
    ...groups.map((id) => ({ id, title: 'Регион', role: 'group' as const, semantic: { t: 'region' as const } })),
    ...measures.map((id) => ({ id, title: id, role: 'measure' as const, semantic: ROUBLES })),
  ],
  rows,
  truncated: false,
});
/**
 * The second region has no name, which gives the tests an empty cell to show.
 */
const RESULTS = {
  total: result('ds', [], ['sum'], [1200]),
  regions: result('web', ['region'], ['sum'], ['Омск', 700], [null, 500]),
};

interface Change {
  readonly slices?: object;
  readonly results?: object;
  readonly insights?: object;
}

/** The dashboard as it is drawn, whose blocks have the ids b0, b1… */
function shown(blocks: readonly object[], { slices = {}, results = {}, insights = {} }: Change = {}) {
  // Slices are laid over the shared ones by key, so a test gives only what differs. A block's own
  // id wins over the numbered one.
  const spec = artifactSpecV2Schema.parse({
    version: 2,
    title: 'Продажи {{total}}',
    datasets: [
      { id: 'ds', version: 3, title: 'Файл' },
      { id: 'web', version: 1, origin: 'web' },
    ],
    slices: { ...SLICES, ...slices },
    blocks: blocks.map((block, index) => ({ id: `b${index}`, ...block })),
  });
  const computed = sliceResultsSchema.parse({ slices: { ...RESULTS, ...results }, insights });
  const made = materializeSpecV2(spec, computed);
  // Comparing the error with undefined, and not success with true, makes a failure print what the
  // schema refused.
  expect(shownSpecSchema.safeParse(made).error).toBeUndefined();
  return made;
}

/**
 * A block that is no note is returned whole, so a failed comparison shows what was drawn in its
 * place.
 */
const textOf = (block: ShownBlock | undefined) => (block?.kind === 'note' ? block.text : block);
/** A note as it is drawn. */
const noteOf = (text: string, change?: Change) => textOf(shown([{ kind: 'note', text }], change).blocks[0]);
const chart = (type: string, slice: string, enc: object, more = {}) => ({
  kind: 'chart',
  chart: { type, title: 'График', slice, enc, ...more },
});

// The index -2 counts from the end: of two rows it is the first, Омск with 700.
test('each number is shown with the way it was computed and the row it stands in', () => {
  const { title, datasets, metrics, values, blocks } = shown([
    {
      kind: 'number',
      title: 'Всего, {{total}} ₽',
      value: 'total',
      compare: { label: 'Омск', value: 'regions.sum[-2]', good: 'up' },
    },
  ]);
  // The title of the dashboard keeps its slice reference, while titles of blocks get value ids.
  expect(title).toBe('Продажи {{total}}');
  // Version 3 is that of the spec; the results were made with version 1.
  expect(datasets).toMatchObject([
    { id: 'ds', title: 'Файл', version: 3, grade: 'file_exact' },
    { id: 'web', title: undefined, origin: 'web', grade: 'external' },
  ]);
  // The ₽ behind {{total}} is gone from the title, because v1 is shown with its currency.
  expect(blocks).toEqual([
    {
      id: 'b0',
      kind: 'number',
      title: 'Всего, {{v1}}',
      value: 'v1',
      compare: { label: 'Омск', value: 'v2', good: 'up' },
    },
  ]);
  // Only v2 has a filter and a point: it is one row of a grouped slice, while total has no groups
  // to name.
  expect(values).toEqual({
    v1: { value: 1200, semantic: ROUBLES, metric: 'total.sum', grade: 'file_exact' },
    v2: {
      value: 700,
      semantic: ROUBLES,
      metric: 'regions.sum',
      filter: 'Регион: Омск',
      point: { region: 'Омск' },
      grade: 'external',
    },
  });
  expect(metrics).toEqual([
    {
      id: 'total.sum',
      title: 'Сумма',
      semantic: ROUBLES,
      formula: 'Отбор: все строки набора; Считается: сумма «Сумма»',
      dataset: 'ds',
      grade: 'file_exact',
      slice: 'total',
    },
    expect.objectContaining({ id: 'regions.sum', grade: 'external', slice: 'regions' }),
  ]);
});

// A table cut at the limit its slice asked for says nothing of it; without a limit the reader has
// to be told.
test.each([
  [undefined, true],
  [2, false],
])('whether a table of a slice with the limit %s says that it is cut: %s', (limit, isSaid) => {
  const slices = { total: { ...SLICES.total, limit } };
  const { blocks } = shown([{ kind: 'table', title: 'Таблица', slice: 'total' }], {
    slices,
    results: { total: { ...RESULTS.total, truncated: true } },
  });
  expect('cut' in blocks[0]!).toBe(isSaid);
});

// "шт." repeats the unit and is dropped, so the value stays v1. Before "заказов" the number must
// lose its unit, which takes a second value, v2. The region is text and is written in directly,
// without an id.
test('a number has one id for each way in which its unit is shown', () => {
  const pieces = {
    ...RESULTS.total,
    columns: [{ ...RESULTS.total.columns[0], semantic: { t: 'count', unit: 'шт.' } }],
  };
  const text = '{{total}} шт., {{total}}, {{total}} заказов, {{total}}{{regions.region[0]}}';
  expect(noteOf(text, { results: { total: pieces } })).toBe('{{v1}}, {{v1}}, {{v2}} заказов, {{v1}}Омск');
});

// The block and the slice are both called total here, so the metric has to come without its slice.
test('a block whose name hides a slice keeps its recipe from being asked for', () => {
  const { metrics } = shown([{ id: 'total', kind: 'section', title: '{{total}}' }]);
  expect(metrics[0]).not.toHaveProperty('slice');
});

// These blocks can't be shown as asked and become a note of their title and the reason. A slice of
// two rows gives no single value, so "regions" shows a dash although the number in its title is
// still filled in.
test.each<[what: string, block: object, text: string]>([
  ['a text', { kind: 'number', title: 'Лидер', value: 'regions.region[0]' }, 'Лидер: Омск'],
  ['an empty cell', { kind: 'number', title: 'Лидер', value: 'regions.region[1]' }, 'Лидер: —'],
  ['one of several rows', { kind: 'number', title: 'Всего {{total}}', value: 'regions' }, 'Всего {{v1}}: —'],
  ['a chart without rows', chart('bar', 'empty', { x: 'region', y: 'sum' }), 'График: нет данных'],
  ['a table without a result', { kind: 'table', title: 'Таблица', slice: 'lost' }, 'Таблица: нет данных'],
  [
    'a chart of one row too few',
    chart('circular_bar', 'regions', { x: 'region', y: 'sum' }),
    'График: график не построен — категорий меньше 3',
  ],
  [
    'a chart that doesn’t fit its data',
    chart('line', 'regions', { x: 'region', y: 'sum' }),
    'График: график не построен — данные не подходят под его тип',
  ],
])('a note tells of %s', (_, block, text) => {
  // Both slices are declared, but only empty gets a result below; lost stands for a slice that has
  // none.
  const slices = { empty: SLICES.regions, lost: SLICES.regions };
  const results = { empty: result('web', ['region'], ['sum']) };
  expect(textOf(shown([block], { slices, results }).blocks[0])).toBe(text);
});

// Nine cities come down to seven rows either way. For sum the last row is Прочее, which joins the
// cities that have no line of their own; for avg no such row is made, since averages can't be
// added, and the last one is Город 8.
test('a chart is drawn by its type’s rules, and only sums are added up', () => {
  const cities = Array.from({ length: 9 }, (_, index) => [`Город ${index}`, '2025', 10 + index]);
  const results = { cities: result('ds', ['city', 'year'], ['value'], ...cities) };
  // The helper typed the year as a region, and the line chart needs a date on its x axis.
  results.cities.columns[1]!.semantic = { t: 'date', grain: 'year' };
  const linesOf = (agg: string) => {
    const slices = {
      cities: { dataset: 'ds', group_by: ['city', 'year'], measures: [{ id: 'value', agg, column: 'a' }] },
    };
    const block = chart('line', 'cities', { x: 'year', y: 'value', color: 'city' }, { subtitle: '{{total}}' });
    const [drawn] = shown([block], { slices, results }).blocks;
    // Narrows the type for the lines below and names the cause if the chart was refused.
    if (drawn?.kind !== 'chart') throw new Error('It became a note');
    expect(drawn.chart).toMatchObject({ subtitle: '{{v1}}', provenance: { dataset: 'ds' } });
    expect(drawn.chart).not.toHaveProperty('slice');
    // The number of rows and the name in the last one are joined, so one string such as "7Прочее"
    // checks both.
    return drawn.chart.data.rows.length + String(drawn.chart.data.rows.at(-1)?.[0]);
  };
  expect(linesOf('sum')).toBe('7Прочее');
  expect(linesOf('avg')).toBe('7Город 8');
});

// Two of the sums differ only in their column, so the titles name it. The result's own titles are
// the bare ids a, b and c, and these aren't used; the title "d" is kept because the measure gives
// it itself.
test('measures without a title are titled by how they are computed', () => {
  const measures = [
    { id: 'a', agg: 'sum', column: 'revenue' },
    { id: 'b', agg: 'sum', column: 'cost' },
    { id: 'c', agg: 'sum', column: 'cost', share: true },
    { id: 'd', agg: 'max', column: 'cost', title: 'd' },
  ];
  const [table] = shown([{ kind: 'table', title: 'Таблица', slice: 'many' }], {
    slices: { many: { dataset: 'ds', measures } },
    results: { many: result('ds', [], ['a', 'b', 'c', 'd']) },
  }).blocks;
  const titles = table?.kind === 'table' && table.columns.map(({ title }) => title);
  expect(titles).toEqual(['Сумма: revenue', 'Сумма: cost', 'Доля, %', 'd']);
});

// regions is shown by the tables b2 and b3, and the b2 written beside it isn't repeated. No block
// shows total, so it becomes a record, and only one although it is named twice.
test('an insight points at the blocks that show its slices, and at the records of those that none shows', () => {
  const insight = {
    kind: 'insight',
    title: 'Вывод',
    evidence: ['regions', 'b2', 'total', 'total'],
    condition: 'total > 5',
  };
  const table = { kind: 'table', title: 'Таблица', slice: 'regions' };
  // The status "changed" is passed on, while "unknown" leaves the insight without a status.
  const insights = { b0: { status: 'changed' }, b1: { status: 'unknown' } };
  const [first, second] = shown([insight, insight, table, table], { insights }).blocks;
  expect(first).toEqual({
    id: 'b0',
    kind: 'insight',
    variant: 'insight',
    title: 'Вывод',
    status: 'changed',
    evidence: ['b2', 'b3'],
    evidenceRecords: [{ slice: 'total', title: 'Сумма «Сумма» — набор «Файл»', dataset: 'ds' }],
  });
  expect(second).not.toHaveProperty('status');
});

// Each pair would form {{v1}} if the cell were put in as it stands: "v1" between the two outer
// braces on each side, or "{v1}" between single ones. The one id that may be found is that of
// {{total}}.
test.each([
  ['{{v1}}', '{{total}}: {{data}}'],
  ['v1', '{{total}}: {{{{data}}}}'],
  ['{v1}', '{{total}}: {{{data}}}'],
])('a cell that holds %s is never taken for a value', (cell, text) => {
  const results = { data: result('ds', ['name'], [], [cell]) };
  const slices = { data: { dataset: 'ds', group_by: ['name'] } };
  const number = { kind: 'number', title: '{{total}}', value: 'data.name' };
  // Both rows carry the same name, and the note that replaces the radar has to contain it, which
  // brings the cell into a text by a third way.
  const objects = { objects: result('ds', ['name'], ['a', 'b', 'c'], [cell, 1, 2, 3], [cell, 1, 2, 3]) };
  const radar = chart('radar', 'objects', { x: 'name', y: ['a', 'b', 'c'] }, { title: '{{total}}' });
  const note = { kind: 'note', text: text.replace('data', 'data.name') };
  const { blocks } = shown([note, number, radar], {
    slices: {
      ...slices,
      objects: { dataset: 'ds', group_by: ['name'], measures: ['a', 'b', 'c'].map((id) => ({ id, agg: 'max' })) },
    },
    results: { ...results, ...objects },
  });
  for (const block of blocks) {
    // The three blocks must all become notes: anything else would turn into "[object Object]" here
    // and hold no id.
    const written = String(textOf(block));
    expect(valuePlaceholders(written).ids).toEqual(['v1']);
    // U+2060 is an invisible joiner that may stand inside the cell to break up a marker, so it is
    // removed before the comparison.
    expect(written.replaceAll('\u2060', '')).toContain(cell);
  }
});

// The asterisks become ∗, the line break in the cell becomes a blank, so "- сосна" starts no list,
// and "3." at the start of the text gets an invisible joiner before it. The line break and dash of
// the note's author stay as they are.
test('a cell is no markup', () => {
  const results = { regions: result('web', ['region'], ['sum'], ['3. Бруски 5*10*15\n- сосна', 700]) };
  expect(noteOf('{{regions.region}}\n- {{regions.region}}', { results })).toBe(
    '\u20603. Бруски 5∗10∗15 - сосна\n- 3. Бруски 5∗10∗15 - сосна',
  );
});
