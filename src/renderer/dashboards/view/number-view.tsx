/*
 * Draws a number block: title, large figure, comparison, spark line and grade. The value is looked
 * up by id in spec.values; when it is missing, EMPTY takes its place and the comparison is left
 * out, while the spark line and the grade don't depend on it. BigNumber splits the formatted text
 * so that figure and unit can be styled apart. Compare asks changeOf whether the two values can be
 * set against each other, and picks arrow, tone and wording from the answer.
 */
import { useCallback } from 'react';
import type { ShownBlock, ShownSpec } from '../../../dashboard-spec/shown/shown-spec.ts';
import type { Semantic } from '../../../dashboard-spec/spec-fields.ts';
import { AMOUNT_SEMANTIC_TYPES } from '../../../dashboard-spec/vocabulary.ts';
import type { DrawingContext } from '../charts/chart-context.ts';
import { EChart, useColorScheme } from '../charts/chart-host.tsx';
import { buildSparkOption } from '../charts/spark-option.ts';
import { formatValue } from '../formatting/format-value.ts';
import { differenceOf, EMPTY, formatNumber, NBSP, SCALE_STEPS } from '../formatting/numbers.ts';
import { PALETTE } from '../formatting/palette.ts';
import { unitForMany } from '../formatting/units.ts';
import { GradeBadge } from '../origins/grades.tsx';
import { blockGrade } from '../origins/provenance.ts';
import { LiveNumber } from './live-number.tsx';
import { plainText } from './plain-text.ts';
import { InlineText } from './rich-text.tsx';

type ShownNumber = Extract<ShownBlock, { kind: 'number' }>;
type ShownValue = ShownSpec['values'][string];

interface NumberViewProps {
  readonly spec: ShownSpec;
  readonly block: ShownNumber;
}

/** One large figure, with what it is compared to and how it came there. */
export function NumberView({ spec, block }: NumberViewProps) {
  const value = spec.values[block.value];
  const grade = blockGrade(spec, block);
  return (
    <>
      <div className="num-title">
        <InlineText spec={spec} text={block.title} />
      </div>
      <div className="num-value">{value ? <BigNumber spec={spec} id={block.value} value={value} /> : EMPTY}</div>
      {value && block.compare && <Compare spec={spec} compare={block.compare} value={value} />}
      {block.spark && block.spark.points.length > 1 && (
        <Spark id={`${block.id}-spark`} label={plainText(spec, block.title)} spark={block.spark} />
      )}
      {grade && (
        <div className="num-grade">
          <GradeBadge grade={grade} />
        </div>
      )}
    </>
  );
}

/**
 * The dot of a shortened word is escaped, or it would match any character in the pattern below. A
 * string given to replace changes the first dot only, which suits words with one dot at most.
 */
const SCALE_WORDS = SCALE_STEPS.map(({ word }) => word.replace('.', '\\.')).join('|');
/** The figure with its scale word, and its unit. */
const BIG_NUMBER = new RegExp(`^([−+]?\\d{1,3}(?:${NBSP}\\d{3})*(?:,\\d+)?(?:${NBSP}(?:${SCALE_WORDS}))?%?)(.*)$`, 's');

interface BigNumberProps {
  readonly spec: ShownSpec;
  readonly id: string;
  readonly value: ShownValue;
}

function BigNumber({ spec, id, value }: BigNumberProps) {
  const text = formatValue(value.value, value.semantic);
  // With non-breaking spaces, "1 234,5 ₽" splits into "1 234,5" and " ₽", the unit keeping its
  // leading space. "12,5%" is all figure and leaves an empty unit, which isn't drawn. Text that
  // doesn't match leaves both undefined and is shown whole.
  const [, number, unit] = BIG_NUMBER.exec(text) ?? [];
  return (
    <LiveNumber spec={spec} id={id}>
      {number ? <span className="nv">{number}</span> : text}
      {unit && <span className="nu">{unit}</span>}
    </LiveNumber>
  );
}

const ARROWS = { up: '▲', down: '▼', flat: '■' } as const;

interface CompareProps {
  readonly spec: ShownSpec;
  readonly compare: NonNullable<ShownNumber['compare']>;
  readonly value: ShownValue;
}

function Compare({ spec, compare, value }: CompareProps) {
  const base = spec.values[compare.value];
  // A base that spec.values doesn't hold removes the whole comparison, its label included.
  if (!base) return null;
  const label = <InlineText spec={spec} text={compare.label} />;
  // The base's own value after its label, for the two cases where it is read as a value: when no
  // change can be told, and beside a change computed here.
  const labelled = (
    <>
      {compare.label && <>{label}: </>}
      <LiveNumber spec={spec} id={compare.value} />
    </>
  );
  const change = changeOf(value, base);
  if (!change) return <div className="num-cmp neutral">{labelled}</div>;

  const { delta, isReady } = change;
  // A delta of exactly 0 is flat, however small the others are.
  const direction = delta > 0 ? 'up' : delta < 0 ? 'down' : 'flat';
  // The good field names the welcome direction. With "down", a delta of −3 is good and one of 3 is
  // bad. Flat is neutral, and so is every direction under "none".
  const tone =
    compare.good === 'none' || direction === 'flat' ? 'neutral' : direction === compare.good ? 'good' : 'bad';
  // A ready change is the base itself, written with its sign before the label. It is still drawn
  // under the base's id, so the origin it can show is that of the base.
  return (
    <div className={`num-cmp ${tone}`}>
      <span aria-hidden="true">{ARROWS[direction]}</span>{' '}
      {isReady ? (
        <>
          <LiveNumber spec={spec} id={compare.value}>
            {formatValue(base.value, base.semantic, { sign: true })}
          </LiveNumber>{' '}
          {label}
        </>
      ) : (
        <>
          {changeText(delta, value, base)} <span className="cmp-base">{labelled}</span>
        </>
      )}
    </div>
  );
}

interface Change {
  /**
   * Its sign alone picks the arrow and the tone.
   */
  readonly delta: number;
  /** The base is the change itself. */
  readonly isReady: boolean;
}

/** How far a value is from its base; null where the two aren't of one kind. */
function changeOf({ value, semantic }: ShownValue, base: ShownValue): Change | null {
  // Compares the type only; units are looked at further down.
  const isOneKind = semantic.t === base.semantic.t;
  // A base in "pp" beside a value of another type is already a difference, so it has to be caught
  // before anything is subtracted: a value of 45 with a base of −2 gives a delta of −2. Two values
  // in "pp" go on to differenceOf.
  if (base.semantic.t === 'pp' && !isOneKind) return { delta: base.value, isReady: true };
  // Amounts may differ in type as long as their units don't clash, while rates must share their
  // type.
  const areAmounts = [semantic, base.semantic].every(({ t }) => AMOUNT_SEMANTIC_TYPES.has(t));
  const areRates = isOneKind && (semantic.t === 'percent' || semantic.t === 'pp');
  if (!areRates && !(areAmounts && mayHaveOneUnit(semantic, base.semantic))) return null;
  return { delta: differenceOf(value, base.value), isReady: false };
}

/** Nothing is known against a figure without a unit. */
function mayHaveOneUnit(one: Semantic, other: Semantic): boolean {
  // Units are compared without regard to case, and empty ones are dropped. "USD" with "usd", or
  // with an empty unit, leaves one entry and passes; "USD" with "EUR" leaves two and stops the
  // comparison.
  const units = new Set([one, other].map((semantic) => unitForMany(semantic).toLowerCase()).filter(Boolean));
  return units.size < 2;
}

/**
 * Reached only with a delta from differenceOf, since Compare draws a ready one itself.
 */
function changeText(delta: number, { semantic }: ShownValue, base: ShownValue): string {
  // The gap between two percents is told in points, with no share beside it: a second percentage
  // there could be taken for the gap itself.
  if (semantic.t === 'percent') return formatValue(delta, { t: 'pp' });
  const change = formatValue(delta, semantic, { sign: true });
  // A base of 0 has no share, as the division would give no finite number, so the change stands
  // alone.
  if (base.value === 0) return change;
  // Dividing by the absolute value keeps the direction of the delta: 50 on a base of −200 gives
  // 25, where the signed base would give −25 for a rise.
  const share = formatNumber((delta / Math.abs(base.value)) * 100, 1, { sign: true, trimZeros: true });
  return `${change} (${share}%)`;
}

const SPARK_HEIGHT = 40;

interface SparkProps {
  readonly id: string;
  readonly label: string;
  readonly spark: NonNullable<ShownNumber['spark']>;
}

function Spark({ id, label, spark }: SparkProps) {
  const palette = PALETTE[useColorScheme()];
  // The function stays the same between renders until the spark data or the palette changes; a
  // switch of colour scheme therefore makes a new one.
  const draw = useCallback(
    ({ theme, animate }: DrawingContext) => ({
      option: buildSparkOption(spark, { theme, animate, palette }),
      height: SPARK_HEIGHT,
    }),
    [spark, palette],
  );
  return <EChart id={id} label={label} className="spark" draw={draw} />;
}
