import { scaleOfUnit } from '../../../../dashboard-spec/scale-words.ts';
import type { Cell } from '../../../../dashboard-spec/slices/slice-results.ts';
import type { Semantic } from '../../../../dashboard-spec/spec-fields.ts';
import { formatDate, parseDate } from '../../formatting/dates.ts';
import { join } from '../../formatting/format-value.ts';
import { roundedNumber, SCALE_STEPS } from '../../formatting/numbers.ts';
import { unitForMany } from '../../formatting/units.ts';
import type { ChartContext, DrawingContext } from '../chart-context.ts';
import { type ChartModel, extent, isDate, magnitudeOf } from '../chart-model.ts';
import { catLabel, quietText } from './labels.ts';

const YEAR_MS = 366 * 24 * 60 * 60 * 1000;

/** Of a category on its axis. Days of several years are told apart by their years. */
function axisLabelOf(categories: readonly Cell[], semantic: Semantic): (category: Cell) => string {
  const [first, last] = [categories[0], categories.at(-1)].map((date) => parseDate(date)?.getTime());
  const isLong = first !== undefined && last !== undefined && last - first > YEAR_MS;
  return semantic.t === 'date' && (semantic.grain === 'day' || semantic.grain === 'week') && isLong
    ? (category) => formatDate(category, semantic.grain, 'table')
    : (category) => catLabel(category, semantic);
}

interface CategoryAxisOptions {
  /** It stands beside the plot: the first category is on top. */
  readonly beside?: boolean;
}

export function categoryAxis(
  context: Pick<DrawingContext, 'theme' | 'width'>,
  categories: readonly Cell[],
  semantic: Semantic,
  { beside = false }: CategoryAxisOptions = {},
) {
  const { theme, width } = context;
  return {
    type: 'category' as const,
    data: categories.map(String),
    inverse: beside,
    axisTick: { show: false },
    axisLine: { show: !beside, lineStyle: { color: theme.axis } },
    axisLabel: {
      ...quietText(context),
      hideOverlap: true,
      // Beside the plot, names have as much room as the chart can spare.
      width: beside ? Math.max(120, Math.round(width * 0.33)) : 120,
      overflow: 'truncate' as const,
      formatter: axisLabelOf(categories, semantic),
    },
  };
}

const AXIS_TICKS = 4;

/** Right of a plot whose values run across: for labels at the marks and for what the axis counts in. */
export const BESIDE_ACROSS = 64;

interface ValueAxisOptions {
  /** It runs across. */
  readonly horizontal?: boolean;
  /** It needn't begin at zero. */
  readonly scale?: boolean;
}

/** For values up to the largest of these. */
export function valueAxis(
  context: Pick<DrawingContext, 'theme'>,
  semantic: Semantic,
  values: readonly (number | null)[],
  { horizontal = false, scale = false }: ValueAxisOptions = {},
) {
  const { div, name } = axisScale(magnitudeOf(values), semantic);
  return {
    type: 'value' as const,
    name,
    nameTextStyle: {
      ...quietText(context),
      align: horizontal ? ('right' as const) : ('left' as const),
      // Beside the ticks' own line of text.
      ...(horizontal && { verticalAlign: 'top' as const, padding: [8, 0, 0, 0] }),
    },
    nameGap: horizontal ? BESIDE_ACROSS : 10,
    nameLocation: 'end' as const,
    scale,
    // The label of the largest value would stand in the axis's name.
    ...(!horizontal && { boundaryGap: [0, '8%'] }),
    splitNumber: AXIS_TICKS,
    axisLine: { show: false, onZero: false },
    axisTick: { show: false },
    splitLine: { show: true, lineStyle: { color: context.theme.grid } },
    axisLabel: { ...quietText(context), formatter: axisTick(semantic, div), hideOverlap: true },
  };
}

/** Below it, thousands are written in full. */
const AXIS_THOUSANDS_FROM = 10_000;

interface AxisScale {
  /** Ticks are divided by it. */
  readonly div: number;
  /** The scale word and the unit stand once, at the end of the axis. */
  readonly name: string;
}

export function axisScale(maxAbs: number, semantic: Semantic): AxisScale {
  if (semantic.t === 'percent' || semantic.t === 'pp' || isDate(semantic)) return { div: 1, name: '' };
  const unit = unitForMany(semantic);
  const scale = !scaleOfUnit(semantic) && SCALE_STEPS.find(({ step }) => maxAbs >= Math.max(step, AXIS_THOUSANDS_FROM));
  return scale ? { div: scale.step, name: join('', scale.word, unit) } : { div: 1, name: unit };
}

/** Ticks are round numbers; cut shorter, those of a close range would all read the same. */
const TICK_DIGITS = 6;

export function axisTick({ t }: Semantic, div: number): (value: number) => string {
  const trimZeros = true;
  if (t === 'percent') {
    return (value) => `${roundedNumber(value, TICK_DIGITS, { trimZeros })}%`;
  }
  if (t === 'pp') return (value) => roundedNumber(value, TICK_DIGITS, { sign: true, trimZeros });
  return (value) => roundedNumber(value / div, TICK_DIGITS, { trimZeros });
}

/** The nearest larger step that people count in: 1, 2, 2.5, 5, 10 and so on. */
export function niceStep(raw: number): number {
  const power = 10 ** Math.floor(Math.log10(raw));
  return ([1, 2, 2.5, 5].find((step) => step * power >= raw) ?? 10) * power;
}

/** So that a value on an edge doesn't open another step. */
const EDGE_EPSILON = 1e-9;

/** The round range of an axis. */
export function axisRoom(values: readonly number[]) {
  const [low, high] = extent(values);
  const span = high - low || Math.abs(high) || 1;
  const step = niceStep(span / AXIS_TICKS);
  const min = Math.floor(low / step + EDGE_EPSILON) * step;
  const max = Math.ceil(high / step - EDGE_EPSILON) * step;
  return { min, max: max > min ? max : min + step, interval: step };
}

/** Fewer dates can be read without a slider. */
const TIME_ZOOM_FROM = 13;
const TIME_ZOOM_HEIGHT = 40;

/** The slider under a long run of dates, and the room that it takes; nothing where none is due. */
export function timeZoom(context: ChartContext, { xSem, cats }: Pick<ChartModel, 'xSem' | 'cats'>) {
  const { controls, theme } = context;
  if (!controls || xSem.t !== 'date' || cats.length < TIME_ZOOM_FROM) return null;
  const labelOf = axisLabelOf(cats, xSem);
  return {
    height: TIME_ZOOM_HEIGHT,
    dataZoom: [
      {
        type: 'slider' as const,
        xAxisIndex: 0,
        bottom: 4,
        height: 18,
        brushSelect: false,
        borderColor: theme.border,
        fillerColor: theme.hover,
        handleStyle: { color: theme.surface, borderColor: theme.muted },
        dataBackground: { lineStyle: { color: theme.axis }, areaStyle: { color: theme.grid } },
        selectedDataBackground: { lineStyle: { color: theme.muted }, areaStyle: { color: theme.axis } },
        textStyle: quietText(context),
        labelFormatter: (_: number, category: string) => labelOf(category),
      },
    ],
  };
}
