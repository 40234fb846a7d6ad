import type { ChartType } from '../../../dashboard-spec/charts/chart-types.ts';
import type { ECharts } from './charting-library.ts';
import type { ChartPick } from './picked-points.ts';

/** On these a click counts wherever it falls on the plot, not only on a mark. */
const AXIS_CHART_TYPES: ReadonlySet<ChartType> = new Set<ChartType>([
  ...(['bar', 'bar_stacked', 'column_time', 'line', 'area', 'area_stacked'] as const),
  ...(['boxplot', 'waterfall', 'bullet', 'lollipop', 'streamgraph'] as const),
]);

/** Tells what the reader clicks on. */
export function listenForPicks(chart: ECharts, type: ChartType, onPick: (pick: ChartPick) => void): void {
  const tell = (pick: ChartPick | null) => {
    if (pick) onPick(pick);
  };
  if (AXIS_CHART_TYPES.has(type)) {
    chart.getZr().on('click', ({ offsetX, offsetY }) => tell(pickAt(chart, [offsetX, offsetY])));
  } else {
    chart.on('click', ({ name, data }) => tell(pickOf(name, Object(data) as MarkData)));
  }
}

/** What the builders of option records leave at their marks. */
interface MarkData {
  readonly row?: unknown;
  readonly rows?: unknown;
}

function pickOf(name: string, { row, rows }: MarkData): ChartPick | null {
  if (Array.isArray(rows)) return { rows };
  if (typeof row === 'number') return { row };
  return name ? { category: name } : null;
}

interface Axis {
  readonly type?: string;
  readonly data?: readonly string[];
}

/** The category nearest to a place on the plot. */
function pickAt(chart: ECharts, point: [number, number]): ChartPick | null {
  const grid = { gridIndex: 0 };
  if (!chart.containPixel(grid, point)) return null;
  const { xAxis, yAxis } = chart.getOption() as { xAxis?: readonly Axis[]; yAxis?: readonly Axis[] };
  const isUpright = xAxis?.[0]?.type === 'category';
  const place = chart.convertFromPixel(grid, point)[isUpright ? 0 : 1];
  const category = (isUpright ? xAxis : yAxis)?.[0]?.data?.[Math.round(place ?? -1)];
  return category === undefined ? null : { category };
}
