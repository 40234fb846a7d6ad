/*
 * Puts together the exported page: a banner about the snapshot, the dashboard itself, and the
 * embedded rows if there are datasets. The spec is read first, and its outcome decides between the
 * dashboard and an alert. The banner and the data section don't depend on that outcome.
 */
import { useEffect, useState } from 'react';
import { ArtifactView } from '../renderer/dashboards/view/artifact-view.tsx';
import { shownSpec } from '../renderer/dashboards/view/shown-dashboard.ts';
import type { HtmlExportPayload, WithheldRows } from '../shared/html-export.ts';
import { EmbeddedData } from './embedded-data.tsx';

export function ExportPage({ payload }: { readonly payload: HtmlExportPayload }) {
  // Read once, on the first render. The result stays the same object, so the effect below doesn't
  // run again with each render.
  const [reading] = useState(() => shownSpec(payload.spec));
  // A spec that can't be read leaves the document's title as it was.
  useEffect(() => {
    if (reading.ok) document.title = reading.spec.title;
  }, [reading]);
  return (
    <main className="mx-auto flex max-w-[75rem] flex-col gap-6 px-4 py-6 sm:px-8">
      <p role="note" className="rounded-control bg-muted px-4 py-2.5 text-small text-muted-foreground">
        {snapshotBanner(payload)}
      </p>
      {reading.ok ? (
        <ArtifactView spec={reading.spec} print={false} controls />
      ) : (
        <p role="alert">Дашборд в этом файле не удалось прочитать.</p>
      )}
      {payload.datasets.length > 0 && <EmbeddedData datasets={payload.datasets} />}
    </main>
  );
}

const ROWS_INSIDE = 'Данные встроены: таблицы и сортировка работают без Orvanta.';

/**
 * The type asks for a note for each reason, so a new reason doesn't compile without one.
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
function snapshotBanner({ version, snapshotAt, withheld }: HtmlExportPayload): string {
  // A text that is no date makes an invalid Date rather than an exception. Its time is NaN, and
  // the banner shows a dash for the day.
  const moment = new Date(snapshotAt);
  const day = Number.isNaN(moment.getTime())
    ? '—'
    : moment.toLocaleDateString('ru', { day: '2-digit', month: '2-digit', year: 'numeric' });
  // No reason for withholding means that the rows are in the file.
  return `Снимок версии ${version} от ${day}. ${withheld ? WITHHELD_NOTES[withheld] : ROWS_INSIDE}`;
}
