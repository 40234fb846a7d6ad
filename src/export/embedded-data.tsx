/*
 * Shows the rows that the page carries, one table for each opened dataset. Opening begins after
 * the dashboard has had its chance to be drawn, and its outcome goes into a single state: loading,
 * failed, or the list of tables. A failure stays inside this section.
 */
import { useEffect, useState } from 'react';
import { whenDrawn } from '../renderer/dashboards/charts/when-drawn.ts';
import { DataTable } from '../renderer/dashboards/data/data-table.tsx';
import type { HtmlExportDataset } from '../shared/html-export.ts';
import { type EmbeddedTable, openEmbeddedData } from './open-embedded-data.ts';

const MOST_DRAWING_MS = 5000;

/** The rows behind the dashboard, in a table for each dataset. */
export function EmbeddedData({ datasets }: { readonly datasets: readonly HtmlExportDataset[] }) {
  // Both words are strings and the tables are an array, so typeof is enough for the render to tell
  // them apart.
  const [tables, setTables] = useState<readonly EmbeddedTable[] | 'loading' | 'failed'>('loading');
  useEffect(() => {
    // What the reader sees first comes first: a large file keeps the page busy for seconds.
    whenDrawn(document.body, MOST_DRAWING_MS)
      .then(() => openEmbeddedData(datasets))
      .then(setTables, (cause: unknown) => {
        // Failures of the wait and of the opening both end here, a missing data block among them.
        console.error('Embedded data could not be opened', cause);
        setTables('failed');
      });
  }, [datasets]);
  // The heading stands in each state; an empty list of tables leaves it alone in the section.
  return (
    <section aria-label="Данные" className="flex flex-col gap-3">
      <h2 className="text-answer font-semibold">Данные</h2>
      {tables === 'loading' && (
        <p role="status" className="text-muted-foreground">
          Открываем встроенные данные…
        </p>
      )}
      {tables === 'failed' && (
        <p role="alert">Встроенные данные не открылись в этом браузере. Дашборд выше показан полностью.</p>
      )}
      {typeof tables === 'object' &&
        tables.map(({ dataset, source }) => (
          <div
            key={dataset.id}
            data-dataset={dataset.id}
            className="rounded-card border border-border bg-card px-4 py-3.5"
          >
            <h3 className="mb-2 font-semibold">{dataset.title}</h3>
            <DataTable source={source} label={dataset.title} />
          </div>
        ))}
    </section>
  );
}
