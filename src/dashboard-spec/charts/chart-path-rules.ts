/*
 * Checks that the rows of a connected scatter can be joined into one path, or one per series, and
 * returns the message of the first fault, or undefined. The order column must first be filled,
 * then be a known sequence; only after that are the colour and the repeated steps looked at.
 */
import type { ShownChart } from '../shown/shown-spec.ts';
import { cellsOf, distinctTexts, isNumericColumn, semanticTypeOf, yList } from './chart-columns.ts';
import { wrongCell } from './chart-faults.ts';
import { isDateValue, sequenceRanks } from './label-order.ts';

function isSequence(chart: ShownChart): boolean {
  const steps = cellsOf(chart, chart.enc.order);
  if (isNumericColumn(chart, chart.enc.order)) return steps.every((step) => typeof step === 'number');
  const type = semanticTypeOf(chart, chart.enc.order);
  if (type === 'date') return steps.every(isDateValue);
  // Text passes only if `sequenceRanks` can rank the steps; undefined from it means their order is
  // not known.
  return type === 'category' && sequenceRanks(steps) !== undefined;
}

/** A connected scatter leads from step to step: their order has to be known, and each passed once. */
export function checkPathOrder(chart: ShownChart): string | undefined {
  const { order, color, x } = chart.enc;
  if (!order) {
    return 'connected_scatter needs enc.order: the date, number, days, months or ranges that set the sequence of the path';
  }
  const empty = wrongCell(chart, order, (cell) => cell === null || cell === '');
  if (empty) return `enc.order "${order}" must fill every row, ${empty}`;
  const steps = cellsOf(chart, order);
  if (!isSequence(chart)) {
    const kind = `${JSON.stringify(semanticTypeOf(chart, order))}, values like ${JSON.stringify(steps[0])}`;
    return `connected_scatter cannot tell the sequence from enc.order "${order}" (${kind}): days, months and ranges like 10-20 are understood, otherwise add a numeric step or a date column to the slice`;
  }
  const series = cellsOf(chart, color);
  if (color) {
    const isChannel = [order, x, ...yList(chart)].includes(color);
    // With 4 rows and 4 distinct colours each series would be a single point with no line to draw.
    // A chart of one row is exempt, since there the two counts are equal anyway.
    if (isChannel || (steps.length > 1 && distinctTexts(series).length === steps.length)) {
      return `enc.color "${color}" would split the path into separate points; color names a series that passes several steps, or leave it out`;
    }
  }
  const passed = new Set<string>();
  for (const [row, step] of steps.entries()) {
    // The series is part of the key: A and B may both pass step 1, but A may not pass it twice.
    // Without a series its place is null, so a step may occur once in the whole chart.
    const place = JSON.stringify([series[row] ?? null, step]);
    if (passed.has(place)) {
      return `rows[${row}] repeats step ${JSON.stringify(step)} of enc.order "${order}": a path passes each step once; aggregate the slice by this column`;
    }
    passed.add(place);
  }
  return undefined;
}
