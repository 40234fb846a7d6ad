/*
 * Renders texts, number blocks and whole dashboards in a browser and checks what a reader gets:
 * the markup, the line of a comparison, the dialog on where a figure comes from, the paper view,
 * refuted findings and legibility. The specs grow out of one empty spec, to which a test adds the
 * values and blocks that it needs. Expected texts are compared exactly in most tables, so a change
 * in wording, rounding or signs shows up here. Records come from a fake service put into the
 * context.
 */
import '../../theme.css';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { ShownSpec } from '../../../dashboard-spec/shown/shown-spec.ts';
import type { Semantic } from '../../../dashboard-spec/spec-fields.ts';
import { refusal, success } from '../../../shared/result.ts';
import { emulateMedia } from '../../testing/emulate-media.ts';
import { faintTexts } from '../../testing/faint-texts.ts';
import { ControlsContext, type RecordsService, RecordsServiceContext } from '../view-services.ts';
import { ArtifactView } from './artifact-view.tsx';
import { NumberView } from './number-view.tsx';
import { RichText } from './rich-text.tsx';

const ROUBLES: Semantic = { t: 'money', currency: 'RUB' };
const DOLLARS: Semantic = { t: 'money', currency: 'USD' };
const COUNT: Semantic = { t: 'count' };
const ORDERS: Semantic = { t: 'count', unit: 'заказ' };
const NUMBER: Semantic = { t: 'number' };
const PERCENT: Semantic = { t: 'percent' };

/**
 * Has every list in place, so tests spread it and override only what matters to them. It is shared
 * and mustn't be changed in place.
 */
const empty: ShownSpec = {
  title: 'Продажи',
  ...{ sources: [], datasets: [], metrics: [], values: {}, rows: [], blocks: [] },
};
const figure = (value: number, semantic: Semantic) => ({ value, semantic, grade: 'file_exact' as const });
/**
 * Turns no-break spaces into ordinary ones, so expected lines can be typed plainly. A missing
 * element gives undefined, which then fails the comparison.
 */
const plain = (text: string | null | undefined) => text?.replaceAll('\u00a0', ' ');

// A name with a figure is drawn in a span, shown here as [5]; an unknown name gives [?], and a
// malformed or empty one a bare dash. Asterisks count only when they hug the text, so «2 * 3 * 4»
// stays as typed. Tags in the text are escaped. A paragraph ends a numbered list, and the next
// list goes on from its own typed number.
test.each([
  ['**Итог: {{sum}}** и { {{ sum }}', '<p><strong>Итог: [5]</strong> и { [5]</p>'],
  ['{{нет}}, {{две части}}, {{}}', '<p>[?], —, —</p>'],
  ['*слово* и **жирное *слово***', '<p><em>слово</em> и <strong>жирное *слово</strong>*</p>'],
  ['одна * звезда, 2 * 3 * 4', '<p>одна * звезда, 2 * 3 * 4</p>'],
  [
    '- раз\n• два\n\n1. три\n2) четыре',
    '<ul><li>раз</li><li>два</li></ul><ol start="1"><li>три</li><li>четыре</li></ol>',
  ],
  ['1. раз\nпояснение\n2. два', '<ol start="1"><li>раз</li></ol><p>пояснение</p><ol start="2"><li>два</li></ol>'],
  ['<b>{{sum}}</b>', '<p>&lt;b&gt;[5]&lt;/b&gt;</p>'],
])('the text %j is drawn as %s', async (text, drawn) => {
  const { container } = await render(
    <ControlsContext value={false}>
      <RichText spec={{ ...empty, values: { sum: figure(5, COUNT) } }} text={text} />
    </ControlsContext>,
  );
  // Replaces each span by brackets, so the expectations don't depend on its attributes but still
  // show what was drawn as a figure.
  expect(container.innerHTML.replace(/<span[^>]*>(.*?)<\/span>/g, '[$1]')).toBe(drawn);
});

/**
 * The texts in value and base are names to look up in the spec's values, not figures. The cast
 * widens good, so that tests can turn the direction round.
 */
const compared = {
  ...{ id: 'number', kind: 'number' as const, title: 'Выручка', value: 'value' },
  compare: { label: 'план {{stage}}', value: 'base', good: 'up' as 'up' | 'down' | 'none' },
};
type Good = typeof compared.compare.good;

// 120 against 100 is +20, and 20 / 100 makes +20%; good decides the tone. A base of 0 gives no
// percentage. Shares are subtracted: 12% less 10% is 2,0 п.п. A base in points already is the
// change, so no base follows the label. A plain number takes on the unit of an amount or a count,
// but not of a share. Where units don't match, only the base is shown, in a neutral tone. The two
// sums near a billion differ by about 0,0000001 through rounding and count as equal.
test.each<[string, ReturnType<typeof figure>, ReturnType<typeof figure>, Good, string, string]>([
  ['more is good', figure(120, COUNT), figure(100, COUNT), 'up', 'good', '▲ +20 (+20%) план 7: 100'],
  ['more is bad', figure(120, COUNT), figure(100, COUNT), 'down', 'bad', '▲ +20 (+20%) план 7: 100'],
  ['no direction is good', figure(80, COUNT), figure(100, COUNT), 'none', 'neutral', '▼ −20 (−20%) план 7: 100'],
  ['nothing changed', figure(100, COUNT), figure(100, COUNT), 'up', 'neutral', '■ 0 (0%) план 7: 100'],
  ['from nothing', figure(5, COUNT), figure(0, COUNT), 'up', 'good', '▲ +5 план 7: 0'],
  ['shares', figure(12, PERCENT), figure(10, PERCENT), 'up', 'good', '▲ +2,0 п.п. план 7: 10%'],
  ['a ready-made change', figure(12, PERCENT), figure(-1.5, { t: 'pp' }), 'up', 'bad', '▼ −1,5 п.п. план 7'],
  [
    'orders with a plain plan',
    figure(50, ORDERS),
    figure(60, NUMBER),
    'up',
    'bad',
    '▼ −10 заказов (−16,7%) план 7: 60',
  ],
  ['money without a currency', figure(120, ROUBLES), figure(100, NUMBER), 'up', 'good', '▲ +20 ₽ (+20%) план 7: 100'],
  [
    'as good as equal',
    figure(1e9 + 0.3, NUMBER),
    figure(1e9 + 0.1 + 0.2, NUMBER),
    'up',
    'neutral',
    '■ 0 (0%) план 7: 1 млрд',
  ],
  ['another currency', figure(120, ROUBLES), figure(100, DOLLARS), 'up', 'neutral', 'план 7: 100 $'],
  ['another unit', figure(5, ORDERS), figure(100, ROUBLES), 'up', 'neutral', 'план 7: 100 ₽'],
  ['a share with a number', figure(50, PERCENT), figure(60, NUMBER), 'up', 'neutral', 'план 7: 60'],
])('a comparison, %s', async (_, value, base, good, tone, line) => {
  const block = { ...compared, compare: { ...compared.compare, good } };
  // The label is text with a placeholder too: stage is 7, so «план {{stage}}» becomes «план 7».
  const { container } = await render(
    <NumberView spec={{ ...empty, values: { value, base, stage: figure(7, COUNT) } }} block={block} />,
  );
  const comparison = container.querySelector('.num-cmp');
  expect(plain(comparison?.textContent)).toBe(line);
  expect(comparison?.classList).toContain(tone);
});

// The base is there and the value isn't: a dash stands for the value, and the label of the
// comparison is left out as well.
test('without its own value a block compares nothing', async () => {
  const { container } = await render(
    <NumberView spec={{ ...empty, values: { base: figure(100, COUNT) } }} block={compared} />,
  );
  expect(container.textContent).toBe('Выручка—');
});

/**
 * The dialog on origin follows this chain: the block names a value, the value its metric, the
 * metric its dataset and slice, the dataset its source file. With rows left empty, the block gets
 * a row of its own from the layout.
 */
const revenue: ShownSpec = {
  ...empty,
  sources: [{ id: 'file', kind: 'file', title: 'Продажи.csv', grade: 'file_exact' }],
  datasets: [
    { id: 'sales', title: 'Продажи', sources: ['file'], grade: 'file_exact', rows: 25, recipe: [], columns: [] },
  ],
  metrics: [
    {
      ...{ id: 'sum', title: 'Выручка', semantic: ROUBLES, formula: 'сумма «Выручка»', dataset: 'sales' },
      ...{ grade: 'file_exact', slice: 'year' },
    },
  ],
  values: { value: { ...figure(1_234_567, ROUBLES), metric: 'sum', filter: '2025 год', point: { year: 2025 } } },
  blocks: [{ id: 'number', kind: 'number', title: 'Выручка', value: 'value' }],
};

test('a figure tells by keyboard where it comes from, and takes the focus back', async () => {
  // The page answer holds a total and no rows, which is enough to tell how many records went into
  // the figure. The recipe is refused on purpose, and that count has to appear all the same.
  const records = {
    page: vi.fn<RecordsService['page']>(async () =>
      success({
        ...{ lineage: 'rows', dataset: { id: 'sales', version: 1, title: 'Продажи' }, columns: [], rows: [] },
        ...{ total: 1234, offset: 0, limit: 1, point: { records: 1234, measures: [] } },
      }),
    ),
    recipe: async () => refusal('unavailable'),
    save: async () => ({ state: 'cancelled' as const }),
    announce() {},
  };
  await render(
    <RecordsServiceContext value={records}>
      <ArtifactView spec={revenue} />
    </RecordsServiceContext>,
  );
  const shown = page.getByRole('button', { name: '1,2 млн ₽' });
  await userEvent.keyboard('{Tab}');
  await expect.element(shown).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  const origin = page.getByRole('dialog', { name: 'Откуда цифра' });
  await expect.element(origin).toBeVisible();
  expect(plain(origin.element().textContent)).toBe(
    'Откуда цифра1 234 567 ₽Выручка · 2025 год Как считаетсясумма «Выручка»Продажи  · 25 строкИсточники▤Продажи.csvКак посчитано',
  );

  // No Tab is needed: on opening, the focus has moved into the dialog, onto the control that shows
  // the working. This press sends the single expected request, with the slice from the metric and
  // the point from the value.
  await userEvent.keyboard('{Enter}');
  await expect.element(origin.getByText('В цифру вошло 1 234 строки набора')).toBeVisible();
  // A list of the same slice that is being read isn't withdrawn.
  expect(records.page.mock.calls).toEqual([['year', [{ year: 2025 }], { offset: 0, limit: 1, sort: null }]]);
  await userEvent.keyboard('{Escape}');
  await expect.element(origin).not.toBeInTheDocument();
  await expect.element(shown).toHaveFocus();
});

// The finding names evidence, so both blocks have something that could be pressed on a screen.
test('on paper there is nothing to press', async () => {
  const finding = {
    id: 'late',
    kind: 'insight' as const,
    variant: 'insight' as const,
    title: 'Рост',
    evidence: ['number'],
  };
  await render(<ArtifactView spec={{ ...revenue, blocks: [...revenue.blocks, finding] }} print />);
  // Waits for the figure first, since a page not yet drawn would have no buttons either.
  await expect.element(page.getByText('1,2 млн')).toBeVisible();
  expect(document.querySelector('.artifact button')).toBeNull();
});

test.each(['broken', 'changed', 'holds', undefined] as const)('a finding that is %s', async (status) => {
  const finding = {
    ...{ id: 'late', kind: 'insight' as const, variant: 'anomaly' as const, title: 'Юг впереди', body: 'В десять раз' },
    ...{ evidence: ['number'], status },
  };
  const { container } = await render(<ArtifactView spec={{ ...revenue, blocks: [...revenue.blocks, finding] }} />);
  const block = container.querySelector('[data-block="late"]');
  // The whole text is compared, so the title, the body and the evidence of a refuted finding must
  // be gone too. The other statuses, and none at all, keep title and body.
  if (status === 'broken') expect(block?.textContent).toBe('Вывод убран: посчитанные числа его не подтверждают.');
  else expect(block?.textContent).toContain('Юг впередиВ десять раз');
});

test.each(['light', 'dark'])('all of a dashboard can be read in the %s theme', async (scheme) => {
  await emulateMedia({ 'prefers-color-scheme': scheme });
  const grade = 'model_knowledge' as const;
  // 12 against 10 is the same rise for all three number blocks, so the direction alone makes them
  // good, bad and neutral. The guess has a weaker grade, and stage and «нет» have no value, which
  // brings the looks of doubtful and missing figures onto the page as well.
  const values = { value: figure(12, COUNT), base: figure(10, COUNT), guess: { ...figure(3, { t: 'pp' }), grade } };
  const { compare } = compared;
  const blocks: ShownSpec['blocks'] = [
    { ...compared, id: 'good' },
    { ...compared, id: 'bad', compare: { ...compare, good: 'down' } },
    { ...compared, id: 'none', compare: { ...compare, good: 'none' } },
    {
      ...{ id: 'late', kind: 'insight', variant: 'anomaly', severity: 'high', type: 'jump', title: 'Рост {{guess}}' },
      ...{ body: '{{нет}}', condition: 'рост > 2', evidence: ['good'] },
    },
  ];
  await render(<ArtifactView spec={{ ...empty, label: 'за год', values, blocks }} />);
  // This text belongs to the last block, so once it is visible the dashboard has been drawn and
  // can be measured.
  await expect.element(page.getByText('высокая важность')).toBeVisible();
  // Compared with an empty list rather than counted, so a failure names the texts that are too
  // faint.
  expect(faintTexts()).toEqual([]);
});
