/*
 * Renders the whole exported page in a browser, once without rows and once with a spec, a date and
 * data that can't be read. Each failure must show in its own place while the rest of the page
 * stands.
 */
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import type { HtmlExportPayload } from '../shared/html-export.ts';
import { ExportPage } from './export-page.tsx';

/**
 * Noon in UTC is the same day from UTC-12 to UTC+11, so the banner's local date holds there.
 */
const PAYLOAD: HtmlExportPayload = {
  spec: { title: 'Итоги', blocks: [{ id: 'a', kind: 'note', text: 'Всё хорошо' }] },
  ...{ version: 3, snapshotAt: '2026-03-05T12:00:00.000Z', datasets: [], withheld: 'too_large' },
};

test('a page without rows says why, and shows its dashboard', async () => {
  const { getByRole, getByText } = await render(<ExportPage payload={PAYLOAD} />);
  await expect.element(getByText('Всё хорошо')).toBeVisible();
  await expect
    .element(getByRole('note'))
    .toHaveTextContent(/^Снимок версии 3 от 05\.03\.2026\. Без строк наборов: данные не поместились в файл/);
  // No datasets, so the data section isn't rendered at all.
  expect(getByRole('region', { name: 'Данные' }).query()).toBeNull();
  expect(document.title).toBe('Итоги');
});

test('what can’t be read or opened is told in its place, and the rest stands', async () => {
  // Keeps the expected error out of the output and records it for the check below.
  const report = vi.spyOn(console, 'error').mockImplementation(() => {});
  // Nothing here puts data blocks into the page, so opening the data has to fail.
  const datasets = [{ id: 'a', version: 1, title: 'Продажи', columns: [], table: 'dataset_0', element: 'no-such' }];
  const broken = { ...PAYLOAD, spec: { version: 2 }, snapshotAt: 'вчера', datasets, withheld: null };
  const { getByRole, getByText } = await render(<ExportPage payload={broken} />);
  await expect.element(getByRole('note')).toHaveTextContent('Снимок версии 3 от —. Данные встроены');
  await expect.element(getByText('Дашборд в этом файле не удалось прочитать.')).toBeVisible();
  await expect.element(getByText(/^Встроенные данные не открылись/)).toBeVisible();
  expect(report.mock.lastCall?.[0]).toBe('Embedded data could not be opened');
  report.mockRestore();
});
