/*
 * Explains one figure of a dashboard: its exact value, the metric and formula behind it, the
 * dataset with its sources, and on request how it was computed. The id leads to a value, the value
 * to a metric, the metric to a dataset, and each section is left out when its link in this chain
 * is missing. The recipe also needs a records service, and nothing of it is mounted before the
 * reader asks.
 */
import './origins.css';
import { useContext, useMemo, useState } from 'react';
import type { ShownSpec } from '../../../dashboard-spec/shown/shown-spec.ts';
import { takeFreeFocus } from '../../kit/focus-return.ts';
import { RecipeTab } from '../data/recipe.tsx';
import { useReading } from '../data/use-reading.ts';
import { writeStoredDays } from '../formatting/dates.ts';
import { formatValue } from '../formatting/format-value.ts';
import { countRows } from '../formatting/units.ts';
import { type PointRecord, RecordsServiceContext } from '../view-services.ts';
import { DatasetCard } from './dataset-card.tsx';
import { GradeBadge } from './grades.tsx';

interface ValueOriginProps {
  readonly spec: ShownSpec;
  readonly id: string;
}

/** Where a figure comes from. */
export function ValueOrigin({ spec, id }: ValueOriginProps) {
  const records = useContext(RecordsServiceContext);
  const value = spec.values[id];
  // An id the spec doesn't know draws nothing at all, while a value without a metric still shows
  // its number and grade.
  if (!value) return null;
  const metric = spec.metrics.find((known) => known.id === value.metric);
  // The dataset is found through the metric alone, so an undescribed value has no dataset card
  // either.
  const dataset = metric && spec.datasets.find((known) => known.id === metric.dataset);
  return (
    <div className="origin">
      <h2>Откуда цифра</h2>
      <div className="origin-value">{formatValue(value.value, value.semantic, { exact: true })}</div>
      <div>
        {metric?.title ?? 'Показатель без описания'}
        {value.filter && ` · ${value.filter}`} <GradeBadge grade={value.grade} />
      </div>
      {metric && (
        <>
          <h3>Как считается</h3>
          <p>{writeStoredDays(metric.formula)}</p>
        </>
      )}
      {dataset && <DatasetCard spec={spec} dataset={dataset} />}
      {metric?.slice && records && <ValueRecipe target={metric.slice} point={value.point} />}
    </div>
  );
}

interface ValueRecipeProps {
  readonly target: string;
  readonly point: PointRecord | undefined;
}

function ValueRecipe({ target, point }: ValueRecipeProps) {
  const [open, setOpen] = useState(false);
  // The array must stay the same between renders, because RowsIn builds its read function from it;
  // a fresh one would give a new function on every render.
  const points = useMemo(() => (point ? [point] : []), [point]);
  // There is no way back from open: the button is replaced for as long as this component stays
  // mounted.
  if (!open) {
    return (
      <button type="button" className="link-btn" onClick={() => setOpen(true)}>
        Как посчитано
      </button>
    );
  }
  // A tabIndex of -1 lets code focus the section without adding a stop for the Tab key. The button
  // that was pressed is gone by now.
  return (
    <section ref={takeFreeFocus} tabIndex={-1}>
      <h3>Как посчитано</h3>
      <RowsIn target={target} points={points} />
      <RecipeTab blockId={target} />
    </section>
  );
}

interface RowsInProps {
  readonly target: string;
  readonly points: readonly PointRecord[];
}

/** How many rows of its dataset a figure was computed from. */
function RowsIn({ target, points }: RowsInProps) {
  const records = useContext(RecordsServiceContext);
  const read = useMemo(() => {
    // A service that doesn't state its availability counts as available; any other state than that
    // means no reading and no count.
    if (!records || (records.availability ?? 'available') !== 'available') return null;
    // One row is enough, since only the total of the answer is used: for 250 rows one is asked for
    // and 250 is shown.
    return () => records.page(target, points, { offset: 0, limit: 1, sort: null });
  }, [records, target, points]);
  const { answer } = useReading(read);
  // One that fails leaves the count out: the recipe below says what is wrong.
  if (!answer?.ok) return null;
  const { total } = answer.value;
  return <p data-rows-in={total}>В цифру вошло {countRows(total)} набора</p>;
}
