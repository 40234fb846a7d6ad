/**
 * Names the chart types and sorts them into the groups by which the rules, the sorting and the
 * messages tell them apart. The type `ChartType` is derived from this list, so a name has to stand
 * here before a group or a replacement can use it. Groups overlap: a sunburst shows parts, takes
 * `enc.value` and draws a single column. For a name outside the list, `chartTypeMessage` words the
 * answer, with the nearest type where one is known.
 */
export const CHART_TYPES = [
  'bar',
  'bar_stacked',
  'column_time',
  'line',
  'donut',
  'scatter',
  'histogram',
  'boxplot',
  'heatmap',
  'correlogram',
  'treemap',
  'area',
  'area_stacked',
  'funnel',
  'waterfall',
  'bullet',
  'lollipop',
  'pie',
  'bubble',
  'connected_scatter',
  'sunburst',
  'streamgraph',
  'radar',
  'parallel',
  'circular_bar',
] as const;
export type ChartType = (typeof CHART_TYPES)[number];

export const CHART_INTENTS = [
  'compare',
  'change',
  'part',
  'distribution',
  'relation',
  'deviation',
  'flow',
  'hierarchy',
  'geo',
] as const;
export const COLOR_ROLES = ['single', 'category', 'scale', 'diverging', 'highlight'] as const;
export const LABEL_MODES = ['key', 'all', 'none'] as const;

/**
 * The parameter type makes a misspelt chart type in a group an error of compilation.
 */
const group = (...types: readonly ChartType[]): ReadonlySet<ChartType> => new Set(types);

/**
 * Their `enc.x` has to be a date column with a date in each row.
 */
export const TIME_CHART_TYPES = group('line', 'column_time', 'area', 'area_stacked', 'streamgraph');
/**
 * Their bars may be reordered by size, unless the categories have an order of their own.
 */
export const BAR_CHART_TYPES = group('bar', 'bar_stacked', 'lollipop', 'circular_bar');
export const OBJECT_CHART_TYPES = group('radar', 'parallel');
export const ROUND_CHART_TYPES = group('donut', 'pie');
/**
 * Both of their axes are numbers, so `enc.x` must be numeric.
 */
export const SCATTER_CHART_TYPES = group('scatter', 'bubble', 'connected_scatter');
export const LINE_CHART_TYPES = group('line', 'area', 'area_stacked', 'streamgraph');
/**
 * Here `enc.y` names the category for the rows, and the number goes to `enc.value`.
 */
export const GRID_CHART_TYPES = group('heatmap', 'correlogram');
/** They show the parts of a whole. */
export const PART_CHART_TYPES = group(
  ...(['donut', 'pie', 'treemap', 'sunburst', 'bar_stacked', 'area_stacked', 'streamgraph'] as const),
);
/** Their one column of values stands in `enc.value`. */
export const VALUE_CHART_TYPES = group(
  ...(['donut', 'pie', 'treemap', 'sunburst', 'funnel', 'heatmap', 'correlogram'] as const),
);
/** A colour column says nothing of them: all rows of a category are one mark. */
export const ONE_SERIES_CHART_TYPES = group('donut', 'pie', 'funnel', 'waterfall', 'bullet');
/** They draw one column of values. */
export const SINGLE_VALUE_CHART_TYPES = group(
  ...(['donut', 'pie', 'scatter', 'bubble', 'connected_scatter', 'lollipop', 'circular_bar'] as const),
  ...(['treemap', 'sunburst', 'funnel', 'heatmap', 'waterfall', 'bullet'] as const),
);

/** What models ask for under other names. */
const NEAREST_CHART_TYPE: ReadonlyMap<string, ChartType> = new Map<string, ChartType>([
  ['bar_grouped', 'bar_stacked'],
  ['bar_100', 'bar_stacked'],
  ['stacked_bar', 'bar_stacked'],
  ['sankey', 'bar_stacked'],
  ['column', 'bar'],
  ['diverging', 'bar'],
  ['map_regions', 'bar'],
  ['slope', 'line'],
  ['stacked_area', 'area_stacked'],
  ['area_100', 'area_stacked'],
  ['calendar', 'heatmap'],
  ['circular_packing', 'treemap'],
  ['waffle', 'donut'],
  ['doughnut', 'donut'],
  ['box', 'boxplot'],
  ['violin', 'boxplot'],
  ['density', 'histogram'],
  ['progress', 'bullet'],
  ['gauge', 'bullet'],
  ['map_points', 'scatter'],
]);

const SUPPORTED = `supported chart types: ${CHART_TYPES.join(', ')}`;

/** Tells a model what to write in place of a chart type that there isn't. */
export function chartTypeMessage(given: unknown): string {
  // `JSON.stringify` gives undefined for undefined, which then reads as "missing"; null reads as
  // "null".
  if (typeof given !== 'string') return `chart type is ${JSON.stringify(given) ?? 'missing'}; ${SUPPORTED}`;
  // The name must match exactly: "column" leads to bar, while "Column" is told to be outside the
  // catalog.
  const nearest = NEAREST_CHART_TYPE.get(given);
  if (!nearest) return `"${given}" is not in the catalog; ${SUPPORTED}`;
  return `"${given}" is not supported at this stage; use "${nearest}" instead (${SUPPORTED})`;
}
