/*
 * Builds the one-line notice of an exported dashboard: its version, the day of the snapshot, and
 * either that the rows are inside or why they were withheld.
 */
import type { HtmlExportPayload, WithheldRows } from '../shared/html-export.ts';

const ROWS_INSIDE = 'Данные встроены: таблицы и сортировка работают без Orvanta.';

/**
 * The Record type makes the compiler demand a text for each reason, so a new one cannot be added
 * without its note.
 */
const WITHHELD_NOTES: Record<WithheldRows, string> = {
  requested: 'Без строк наборов: в файле только то, что показано на дашборде.',
  not_allowed: 'Без строк наборов: выгрузка с данными недоступна, в файле только то, что показано на дашборде.',
  forbidden:
    'Без строк наборов: выгрузка с данными запрещена администратором, в файле только то, что показано на дашборде.',
  no_datasets: 'У этого дашборда нет наборов данных: в файле только то, что показано на нём.',
  too_large:
    'Без строк наборов: данные не поместились в файл (больше 50 МБ), в файле только то, что показано на дашборде.',
};

/** Which state of the dashboard the page holds, and whether its rows are there. */
export function snapshotBanner({ version, snapshotAt, withheld }: HtmlExportPayload): string {
  const moment = new Date(snapshotAt);
  // A date that cannot be read has the time NaN and shows as a dash; a moment on 5 March 2024
  // shows as 05.03.2024.
  const day = Number.isNaN(moment.getTime())
    ? '—'
    : moment.toLocaleDateString('ru', { day: '2-digit', month: '2-digit', year: 'numeric' });
  return `Снимок версии ${version} от ${day}. ${withheld ? WITHHELD_NOTES[withheld] : ROWS_INSIDE}`;
}
