/*
 * Redraws a bar chart as thin stems with dots, on top of what buildBar and barSeries return. The
 * first bar series is copied twice, as narrow bars and as scatter points, and the pair replaces
 * the option's series while the height stays. A label goes to the stem below zero and to the dot
 * otherwise, so it is drawn once.
 */
import type { ChartContext, ChartDrawing } from '../chart-context.ts';
import type { ChartModel } from '../chart-model.ts';
import { asList, type HoveredMark } from '../pieces/chart-tooltip.ts';
import { barSeries, buildBar, isHorizontal } from './bar.ts';

const LOLLIPOP_STEM = 2;
const LOLLIPOP_DOT = 12;
const LABEL_DISTANCE = LOLLIPOP_DOT / 2 + 4;

const isBelowZero = (value: number | null) => value !== null && value < 0;

/** Bars as thin as stems, with a dot at the end of each. */
export function buildLollipop(model: ChartModel, context: ChartContext): ChartDrawing {
  const { option, height } = buildBar(model, context);
  const [bars] = barSeries(model, context);
  if (!bars) return { option, height };
  const horizontal = isHorizontal(model);

  const stems = {
    ...bars,
    // Below zero the label stands beyond the stem's other end.
    data: bars.data.map(({ value, itemStyle, label }) => ({
      ...{ value, itemStyle },
      ...(label && isBelowZero(value) && { label: { ...label, distance: LABEL_DISTANCE } }),
    })),
    barWidth: LOLLIPOP_STEM,
    barMaxWidth: LOLLIPOP_STEM,
    itemStyle: { ...bars.itemStyle, borderRadius: 0, borderWidth: 0 },
  };
  // A bar's place in the list serves as its category index, so the dots must keep the order of the
  // bars, with none left out. The pair is swapped for horizontal bars, where values run along x.
  const dots = {
    type: 'scatter',
    name: bars.name,
    symbolSize: LOLLIPOP_DOT,
    itemStyle: { opacity: 1 },
    clip: false,
    labelLayout: bars.labelLayout,
    data: bars.data.map(({ value, itemStyle, label }, place) => ({
      value: horizontal ? [value, place] : [place, value],
      itemStyle,
      ...(label && !isBelowZero(value) && { label: { ...label, distance: LABEL_DISTANCE } }),
    })),
  };
  // The dots are the second series here. A mark hovered on them is handed on with index 0, so the
  // bar formatter finds the series it knows.
  const tooltip = {
    ...option.tooltip,
    // Stem and dot are one mark to the reader.
    formatter: (params: HoveredMark | readonly HoveredMark[]) =>
      option.tooltip.formatter(
        asList(params)
          .slice(0, 1)
          .map((mark) => ({ ...mark, seriesIndex: 0 })),
      ),
  };
  return { option: { ...option, tooltip, series: [stems, dots] }, height };
}
