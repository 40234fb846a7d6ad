import type { ChartType } from '../../../dashboard-spec/charts/chart-types.ts';
import type { ShownChart } from '../../../dashboard-spec/shown/shown-spec.ts';
import type { ChartContext, ChartDrawing } from './chart-context.ts';
import { buildModel, type ChartModel, isDate } from './chart-model.ts';
import { withNames } from './chart-names.ts';
import { buildBar } from './types/bar.ts';
import { buildBoxplot } from './types/boxplot.ts';
import { buildBullet } from './types/bullet.ts';
import { buildCircularBar } from './types/circular-bar.ts';
import { buildDonut } from './types/donut.ts';
import { buildFunnel } from './types/funnel.ts';
import { buildHeatmap } from './types/heatmap.ts';
import { buildHistogram } from './types/histogram.ts';
import { buildLine } from './types/line.ts';
import { buildLollipop } from './types/lollipop.ts';
import { buildParallel } from './types/parallel.ts';
import { buildRadar } from './types/radar.ts';
import { buildScatter } from './types/scatter.ts';
import { buildStreamgraph } from './types/streamgraph.ts';
import { buildSunburst } from './types/sunburst.ts';
import { buildTreemap } from './types/treemap.ts';
import { buildWaterfall } from './types/waterfall.ts';

type ChartBuilder = (model: ChartModel, context: ChartContext) => ChartDrawing;

/**
 * Each puts its drawing together from `pieces`. A new type needs a row here, and a word in `OWN_COLORS` or
 * `AXIS_CHART_TYPES` if it is coloured or pressed as those are.
 */
const BUILDERS: Readonly<Record<ChartType, ChartBuilder>> = {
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
  heatmap: buildHeatmap,
  correlogram: buildHeatmap,
  treemap: buildTreemap,
  sunburst: buildSunburst,
  streamgraph: buildStreamgraph,
  radar: buildRadar,
  parallel: buildParallel,
  circular_bar: buildCircularBar,
  funnel: buildFunnel,
  waterfall: buildWaterfall,
  bullet: buildBullet,
};

/** How a chart is drawn at this place. */
export const buildChartOption = (chart: ShownChart, context: ChartContext): ChartDrawing =>
  BUILDERS[chart.type](buildModel(withNames(chart)), context);
