/*
 * Checks the paged table in a real browser, first over in-memory rows and then over a source whose
 * answers the test releases by hand. The first kind covers sorting, paging, focus and following a
 * picked row; the second fixes the order in which answers and failures arrive.
 */
import '../../theme.css';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { Cell } from '../../../dashboard-spec/slices/slice-results.ts';
import { clientRows } from './client-rows.ts';
import { DataTable } from './data-table.tsx';
import type { Arrangement, RecordsPage, RecordsSource, TableColumn } from './records-source.ts';

const COLUMNS: readonly TableColumn[] = [
  { id: 'name', title: 'Цех', semantic: { t: 'text' } },
  { id: 'sum', title: 'Сумма', semantic: { t: 'count' } },
];
/**
 * Names rise while sums fall: of 120 rows, row 0 has 120 and row 119 has 1. Sorting by sum
 * ascending therefore reverses the table.
 */
const rowsOf = (count: number): readonly (readonly Cell[])[] =>
  Array.from({ length: count }, (_, index) => [`Цех ${index}`, count - index]);

const range = page.getByRole('navigation', { name: 'Страницы таблицы' }).getByRole('status');
const firstRow = () => document.querySelector('tbody tr')?.textContent;

test('pages and sorts by keyboard, with the focus staying', async () => {
  const arrangements: Arrangement[] = [];
  const source = clientRows(COLUMNS, rowsOf(120));
  await render(
    <DataTable source={source} label="Цеха" total={['Всего', 1]} onArrangement={(one) => arrangements.push(one)} />,
  );
  await expect.element(range).toHaveTextContent('1–50 из 120');
  const next = page.getByRole('button', { name: 'Вперёд' });
  await next.click();
  // With the click this makes three presses, but only two steps: from offset 100 the next page
  // would pass 120, so the last press does nothing.
  await userEvent.keyboard('{Enter}{Enter}');
  await expect.element(range).toHaveTextContent('101–120 из 120');
  await expect.element(next).toHaveAttribute('aria-disabled', 'true');
  await expect.element(next).toHaveFocus();

  const header = page.getByRole('columnheader', { name: 'Сумма' });
  // The text joins both cells: 'Цех 119' and '1' give 'Цех 1191'. The third press restores the
  // source order, which here equals the descending one.
  for (const [order, first] of [
    ['ascending', 'Цех 1191'],
    ['descending', 'Цех 0120'],
    [null, 'Цех 0120'],
  ] as const) {
    await header.getByRole('button').click();
    await expect.poll(firstRow).toBe(first);
    expect(header.element().getAttribute('aria-sort')).toBe(order);
  }
  // The arrangement is told once at the start and once per change of sort; the page steps before
  // add nothing.
  expect(arrangements.map(({ sort }) => sort?.direction ?? null)).toEqual([null, 'asc', 'desc', null]);
  await expect.element(page.getByRole('row', { name: 'Всего 1' })).toBeVisible();
});

test('opens at the picked row, and follows it when the order changes', async () => {
  const source = clientRows(COLUMNS, rowsOf(120));
  // The smallest key leads, not the first in the Set: 73 lies on the page that starts at 50.
  const shown = await render(<DataTable source={source} label="Цеха" picked={new Set([90, 73])} />);
  const expectInView = () =>
    expect
      .poll(() => {
        const row = document.querySelector('tr[aria-current]')?.getBoundingClientRect();
        const box = document.querySelector('.tbl-wrap')!.getBoundingClientRect();
        return row && row.top > box.top && row.bottom < box.bottom;
      })
      .toBe(true);
  await expect.element(range).toHaveTextContent('51–100 из 120');
  await expectInView();
  await page.getByRole('button', { name: 'Сумма' }).click();
  // Ascending by sum puts key 73 at position 46, so the table moves to the first page.
  await expect.element(range).toHaveTextContent('1–50 из 120');
  await expectInView();
  await shown.rerender(<DataTable source={source} label="Цеха" picked={new Set([2])} />);
  // The sort outlives the new pick: key 2 now stands at position 117, on the last page.
  await expect.element(range).toHaveTextContent('101–120 из 120');
});

/** Answers what the test says, when it says so. */
function heldSource() {
  // Requests are kept in the order they were made, so the test can answer a later one before an
  // earlier one.
  const asked: { readonly offset: number; answer(page: RecordsPage): void; fail(): void }[] = [];
  const source: RecordsSource = {
    columns: COLUMNS,
    page: ({ offset }) =>
      new Promise((answer, reject) => asked.push({ offset, answer, fail: () => reject(new Error('gone')) })),
    position: async () => null,
  };
  return { source, asked };
}
const pageAt = (offset: number, total: number): RecordsPage => ({
  total,
  rows: rowsOf(Math.max(0, Math.min(50, total - offset))).map((cells, index) => ({ key: offset + index, cells })),
});

test('keeps its rows over a failure, and follows a table that became shorter', async () => {
  const { source, asked } = heldSource();
  await render(<DataTable source={source} label="Цеха" />);
  await expect.element(page.getByText('Загружаем строки…')).toBeInTheDocument();
  asked[0]!.answer(pageAt(0, 120));
  const next = page.getByRole('button', { name: 'Вперёд' });
  await next.click();
  await next.click();
  // The second press adds to the wished offset, not to the page on screen, and so asks for 100
  // before 50 has come.
  expect(asked.map(({ offset }) => offset)).toEqual([0, 50, 100]);
  asked[2]!.fail();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Не удалось загрузить строки. Повторить');
  // This answer belongs to a page no longer wanted, so it must not replace the rows shown.
  asked[1]!.answer(pageAt(50, 120));
  await expect.element(range).toHaveTextContent('1–50 из 120');

  await page.getByRole('button', { name: 'Повторить' }).click();
  // No rows at offset 100 with a total of 30 makes the table read again from the last page that
  // exists, at offset 0.
  asked[3]!.answer({ rows: [], total: 30 });
  await expect.poll(() => asked.length).toBe(5);
  asked[4]!.answer(pageAt(asked[4]!.offset, 30));
  await expect.poll(() => document.querySelectorAll('tbody tr').length).toBe(30);
  // Thirty rows fit on one page, so the pager is gone.
  expect(range.query()).toBeNull();
});

test('says that there are no rows', async () => {
  await render(<DataTable source={clientRows(COLUMNS, [])} label="Цеха" />);
  await expect.element(page.getByText('Строк нет.')).toBeVisible();
});
