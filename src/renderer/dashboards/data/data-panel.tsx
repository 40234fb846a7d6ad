import type { ShownChart } from '../../../dashboard-spec/shown/shown-spec.ts';

interface DataPanelProps {
  readonly chart: ShownChart;
  /** Of the chart, as plain text. */
  readonly title: string;
  readonly blockId: string;
  /** Rows of the chart's data. */
  readonly picked: ReadonlySet<number>;
  readonly onClose: () => void;
}

/** The data behind a point of a chart. */
export function DataPanel({ title, picked, onClose }: DataPanelProps) {
  return (
    <section className="data-panel" aria-label="Данные">
      {title}: {picked.size}
      <button type="button" aria-label="Закрыть данные" onClick={onClose}>
        ×
      </button>
    </section>
  );
}
