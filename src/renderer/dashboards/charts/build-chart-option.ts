import type { ChartType } from '../../../dashboard-spec/charts/chart-types.ts';
import type { ShownChart } from '../../../dashboard-spec/shown/shown-spec.ts';
import type { ChartContext, ChartDrawing } from './chart-context.ts';
import { buildModel, type ChartModel, isDate } from './chart-model.ts';
import { buildBar } from './types/bar.ts';
import { buildBoxplot } from './types/boxplot.ts';
import { buildDonut } from './types/donut.ts';
import { buildHistogram } from './types/histogram.ts';
import { buildLine } from './types/line.ts';
import { buildLollipop } from './types/lollipop.ts';
import { buildScatter } from './types/scatter.ts';

type ChartBuilder = (model: ChartModel, context: ChartContext) => ChartDrawing;

const BUILDERS: Readonly<Partial<Record<ChartType, ChartBuilder>>> = {
  // Over dates, one series of bars is a run of columns.
  bar: (model, context) => (isDate(model.xSem) && !model.multi ? buildLine : buildBar)(model, context),
  bar_stacked: buildBar,
  lollipop: buildLollipop,
  line: buildLine,
  column_time: buildLine,
  area: buildLine,
  area_stacked: buildLine,
  donut: buildDonut,
  pie: buildDonut,
  scatter: buildScatter,
  bubble: buildScatter,
  connected_scatter: buildScatter,
  histogram: buildHistogram,
  boxplot: buildBoxplot,
};

/** How a chart is drawn at this place. */
export function buildChartOption(chart: ShownChart, context: ChartContext): ChartDrawing {
  const builder = BUILDERS[chart.type];
  if (!builder) throw new Error(`No way to draw a chart of type ${chart.type}`);
  return builder(buildModel(chart), context);
}
