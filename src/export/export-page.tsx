import { useEffect, useState } from 'react';
import { ArtifactView } from '../renderer/dashboards/view/artifact-view.tsx';
import { shownSpec } from '../renderer/dashboards/view/shown-dashboard.ts';
import type { HtmlExportPayload } from '../shared/html-export.ts';
import { EmbeddedData } from './embedded-data.tsx';
import { snapshotBanner } from './snapshot-banner.ts';

export function ExportPage({ payload }: { readonly payload: HtmlExportPayload }) {
  const [reading] = useState(() => shownSpec(payload.spec));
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
