import type { Cell } from '../../../../dashboard-spec/slices/slice-results.ts';
import type { Semantic } from '../../../../dashboard-spec/spec-fields.ts';
import { formatDate } from '../../formatting/dates.ts';
import { join } from '../../formatting/format-value.ts';
import { formatNumber, SCALE_STEPS } from '../../formatting/numbers.ts';
import { unitForMany } from '../../formatting/units.ts';
import type { ChartContext, DrawingContext } from '../chart-context.ts';
import { type ChartModel, isDate } from '../chart-model.ts';
import { catLabel } from './labels.ts';

interface CategoryAxisOptions {
  readonly inverse?: boolean;
  readonly noLine?: boolean;
}

export function categoryAxis(
  { theme }: Pick<DrawingContext, 'theme'>,
  categories: readonly Cell[],
  semantic: Semantic,
  { inverse = false, noLine = false }: CategoryAxisOptions = {},
) {
  return {
    type: 'category' as const,
    data: categories.map(String),
    inverse,
    axisTick: { show: false },
    axisLine: { show: !noLine, lineStyle: { color: theme.axis } },
    axisLabel: {
      color: theme.muted,
      fontSize: 11,
      hideOverlap: true,
      width: 120,
      overflow: 'truncate' as const,
      formatter: (label: string) => catLabel(label, semantic),
    },
  };
}

interface ValueAxisOptions {
  /** It runs across. */
  readonly horizontal?: boolean;
  /** It needn't begin at zero. */
  readonly scale?: boolean;
}

export function valueAxis(
  { theme }: Pick<DrawingContext, 'theme'>,
  semantic: Semantic,
  maxAbs: number,
  { horizontal = false, scale = false }: ValueAxisOptions = {},
) {
  const { div, name } = axisScale(maxAbs, semantic);
  return {
    type: 'value' as const,
    name,
    nameTextStyle: { color: theme.muted, fontSize: 11, align: horizontal ? ('right' as const) : ('left' as const) },
    nameGap: horizontal ? 22 : 10,
    nameLocation: 'end' as const,
    scale,
    splitNumber: 4,
    axisLine: { show: false },
    axisTick: { show: false },
    splitLine: { show: true, lineStyle: { color: theme.grid } },
    axisLabel: { color: theme.muted, fontSize: 11, formatter: axisTick(semantic, div), hideOverlap: true },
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
  const scale = SCALE_STEPS.find(({ step }) => maxAbs >= Math.max(step, AXIS_THOUSANDS_FROM));
  return scale ? { div: scale.step, name: join('', scale.word, unit) } : { div: 1, name: unit };
}

export function axisTick({ t }: Semantic, div: number): (value: number) => string {
  const trimZeros = true;
  if (t === 'percent') {
    return (value) => {
      const isSmall = Math.abs(value) < 10 && !Number.isInteger(value);
      return `${formatNumber(value, isSmall ? 1 : 0, { trimZeros })}%`;
    };
  }
  if (t === 'pp') return (value) => formatNumber(value, 1, { sign: true, trimZeros });
  return (value) => formatNumber(value / div, Number.isInteger(value / div) ? 0 : 1, { trimZeros });
}

/** Fewer dates can be read without a slider. */
const TIME_ZOOM_FROM = 13;
const TIME_ZOOM_HEIGHT = 40;

/** The slider under a long run of dates, and the room that it takes; nothing where none is due. */
export function timeZoom({ controls, theme }: ChartContext, { xSem, cats }: Pick<ChartModel, 'xSem' | 'cats'>) {
  if (!controls || xSem.t !== 'date' || cats.length < TIME_ZOOM_FROM) return null;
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
        dataBackground: { lineStyle: { color: theme.axis }, areaStyle: { color: theme.grid } },
        textStyle: { color: theme.muted, fontSize: 11 },
        labelFormatter: (_: number, category: string) => formatDate(category, xSem.grain, 'axis'),
      },
    ],
  };
}
