import type { ChartType } from '../../../dashboard-spec/charts/chart-types.ts';
import type { ShownChart } from '../../../dashboard-spec/shown/shown-spec.ts';
import type { ChartContext, ChartDrawing } from './chart-context.ts';
import { buildModel, type ChartModel } from './chart-model.ts';

type ChartBuilder = (model: ChartModel, context: ChartContext) => ChartDrawing;

const BUILDERS: Readonly<Partial<Record<ChartType, ChartBuilder>>> = {};

/** How a chart is drawn at this place. */
export function buildChartOption(chart: ShownChart, context: ChartContext): ChartDrawing {
  const builder = BUILDERS[chart.type];
  if (!builder) throw new Error(`No way to draw a chart of type ${chart.type}`);
  return builder(buildModel(chart), context);
}
