/*
 * Shows the records behind a finding in a closable panel, one part for each slice that the finding
 * refers to. Slices serve as keys, so they must differ within a finding.
 */
import type { ShownBlock } from '../../../dashboard-spec/shown/shown-spec.ts';
import { CloseButton } from '../data/data-panel.tsx';
import { Records, useDatasetOrigin } from '../data/records.tsx';
import type { PointRecord } from '../view-services.ts';

type Evidence = NonNullable<Extract<ShownBlock, { kind: 'insight' }>['evidenceRecords']>;

interface EvidenceRecordsProps {
  readonly records: Evidence;
  readonly onClose: () => void;
}

/** The records that a finding stands on. */
export function EvidenceRecords({ records, onClose }: EvidenceRecordsProps) {
  return (
    <section className="data-panel" aria-label="Записи" data-evidence-records="">
      <div className="data-head">
        <span className="data-title">Записи</span>
        <CloseButton label="Закрыть записи" onClick={onClose} />
      </div>
      {records.map((reference) => (
        <SliceRecords key={reference.slice} {...reference} />
      ))}
    </section>
  );
}

/**
 * No point narrows the slice. It stands outside the component so that each render passes the same
 * array.
 */
const ALL: readonly PointRecord[] = [];

/**
 * A component of its own, because the origin comes from a hook, which can't be called inside a
 * loop over the references.
 */
function SliceRecords({ slice, title, dataset }: Evidence[number]) {
  return (
    <div className="ev-records">
      <div className="ev-title">{title}</div>
      <Records target={slice} points={ALL} title={title} origin={useDatasetOrigin(dataset)} />
    </div>
  );
}
