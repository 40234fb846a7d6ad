/*
 * Changes the type of charts whose rows don't suit it: rings of hierarchical codes become
 * treemaps, while parts that don't make a whole and circular bars below zero become bars. The
 * exported functions change the chart in place and return a note of it, or an empty list where
 * nothing was touched. A treemap made by hierarchyToTreemap still has to pass the test of parent
 * codes in additivityFallback, so that one has to run after it.
 */
import type { ShownChart } from '../shown/shown-spec.ts';
import {
  cellsOf,
  haveRivalUnits,
  isNegative,
  isNumericColumn,
  isSplitByColor,
  semanticTypeOf,
  seriesColumn,
  sumOrNull,
  totalsByLabel,
  valueColumns,
} from './chart-columns.ts';
import { foldBarTail } from './chart-folds.ts';
import { type ChartType, PART_CHART_TYPES, ROUND_CHART_TYPES, VALUE_CHART_TYPES } from './chart-types.ts';
import { addsUp, PARTS_TOLERANCE } from './joined-cells.ts';
import { codeAncestors, codeParent, isHierarchicalCode } from './label-codes.ts';
import { isDateValue } from './label-order.ts';

/**
 * Goes row by row across the value columns, so the row it names is the topmost with a negative, as
 * in "rows[3] has -5".
 */
function negativeValue(chart: ShownChart): string | undefined {
  const columns = valueColumns(chart).map((id) => cellsOf(chart, id));
  for (const row of chart.data.rows.keys()) {
    const negative = columns.map((cells) => cells[row]).find(isNegative);
    if (negative !== undefined) return `rows[${row}] has ${negative}`;
  }
  return undefined;
}

/** Draws the codes of a classifier as nested areas: a ring has no room for them. */
export function hierarchyToTreemap(chart: ShownChart): string[] {
  const { type, enc } = chart;
  if (!ROUND_CHART_TYPES.has(type) || isSplitByColor(chart)) return [];
  if (semanticTypeOf(chart, enc.x) === 'date' || isNumericColumn(chart, enc.x)) return [];
  if (!isHierarchicalCode(cellsOf(chart, enc.x)) || negativeValue(chart)) return [];
  chart.type = 'treemap';
  return [`categories of "${enc.x}" are hierarchical codes (a.b.c); ${type} shown as a treemap`];
}

/** Finds a code whose value is less than those of the codes below it. */
function brokenParent(chart: ShownChart): string | undefined {
  const labels = cellsOf(chart, chart.enc.x).map((label) => String(label).trim());
  const totals = totalsByLabel(labels, cellsOf(chart, chart.enc.value));
  const children = new Map<string, Set<string>>();
  for (const label of totals.keys()) {
    // Links each code to its nearest ancestor, that one to the next and so on: 1.2.3 goes under
    // 1.2, and 1.2 under 1. Codes in between are linked even if they have no row.
    let child = label;
    for (const parent of codeAncestors(label)) {
      children.set(parent, (children.get(parent) ?? new Set()).add(child));
      child = parent;
    }
  }
  let broken: string | undefined;
  const sizeOf = (label: string): number => {
    let parts = 0;
    for (const child of children.get(label) ?? []) parts += sizeOf(child);
    // A code without a row of its own is as large as its parts, so it can't be broken itself.
    const whole = totals.get(label) ?? parts;
    // Parts may fall short of the whole but not exceed it by more than the tolerance: 1 with 10
    // over 1.1 with 8 and 1.2 with 7 compares 15 with 10 plus the tolerance times 10. Children are
    // sized first, so a fault deeper in a branch is kept before one above it.
    if (parts > whole + PARTS_TOLERANCE * Math.abs(whole)) {
      broken ??= `"${label}" is ${whole} but its parts add up to ${parts}; parts do not make the whole`;
    }
    return whole;
  };
  for (const label of new Set([...totals.keys(), ...children.keys()])) {
    if (codeParent(label) === undefined) sizeOf(label);
  }
  return broken;
}

function toBars(chart: ShownChart, reason: string): string {
  const { type, enc } = chart;
  if (VALUE_CHART_TYPES.has(type)) {
    enc.y = enc.value;
    delete enc.value;
  }
  // One cell that isn't a date is enough to send the chart to plain bars.
  if (semanticTypeOf(chart, enc.x) === 'date' && cellsOf(chart, enc.x).every(isDateValue)) {
    chart.type = 'column_time';
    return `${reason}; ${type} shown as columns`;
  }
  // Set before the fold, because foldBarTail reads the type through seriesColumn and hidden.
  chart.type = 'bar';
  return `${reason}; ${type} shown as bars${foldBarTail(chart)}`;
}

/** A share tells how much of the whole is missing, and these have a place for it. */
const SHARE_CHART_TYPES: ReadonlySet<ChartType> = new Set(['donut', 'pie', 'treemap']);

/** Where some of the parts that were cut off are negative, the others may be more than the whole. */
const fitIntoWhole = (chart: ShownChart) =>
  (sumOrNull(cellsOf(chart, chart.enc.value)) ?? 0) <= 100 * (1 + PARTS_TOLERANCE);

/** Why the rows of a slice can't be the parts that the chart makes of them. */
function notParts(chart: ShownChart): string | undefined {
  const { type, enc, counted } = chart;
  if (!counted) return undefined;
  const values = valueColumns(chart);
  const stray = values.find((id) => !addsUp(chart, id));
  if (stray) return `values of "${stray}" do not add up`;
  if (haveRivalUnits(chart, values)) return `${values.map((id) => `"${id}"`).join(' and ')} count different things`;
  // With several value columns and no split, a row holds all the parts of its bar, so a cut loses
  // whole bars but no parts. Split by color, a row is a single part that may be missing.
  const areRowsParts = VALUE_CHART_TYPES.has(type) || (type !== 'waterfall' && seriesColumn(chart) !== undefined);
  // Shares tell how much is missing: rows that sum to 70 leave 30 for the rest.
  const isRestKnown = SHARE_CHART_TYPES.has(type) && counted.shares.includes(enc.value ?? '') && fitIntoWhole(chart);
  return counted.cut && areRowsParts && !isRestKnown
    ? 'the slice is cut, so its rows are not all parts of the whole (without its limit they are)'
    : undefined;
}

/** Draws as bars what can't be the parts of a whole. */
export function additivityFallback(chart: ShownChart): string[] {
  const { type, enc } = chart;
  const isWhole = PART_CHART_TYPES.has(type);
  const negative = isWhole && negativeValue(chart);
  if (negative) return [toBars(chart, `negative values (${negative}) cannot be parts of a whole`)];
  const fault = isWhole || type === 'waterfall' ? notParts(chart) : undefined;
  if (fault) return [toBars(chart, fault)];
  if (type !== 'treemap' && type !== 'sunburst') return [];
  const broken = isHierarchicalCode(cellsOf(chart, enc.x)) && brokenParent(chart);
  return broken ? [toBars(chart, broken)] : [];
}

export function radialFallback(chart: ShownChart): string[] {
  const negative = chart.type === 'circular_bar' && negativeValue(chart);
  if (!negative) return [];
  return [toBars(chart, `circular bars start at the centre, a negative value (${negative}) has nowhere to go`)];
}
