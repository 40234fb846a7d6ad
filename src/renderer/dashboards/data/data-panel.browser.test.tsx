/*
 * Exercises the data panel in a real browser with a stubbed records service. The helpers supply a
 * two-row chart, seventy records and a recipe, and put the panel inside the contexts it reads
 * from. The tests follow a reader through the tabs, through saving a file, and through a server
 * that is slow, lost or refuses, checking both the messages and what stays on screen.
 */
import '../../theme.css';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { type RenderResult, render } from 'vitest-browser-react';
import type { ArtifactRecipeView, ArtifactRecordsView } from '../../../contract/artifacts.ts';
import type { ShownChart } from '../../../dashboard-spec/shown/shown-spec.ts';
import type { RecordsSaveOutcome } from '../../../shared/dashboard-requests.ts';
import { refusal, success } from '../../../shared/result.ts';
import {
  ArtifactChatContext,
  BuildAttemptsContext,
  type NumberOrigin,
  NumberOriginContext,
  type RecordsService,
  RecordsServiceContext,
} from '../view-services.ts';
import { DataPanel } from './data-panel.tsx';

const CHART: ShownChart = {
  type: 'bar',
  title: 'Продажи',
  data: {
    columns: [
      { id: 'region', title: 'Регион', semantic: { t: 'region' } },
      { id: 'sum', title: 'Сумма', semantic: { t: 'count' } },
    ],
    rows: [
      ['Север', 30],
      ['Юг', 20],
    ],
  },
  enc: { x: 'region', y: 'sum' },
  provenance: { dataset: 'sales', metrics: [] },
};

/**
 * Each row holds its own place among the 70 records. Offset 0 gives 50 rows and offset 50 gives
 * the remaining 20, so the pager has exactly two pages.
 */
const recordsView = (offset: number): ArtifactRecordsView => ({
  lineage: 'rows',
  dataset: { id: 'sales', version: 1, title: 'Продажи' },
  columns: [{ name: '_src', type: 'integer' }],
  rows: Array.from({ length: Math.min(50, 70 - offset) }, (_, place) => [offset + place]),
  total: 70,
  offset,
  limit: 50,
  point: { records: 70, measures: [{ id: 's', title: 'Сумма', agg: 'sum', point: 20, records: 20, matches: true }] },
});
/**
 * The file's time is built from local parts, with month 2 meaning March, so it reads as 05.03.2023
 * in whichever time zone the test runs.
 */
const RECIPE: ArtifactRecipeView = {
  dataset: { id: 'sales', version: 1, name: 'Продажи', base: true },
  steps: [
    { kind: 'file', name: 'a.xlsx', versionAtMs: new Date(2023, 2, 5).getTime(), deleted: true },
    { kind: 'step', text: 'Убраны итоги', by: 'model' },
    { kind: 'dataset', name: 'Продажи', rows: 1202, note: null },
    { kind: 'slice', lines: ['сумма по регионам'] },
  ],
  code: { cells: [{ title: null, code: 'rows = 1' }], mappers: [], sql: 'SELECT 1' },
};

/**
 * Overrides are spread last and replace the defaults. Every call makes new spies, so call counts
 * do not leak from one service to another.
 */
const serviceOf = (more: Partial<RecordsService>): RecordsService => ({
  page: vi.fn<RecordsService['page']>(async (_target, _points, { offset }) => success(recordsView(offset))),
  recipe: async () => success(RECIPE),
  save: async () => ({ state: 'cancelled' }),
  announce: vi.fn(),
  ...more,
});

const panel = (service: RecordsService | null, origin: NumberOrigin | null = null, picked = PICKED) => (
  <RecordsServiceContext value={service}>
    <NumberOriginContext value={origin}>
      <DataPanel chart={CHART} title="Продажи" blockId="b" picked={picked} onClose={() => {}} />
    </NumberOriginContext>
  </RecordsServiceContext>
);
/**
 * One shared Set for all renders: the panel compares `picked` by identity, so a new Set would
 * count as a new press. Row 1 is 'Юг'.
 */
const PICKED = new Set([1]);
const openTab = (name: string) => page.getByRole('tab', { name }).click();

test('shows the records behind a point, and saves them as they stand', async () => {
  const save = vi.fn<RecordsService['save']>(async () => ({ state: 'refused', reason: 'unreachable' }));
  const service = serviceOf({ save });
  const toChat = vi.fn();
  await render(<ArtifactChatContext value={toChat}>{panel(service)}</ArtifactChatContext>);
  await expect.element(page.getByRole('row', { name: 'Юг 20' })).toHaveAttribute('aria-current', 'true');
  await page.getByRole('button', { name: 'Точку — в чат' }).click();
  expect(toChat).toHaveBeenCalledWith('b', expect.objectContaining({ category: 'Юг', value: 20 }));

  await openTab('Таблица');
  // The click left the focus on the first tab, so the arrow key moves to the records tab and opens
  // it.
  await userEvent.keyboard('{ArrowRight}');
  const records = page.getByRole('table', { name: 'Записи: Продажи' });
  await expect.element(records).toBeVisible();
  await expect.element(page.getByText('70 записей, сумма 20 — совпадает с точкой')).toBeVisible();
  // Opening the tab reads once; the press on the column title below must then cause a read with
  // the sort in it.
  expect(service.page).toHaveBeenCalledTimes(1);
  await records.getByRole('button', { name: 'Строка файла' }).click();
  const list = expect.any(String);
  const sort = { column: '_src', direction: 'asc' };
  expect(service.page).toHaveBeenLastCalledWith('b', [{ region: 'Юг', sum: 20 }], { offset: 0, limit: 50, sort, list });

  await page.getByRole('button', { name: 'Скачать XLSX' }).click();
  // The save gets the sort that the reader sees, but no offset or limit, since the file is not
  // confined to the page on screen.
  expect(save).toHaveBeenCalledWith('b', [{ region: 'Юг', sum: 20 }], { sort }, 'Продажи');
  await expect.element(page.getByText('Нет связи с сервером. Файл не сохранён.')).toBeVisible();
  // The panel is still open and shows the refusal itself, so a second message elsewhere would
  // repeat it.
  expect(service.announce).not.toHaveBeenCalled();
});

// The first spacer is as tall as the scrolling box and pushes the panel wholly below its edge. The
// last one leaves room to scroll further.
test('comes into view under a chart that fills the screen', async () => {
  await render(
    <div data-testid="screen" className="h-100 overflow-auto">
      <div className="h-100" />
      {panel(null)}
      <div className="h-200" />
    </div>,
  );
  const screen = page.getByTestId('screen').element().getBoundingClientRect();
  const bottom = () => page.getByRole('row', { name: 'Юг 20' }).element().getBoundingClientRect().bottom;
  // Polled, because the scrolling may be animated and the row arrives only after some frames.
  await expect.poll(bottom).toBeLessThanOrEqual(screen.bottom);
});

// Each case gives a way to leave while the save is still running. The outcome must then go to
// `announce`, as the place that would have shown it is gone or out of sight.
test.each<[string, (shown: RenderResult, service: RecordsService) => unknown]>([
  ['turned to another point', (shown, service) => shown.rerender(panel(service, null, new Set([0])))],
  ['turned to another tab', () => openTab('Таблица')],
  ['closed the data', (shown) => shown.rerender(<p>Чат</p>)],
])('a file that could not be saved is told of once, though the reader has %s', async (_, leave) => {
  let end = (_outcome: RecordsSaveOutcome) => {};
  const service = serviceOf({
    save: () =>
      new Promise((resolve) => {
        // Keeps the save pending until the test calls `end`, so that leaving surely happens first.
        end = resolve;
      }),
  });
  const shown = await render(panel(service));
  await openTab('Записи');
  await page.getByRole('button', { name: 'Скачать XLSX' }).click();
  // The busy state shows that the save has begun and `end` now holds its resolver. Leaving sooner
  // could end a save that never started.
  await expect.element(page.getByRole('button', { name: 'Скачать XLSX' })).toHaveAttribute('aria-busy', 'true');
  await leave(shown, service);
  end({ state: 'failed' });
  const news = { title: 'Записи: Продажи', description: 'Не удалось сохранить файл.', variant: 'destructive' };
  // Comparing the whole list of calls proves that the news came exactly once, not merely that it
  // came.
  await expect.poll(() => vi.mocked(service.announce).mock.calls).toEqual([[news]]);
  expect(shown.container.textContent).not.toContain(news.description);
});

test('tells how the chart was made, and what failed before', async () => {
  // Six refusals make the build the seventh attempt, which is past the ordinals written as words
  // and so reads '7-й'.
  const attempts = Array.from({ length: 6 }, () => ({ reasons: ['spec is required'] }));
  await render(<BuildAttemptsContext value={attempts}>{panel(serviceOf({}))}</BuildAttemptsContext>);
  await openTab('Как посчитано');
  await expect.element(page.getByText('Дашборд собран с 7-й попытки.')).toBeVisible();
  for (const text of [
    'Файл «a.xlsx» (версия от 05.03.2023) — файл удалён',
    'Убраны итоги',
    'Набор «Продажи» — 1 202 строки',
    'сумма по регионам',
  ]) {
    // More than one list item may contain the text, and `last()` narrows the locator to a single
    // element, as the assertion needs.
    await expect.element(page.getByRole('listitem').filter({ hasText: text }).last()).toBeVisible();
  }
  await page.getByText('Показать код').click();
  await expect.element(page.getByText('SELECT 1')).toBeVisible();
});

// The third value is the end of the tab's text. For a busy server it includes the repeat button's
// label, while the other cases must end with the explanation.
test.each<[string, RecordsService | null, string, origin?: NumberOrigin]>([
  ['no server', null, 'Записи есть только у дашбордов, посчитанных по данным на сервере.'],
  ['a busy server', serviceOf({ page: async () => refusal('busy') }), 'через минуту. Повторить'],
  ['a correlation', serviceOf({ page: async () => refusal('none_behind_point') }), 'своих записей у клетки нет.'],
  ['deleted sources', serviceOf({ availability: 'source_deleted' }), 'строк за точкой больше нет.'],
  ['a lost server', serviceOf({ offline: true }), 'Записи загрузятся, когда связь вернётся.'],
  [
    'totals of a file',
    serviceOf({}),
    'Итоги из описания файла, строк нет.',
    { kind: 'datasets', origins: { sales: 'passport' } },
  ],
])('with %s it says why there are no records', async (_, service, text, origin) => {
  await render(panel(service, origin));
  await openTab('Записи');
  const shown = page.getByRole('tabpanel', { name: 'Записи' });
  // The `$` ties the match to the end, so a button or note after the expected words fails the
  // test.
  await expect.poll(() => shown.element().textContent).toMatch(new RegExp(`${text}$`));
});

// The first tab reads from the chart itself, so being offline must not empty it.
test('without the server the rows of the chart are shown all the same', async () => {
  await render(panel(serviceOf({ offline: true })));
  await expect.element(page.getByRole('cell', { name: 'Север' })).toBeVisible();
});

test('keeps its height until the records of another point are there', async () => {
  const readPage = vi.fn<RecordsService['page']>(async () => success(recordsView(0)));
  const service = serviceOf({ page: readPage });
  const shown = await render(panel(service));
  await openTab('Записи');
  await expect.element(page.getByText('1–50 из 70')).toBeVisible();
  const region = page.getByRole('region', { name: 'Данные' }).element();
  const height = region.clientHeight;
  // A promise that never settles holds the panel in its loading state for as long as the height is
  // being compared.
  readPage.mockReturnValue(new Promise(() => {}));
  await shown.rerender(panel(service, null, new Set([0])));
  await expect.element(page.getByText('Загружаем записи…')).toBeVisible();
  expect(region.clientHeight).toBe(height);
});

// Covers a first read that fails and a later page that fails. Both must recover as time passes,
// without a press on a repeat button.
test('reads by itself what the server could not give', async () => {
  // Only the timeout functions are faked, so the other clocks and the browser's rendering go on as
  // usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    let isLost = true;
    // `isLost` is read at each call, so flipping it changes what the next attempt gets. The comma
    // in `<Value,>` keeps the type parameter from being parsed as JSX.
    const whenThere = <Value,>(value: Value) => (isLost ? refusal('unreachable') : success(value));
    const service = serviceOf({
      page: async (_target, _points, { offset }) => whenThere(recordsView(offset)),
      // The recipe fails by rejecting, while the records fail with a refusal; the panel has to
      // recover from both.
      recipe: () => (isLost ? Promise.reject(new Error('gone')) : Promise.resolve(success(RECIPE))),
    });
    await render(panel(service));
    await openTab('Как посчитано');
    await expect.element(page.getByRole('alert')).toHaveTextContent('Шаги загрузятся, когда связь вернётся.');
    await openTab('Записи');
    await expect.element(page.getByRole('alert')).toHaveTextContent('Записи загрузятся, когда связь вернётся.');
    isLost = false;
    await vi.advanceTimersByTimeAsync(15_000);
    await expect.element(page.getByText('1–50 из 70')).toBeVisible();

    isLost = true;
    await page.getByRole('button', { name: 'Вперёд' }).click();
    await expect.element(page.getByRole('alert')).toHaveTextContent('Нет связи с сервером.');
    // The failed step forward leaves the first page on screen beside the alert.
    await expect.element(page.getByText('1–50 из 70')).toBeVisible();
    isLost = false;
    await vi.advanceTimersByTimeAsync(15_000);
    // The retry asks for the page the reader wanted, 51–70, not for the one still shown.
    await expect.element(page.getByText('51–70 из 70')).toBeVisible();
    await openTab('Как посчитано');
    await expect.element(page.getByText('Убраны итоги')).toBeVisible();
  } finally {
    // Runs even after a failed assertion; otherwise the fake timers would stay on for later tests.
    vi.useRealTimers();
  }
});
