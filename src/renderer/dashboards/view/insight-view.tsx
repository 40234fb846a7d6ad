/*
 * Draws the two prose blocks of a dashboard, findings and notes. A finding passes isRefuted first,
 * and a broken one gives way to a fixed sentence, so Finding with its state isn't mounted for it.
 * Both kinds get their grade from blockGrade and show a badge only when there is one. Evidence
 * leaves by two ways: ids go up to the caller through onEvidence, while records are opened here
 * from local state.
 */
import { useContext, useRef, useState } from 'react';
import type { ShownBlock, ShownSpec } from '../../../dashboard-spec/shown/shown-spec.ts';
import { GradeBadge } from '../origins/grades.tsx';
import { blockGrade } from '../origins/provenance.ts';
import { ControlsContext } from '../view-services.ts';
import { EvidenceRecords } from './evidence-records.tsx';
import { isRefuted } from './plain-text.ts';
import { InlineText, RichText } from './rich-text.tsx';

type Insight = Extract<ShownBlock, { kind: 'insight' }>;

/**
 * Keyed by the severities of the block type, so a severity added there fails the type check until
 * it has a word here. The words for insight types below are bound in the same way.
 */
const SEVERITY_WORDS: Readonly<Record<NonNullable<Insight['severity']>, string>> = {
  low: 'низкая важность',
  medium: 'средняя важность',
  high: 'высокая важность',
};

const INSIGHT_TYPE_WORDS: Readonly<Record<NonNullable<Insight['type']>, string>> = {
  leader: 'лидер',
  concentration: 'концентрация',
  trend: 'тренд',
  turn: 'разворот',
  jump: 'скачок',
  outlier: 'выброс',
  rhythm: 'ритм',
  relation: 'связь',
  gap: 'разрыв',
  goal: 'цель',
  data_quality: 'качество данных',
};

interface InsightViewProps {
  readonly spec: ShownSpec;
  readonly block: Insight;
  /**
   * Called on a click with the block's evidence ids, and not at all when the list is empty.
   */
  readonly onEvidence: (ids: readonly string[]) => void;
}

/** A finding, with what it stands on. One that is known to be false isn't told. */
export const InsightView = (props: InsightViewProps) =>
  isRefuted(props.block) ? (
    <p className="ins-refuted">Вывод убран: посчитанные числа его не подтверждают.</p>
  ) : (
    <Finding {...props} />
  );

function Finding({ spec, block, onEvidence }: InsightViewProps) {
  // evidenceRecords may be absent and then counts as an empty list, so the length checks below
  // need no guard.
  const { variant, type, title, body, condition, evidence, severity, evidenceRecords = [] } = block;
  const [recordsShown, setRecordsShown] = useState(false);
  // The button that opens the records, kept so that focus can return to it.
  const proof = useRef<HTMLButtonElement>(null);
  const isAnomaly = variant === 'anomaly';
  const grade = blockGrade(spec, block);
  const controls = useContext(ControlsContext);
  // One id or one record is enough for the button. Without controls it isn't drawn, and since
  // prove is the only way to set recordsShown, the records can't be opened either.
  const hasProof = controls && (evidence.length > 0 || evidenceRecords.length > 0);
  // Both steps may follow from one click: a block with two ids and one record hands the ids to the
  // caller and opens the record as well.
  const prove = () => {
    if (evidence.length > 0) onEvidence(evidence);
    if (evidenceRecords.length > 0) setRecordsShown(true);
  };
  const closeRecords = () => {
    setRecordsShown(false);
    // Records that close take the focus inside them along, and someone on a keyboard would lose
    // their place. preventScroll keeps the page from jumping to the button.
    proof.current?.focus({ preventScroll: true });
  };
  return (
    <>
      <div className="ins-kicker">
        <span aria-hidden="true" className={isAnomaly ? 'ins-ic anomaly' : 'ins-ic'}>
          {isAnomaly ? '!' : '✦'}
        </span>
        {isAnomaly ? 'Аномалия' : 'Вывод'}
        {isAnomaly && severity && (
          <>
            {' · '}
            <span className={`sev sev-${severity}`}>{SEVERITY_WORDS[severity]}</span>
          </>
        )}
        {type && ` · ${INSIGHT_TYPE_WORDS[type]}`}
      </div>
      <div className="ins-title">
        <InlineText spec={spec} text={title} />
      </div>
      {body && (
        <div className="ins-body">
          <RichText spec={spec} text={body} />
        </div>
      )}
      {(grade || hasProof) && (
        <div className="ins-foot">
          {grade && <GradeBadge grade={grade} />}
          {hasProof && (
            <button ref={proof} type="button" className="link-btn" onClick={prove}>
              Доказательство
            </button>
          )}
        </div>
      )}
      {recordsShown && evidenceRecords.length > 0 && (
        <EvidenceRecords records={evidenceRecords} onClose={closeRecords} />
      )}
      {condition && (
        <div className="ins-cond">
          Условие проверки: <InlineText spec={spec} text={condition} />
        </div>
      )}
    </>
  );
}

interface NoteViewProps {
  readonly spec: ShownSpec;
  readonly block: Extract<ShownBlock, { kind: 'note' }>;
}

/**
 * A note has no title or evidence, so its text goes through RichText, which allows paragraphs and
 * lists, and only the grade may follow.
 */
export function NoteView({ spec, block }: NoteViewProps) {
  const grade = blockGrade(spec, block);
  return (
    <>
      <div className="note">
        <RichText spec={spec} text={block.text} />
      </div>
      {grade && (
        <div className="blk-src">
          <GradeBadge grade={grade} />
        </div>
      )}
    </>
  );
}
