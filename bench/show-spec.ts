/*
 * Gives two figures on made-up dashboards, both built by dashboard(). The first compares filling
 * in the results of many slices with filling in those of few, after the schemas have checked spec
 * and results. The second compares reading a stored record with parsing the text it came from.
 */
import { materializeSpecV2 } from '../src/dashboard-spec/shown/materialize-spec-v2.ts';
import { readShownSpec } from '../src/dashboard-spec/shown/read-shown-spec.ts';
import { sliceResultsSchema } from '../src/dashboard-spec/slices/slice-results.ts';
import { artifactSpecV2Schema } from '../src/dashboard-spec/version-2/spec-v2.ts';
import { type Figure, ratioOfTimes } from './figure.ts';

/** Putting computed numbers into a dashboard of 50 slices, as a ratio to one of 5; reading a usual one, to parsing its text. */
export function benchShownSpec(): Figure[] {
  // Ten times the slices, at 1,000 rows each: a cost that grows in step with them gives about 10,
  // and a figure far above that means it grows faster.
  const [large, small] = [materialising(50), materialising(5)];
  // Stringifying writes the shared result out in full for each name, so this text holds 8 × 40 =
  // 320 rows.
  const text = JSON.stringify(dashboard(8, 40));
  // Parsed once out here, so that the reading below is timed without it.
  const record: unknown = JSON.parse(text);
  return [
    { name: 'showing a dashboard, 50 slices / 5', ...ratioOfTimes(large, small, 2) },
    {
      name: 'reading a dashboard / JSON.parse',
      ...ratioOfTimes(
        () => readShownSpec(record),
        () => JSON.parse(text),
        50,
      ),
    },
  ];
}

function materialising(slices: number) {
  const { sliceResults, ...spec } = dashboard(slices, 1000);
  // Checked before the function is returned, which keeps the schemas' work out of the measured
  // time.
  const [checked, results] = [artifactSpecV2Schema.parse(spec), sliceResultsSchema.parse(sliceResults)];
  return () => materializeSpecV2(checked, results);
}

/** Each slice is drawn as bars and as a table, and told of in a note. */
function dashboard(slices: number, rows: number) {
  const names = Array.from({ length: slices }, (_, index) => `slice${index}`);
  const slice = { dataset: 'ds', group_by: ['Город'], measures: [{ id: 'sum', agg: 'sum', column: 'Сумма' }] };
  // The sums come out of order: 0, 919, 838, 757. Since 7919 shares no factor with 1000, they
  // repeat only after 1,000 rows, while the 25 city names come round again from row 25.
  const result = {
    dataset: { id: 'ds', version: 1 },
    columns: [
      { id: 'Город', title: 'Город', role: 'group', semantic: { t: 'category' } },
      { id: 'sum', title: 'sum', role: 'measure', semantic: { t: 'money', currency: 'RUB' } },
    ],
    rows: Array.from({ length: rows }, (_, index) => [`Город ${index % 25}`, (index * 7919) % 1000]),
    truncated: false,
  };
  // Three blocks for each slice, with two placeholders in the note: 50 slices make 150 blocks and
  // 100 numbers to put into text.
  return {
    version: 2,
    title: 'Продажи',
    datasets: [{ id: 'ds', version: 1 }],
    slices: Object.fromEntries(names.map((name) => [name, slice])),
    blocks: names.flatMap((name) => [
      {
        id: `${name}-bars`,
        kind: 'chart',
        chart: { type: 'bar', title: 'Продажи', slice: name, enc: { x: 'Город', y: 'sum' } },
      },
      { id: `${name}-table`, kind: 'table', title: 'Продажи', slice: name },
      {
        id: `${name}-note`,
        kind: 'note',
        text: `Больше всего — {{${name}.sum[0]}} ₽, меньше всего — {{${name}.sum[-1]}}`,
      },
    ]),
    sliceResults: { slices: Object.fromEntries(names.map((name) => [name, result])) },
  };
}
