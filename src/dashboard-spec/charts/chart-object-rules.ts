/*
 * Decides whether a radar or parallel chart can be drawn, and answers with the first fault found,
 * or undefined if there is none. The checks go from counts to single cells: axes, colour groups,
 * rows, then names, then values. `axisFault` comes last and can quote an object by name, since
 * `nameFault` has already turned away blank and repeated ones. The chart itself is not changed
 * here.
 */
import type { ShownChart } from '../shown/shown-spec.ts';
import { cellsOf, columnOf, distinctTexts, isNegative, isSplitByColor, valueColumns } from './chart-columns.ts';
import { type ChartFault, refusal } from './chart-faults.ts';
import { MAX_LINES } from './chart-limits.ts';

const OBJECT_AXES = { radar: { fewest: 3, most: 8 }, parallel: { fewest: 3, most: 10 } };
const MAX_RADAR_OBJECTS = MAX_LINES;
const MAX_PARALLEL_LINES = 100;
const MAX_PARALLEL_GROUPS = 8;

/** Each row of a radar or parallel chart is one object, each value column one of its axes. */
export function checkObjects(chart: ShownChart): ChartFault | undefined {
  const { type, enc, data } = chart;
  const isRadar = type === 'radar';
  const axes = valueColumns(chart);
  const { fewest, most } = isRadar ? OBJECT_AXES.radar : OBJECT_AXES.parallel;
  // Both ends are allowed: a radar passes with 3 or 8 axes and is refused with 2 or 9, while a
  // parallel chart may have 10.
  if (axes.length < fewest || axes.length > most) {
    return refusal(
      `${type} takes ${fewest} to ${most} numeric columns in enc.y, one per axis, got ${axes.length}`,
      `осей ${axes.length}, а нужно от ${fewest} до ${most}`,
    );
  }
  if (isSplitByColor(chart)) {
    if (isRadar) {
      return refusal(
        `radar shows one object per row, enc.color "${enc.color}" would group them; name the object in enc.x or use parallel`,
        'объекты разбиты на группы',
      );
    }
    // Reached only by parallel, as a split radar has returned above. Groups are counted by
    // distinct text: 8 pass, 9 are refused.
    const groups = distinctTexts(cellsOf(chart, enc.color)).length;
    if (groups > MAX_PARALLEL_GROUPS) {
      return refusal(
        `${groups} groups in enc.color, more than ${MAX_PARALLEL_GROUPS} groups cannot be told apart; merge them`,
        `групп ${groups}, а различить можно не больше ${MAX_PARALLEL_GROUPS}`,
      );
    }
  }
  const limit = isRadar ? MAX_RADAR_OBJECTS : MAX_PARALLEL_LINES;
  const objects = data.rows.length;
  if (objects > limit) {
    return refusal(
      `${objects} objects, more than ${limit}; keep the ones that matter or aggregate`,
      `${objects} объектов, а помещается не больше ${limit}`,
    );
  }
  return nameFault(chart) ?? axisFault(chart, axes);
}

function nameFault(chart: ShownChart): ChartFault | undefined {
  const { type, enc } = chart;
  const met = new Set<string>();
  for (const [row, cell] of cellsOf(chart, enc.x).entries()) {
    // A null cell becomes '' and is refused like a blank one. Names are compared as text, so the
    // number 1 and the text "1" count as a repeat.
    const name = String(cell ?? '');
    if (name.trim() === '') {
      return refusal(
        `rows[${row}] has no object name in enc.x "${enc.x}"; every shape needs a name`,
        'есть объект без названия',
      );
    }
    if (met.has(name)) {
      return refusal(
        `rows[${row}] repeats object ${JSON.stringify(cell)}: ${type} draws one shape per row; aggregate the slice by enc.x`,
        `объект «${name}» встречается дважды`,
      );
    }
    met.add(name);
  }
  return undefined;
}

function axisFault(chart: ShownChart, axes: readonly string[]): ChartFault | undefined {
  const values = axes.map((id) => cellsOf(chart, id));
  for (const [row, name] of cellsOf(chart, chart.enc.x).entries()) {
    const cells = values.map((column) => column[row]);
    // `findIndex` gives -1 when all cells are numbers, and `axes[-1]` is undefined, which means no
    // gap. With axes a, b, c and cells 1, null, 2 it gives 1, so "b" is named.
    const empty = axes[cells.findIndex((cell) => typeof cell !== 'number')];
    if (empty !== undefined) {
      return refusal(
        `rows[${row}] has no value for axis "${empty}"; every object needs every axis, or drop the axis`,
        `у объекта «${name}» пусто значение «${columnOf(chart, empty)?.title}»`,
      );
    }
    // By now the row holds numbers only. A parallel chart may go below zero, a radar may not.
    const negative = cells.find(isNegative);
    if (chart.type === 'radar' && negative !== undefined) {
      return refusal(
        `radar values cannot be negative, rows[${row}] has ${negative}; use parallel`,
        `у объекта «${name}» отрицательное значение, в паутине ему нет места`,
      );
    }
  }
  return undefined;
}
