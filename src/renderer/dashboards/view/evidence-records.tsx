import type { ShownBlock } from '../../../dashboard-spec/shown/shown-spec.ts';

interface EvidenceRecordsProps {
  readonly records: NonNullable<Extract<ShownBlock, { kind: 'insight' }>['evidenceRecords']>;
  readonly onClose: () => void;
}

/** The records that a finding stands on. */
export function EvidenceRecords({ records, onClose }: EvidenceRecordsProps) {
  return (
    <section className="data-panel" aria-label="Записи" data-evidence-records="">
      <button type="button" onClick={onClose}>
        Закрыть записи
      </button>
      {records.map(({ slice, title }) => (
        <div key={slice} className="ev-records">
          {title}
        </div>
      ))}
    </section>
  );
}
