/*
 * Draws rows as points, bubbles or connected paths over two value axes. Columns are chosen first,
 * then rows become points, and points give the axes their ranges. Those ranges are needed before
 * names can be placed, because sidesOf works out pixel positions itself; marksOf then joins
 * points, colors and labels into series data. A point's row is its index in the data and in the
 * list of points alike, and labels, spots and the tooltip rely on that.
 */
import { cellsOf, valueColumns } from '../../../../dashboard-spec/charts/chart-columns.ts';
import type { ShownChart } from '../../../../dashboard-spec/shown/shown-spec.ts';
import type { Semantic } from '../../../../dashboard-spec/spec-fields.ts';
import { colorFor, colorRoleOf, seriesColor } from '../chart-colors.ts';
import type { ChartContext, ChartDrawing } from '../chart-context.ts';
import { type ChartModel, cellAt, extent, highlighted, semanticOf, titleOf, toNumber } from '../chart-model.ts';
import { axisRoom, valueAxis } from '../pieces/axes.ts';
import { baseOption } from '../pieces/base-option.ts';
import { tooltipHtml } from '../pieces/chart-tooltip.ts';
import { catText, cornerNote, exact, labelLayout, markLabel, shortened, textWidth } from '../pieces/labels.ts';
import { legend, legendTop } from '../pieces/legend.ts';
import { type Side, type Spot, sidesOfNames } from '../pieces/name-places.ts';

const SCATTER_HEIGHT = 320;
const POINT_SIZE = 9;
const MIN_BUBBLE = 6;
const MAX_BUBBLE = 44;
/** Bubbles at the edge need room. */
const BUBBLE_AXIS_GAP = 0.14;
/** Columns of these kinds can name a point. */
const NAME_SEMANTICS: ReadonlySet<Semantic['t']> = new Set<Semantic['t']>(['text', 'category', 'region']);
/** Of a point, in characters. */
const LONGEST_NAME = 24;
/** How many points carry their names. */
const NAMED_POINTS = 3;

/** Two numbers of each row against each other. */
export function buildScatter({ chart }: ChartModel, context: ChartContext): ChartDrawing {
  const { width } = context;
  const columns = columnsOf(chart);
  const points = pointsOf(chart, columns);
  const groups = groupsOf(points);
  const names = [...groups.keys()];
  const isBubble = chart.type === 'bubble';
  const base = baseOption(context);
  // A single group needs no legend row, so 28 pixels are enough for what stands above the plot.
  const top = names.length > 1 ? legendTop(context, names, 24) : 28;

  const axis = (id: string | undefined, values: readonly (number | null)[], nameWidth: number) => {
    const own = valueAxis(context, semanticOf(chart, id), values, { scale: true });
    const [low, high] = extent(values);
    // Bubbles with values from 0 to 100 get a range from -14 to 114 passed to axisRoom, so that a
    // large one at the edge has space around its center.
    const gap = isBubble ? BUBBLE_AXIS_GAP * (high - low) : 0;
    return {
      ...own,
      // Given, not found by the charting library: where marks lie has to be known before they are drawn.
      ...axisRoom([low - gap, high + gap]),
      name: [titleOf(chart, id), own.name].filter((part) => part !== '').join(', '),
      nameTruncate: { maxWidth: nameWidth },
    };
  };
  const xs = points.map(({ x }) => x);
  const ys = points.map(({ y }) => y);
  // In a bubble chart the name of the upright axis and the note on size share the line above the
  // plot, so each is held to just under half the width: 276 pixels of 600.
  const half = width / 2 - 24;
  const across = axis(chart.enc.x, xs, width - 64);
  const up = axis(columns.y, ys, isBubble ? half : width - 16);
  const labelled = labelledRows(chart, columns, points);
  // The plot rectangle is an estimate of where the grid will end up, made from the measured tick
  // labels and fixed margins. If the grid, the tick font or the axis name's gap changes, these
  // numbers must follow, or names are placed against the wrong positions.
  const sides = sidesOf(points, labelled, (row) => nameOf(chart, columns, row), {
    ...{ across, up, isPath: chart.type === 'connected_scatter' },
    plot: {
      left: GRID_MARGIN + Math.max(...[up.min, up.max].map((tick) => textWidth(up.axisLabel.formatter(tick)))),
      right: width - 16 - textWidth(across.axisLabel.formatter(across.max)) / 2,
      ...{ top, bottom: SCATTER_HEIGHT - 44 },
    },
    width,
  });
  // Rows without a side were not chosen by labelledRows, and their points are drawn without a
  // label.
  const drawnMarks = marksOf(chart, context, points, (row) => {
    const side = sides.get(row);
    return side && markLabel(context, nameOf(chart, columns, row), side);
  });

  const option = {
    ...base,
    grid: { ...base.grid, top, bottom: 22 },
    xAxis: {
      ...across,
      nameTextStyle: { ...across.nameTextStyle, align: 'center' },
      nameLocation: 'middle',
      nameGap: 26,
    },
    yAxis: up,
    legend: legend(context, names),
    ...(isBubble && {
      graphic: [cornerNote(context, `Размер — ${titleOf(chart, columns.size)}`, Math.max(0, top - 20), half)],
    }),
    tooltip: { ...base.tooltip, trigger: 'item', formatter: tooltipOf(chart, context, columns) },
    series: [...groups].map(([name, own], position) => {
      // This is the color of the group as a whole; marksOf may still give single points another
      // one.
      const color = groupColor(chart, context, name, own, position);
      const isPath = chart.type === 'connected_scatter';
      return {
        ...(isPath
          ? {
              ...{ type: 'line', symbol: 'circle', showSymbol: true, showAllSymbol: true },
              lineStyle: { color, width: 1.5, opacity: 0.6 },
            }
          : { type: 'scatter', clip: !isBubble }),
        name,
        color,
        labelLayout: labelLayout(context),
        data: drawnMarks(own, color),
      };
    }),
  };
  return { option, height: SCATTER_HEIGHT };
}

/** Left of the ticks, and between them and the plot. */
const GRID_MARGIN = 12;
/** So far a name may reach out of the plot, where that of the axis isn't yet. */
const NAME_ABOVE = 8;
/** More names aren't worth the time. */
const MAX_PLACED_NAMES = 60;

interface Plot {
  readonly across: { readonly min: number; readonly max: number };
  readonly up: { readonly min: number; readonly max: number };
  readonly plot: { readonly left: number; readonly top: number; readonly right: number; readonly bottom: number };
  readonly isPath: boolean;
  /** Of the whole chart. */
  readonly width: number;
}

/** On which side of its point each name stands, by row. */
function sidesOf(
  points: readonly Point[],
  labelled: ReadonlySet<number>,
  nameAt: (row: number) => string,
  { across, up, plot, isPath, width }: Plot,
): ReadonlyMap<number, Side> {
  // Past 60 names the search for free sides is skipped and they all stand on the right.
  if (labelled.size > MAX_PLACED_NAMES) return new Map([...labelled].map((row) => [row, 'right']));
  // On an axis from 0 to 10 over pixels 50 to 550, x = 4 lands at 50 + 0.4 * 500 = 250. The y
  // formula subtracts from the bottom because pixels count downwards. A null is put at the axis's
  // minimum, which keeps the list complete, so spots[row] stays valid.
  const spots = points.map(({ x, y, diameter }) => ({
    x: plot.left + (((x ?? across.min) - across.min) / (across.max - across.min)) * (plot.right - plot.left),
    y: plot.bottom - (((y ?? up.min) - up.min) / (up.max - up.min)) * (plot.bottom - plot.top),
    radius: diameter / 2,
  }));
  const paths = isPath ? [...groupsOf(points).values()] : [];
  // A path of n points gives n - 1 segments, each from a point to the next in its group, for names
  // to keep clear of.
  const lines = paths.flatMap((path) =>
    path.slice(1).map((point, place): [Spot, Spot] => [spots[path[place]!.row]!, spots[point.row]!]),
  );
  // The spot objects themselves are the keys, and sides are looked up by the same objects below.
  // Copying a spot in between would lose its name.
  const names = new Map([...labelled].map((row) => [spots[row]!, nameAt(row)]));
  const sides = sidesOfNames(names, { room: { ...plot, top: plot.top - NAME_ABOVE, right: width }, spots, lines });
  return new Map([...labelled].map((row) => [row, sides.get(spots[row]!)!]));
}

interface Columns {
  readonly y: string | undefined;
  readonly size: string | undefined;
  readonly order: string | undefined;
  readonly name: string | undefined;
}

function columnsOf(chart: ShownChart): Columns {
  const { type, enc, data } = chart;
  const values = valueColumns(chart);
  // Columns that already have a role are left out, so a point isn't named by the column that
  // colors or orders it.
  const taken = new Set([enc.x, enc.color, enc.value, enc.size, enc.order, ...values]);
  return {
    y: values[0],
    size: type === 'bubble' ? enc.size : undefined,
    order: type === 'connected_scatter' ? enc.order : undefined,
    name: data.columns.find(({ id, semantic }) => !taken.has(id) && NAME_SEMANTICS.has(semantic.t))?.id,
  };
}

/**
 * A row of the data, ready to draw. Points are never dropped for missing numbers, so x, y and size
 * may be null.
 */
interface Point {
  /** Of the chart's data. */
  readonly row: number;
  readonly x: number | null;
  readonly y: number | null;
  readonly size: number | null;
  /** In pixels. */
  readonly diameter: number;
  readonly group: string;
  readonly isMarked: boolean;
}

function pointsOf(chart: ShownChart, { y, size, name }: Columns): readonly Point[] {
  const { enc, highlight } = chart;
  const numbersOf = (id: string | undefined) => cellsOf(chart, id).map(toNumber);
  const [xs, ys, sizes] = [numbersOf(enc.x), numbersOf(y), numbersOf(size)];
  const groups = cellsOf(chart, enc.color);
  // Highlighting is matched against its own column if the chart gives one, otherwise against the
  // column that names the points.
  const marks = cellsOf(chart, highlight?.column ?? name);
  const largest = Math.max(0, ...sizes.map((value) => value ?? 0));
  // The square root makes a bubble's area, not its width, follow the value. With a largest size of
  // 400, a value of 100 gets 44 * 0.5 = 22 pixels, and a value of 4 would get 4.4 and is raised to
  // 6. A null also ends at 6.
  const diameterOf = (value: number | null) =>
    largest === 0 ? MIN_BUBBLE : Math.max(MIN_BUBBLE, MAX_BUBBLE * Math.sqrt((value ?? 0) / largest));
  return xs.map((x, row) => {
    // Without a color column all points share one group, titled like the y column.
    const own = sizes[row] ?? null;
    return {
      ...{ row, x, y: ys[row] ?? null, size: own },
      diameter: size === undefined ? POINT_SIZE : diameterOf(own),
      group: enc.color === undefined ? titleOf(chart, y) : String(groups[row]),
      isMarked: highlighted(chart, marks[row] ?? null),
    };
  });
}

/**
 * Groups come in the order of their first point and keep row order inside. Series colors depend on
 * the first, since they are picked by position, and paths on the second, since it is the order in
 * which points are joined.
 */
function groupsOf(points: readonly Point[]): ReadonlyMap<string, readonly Point[]> {
  const groups = new Map<string, Point[]>();
  for (const point of points) {
    const own = groups.get(point.group);
    if (own) own.push(point);
    else groups.set(point.group, [point]);
  }
  return groups;
}

function groupColor(chart: ShownChart, context: ChartContext, name: string, own: readonly Point[], position: number) {
  const { palette } = context;
  const role = colorRoleOf(chart);
  // One marked point is enough to give its group the highlight color.
  if (role === 'highlight') return own.some(({ isMarked }) => isMarked) ? palette.highlight : palette.muted;
  if (role === 'single' || chart.enc.color === undefined) return palette.single;
  return seriesColor(context, chart, { name }, position);
}

/** Answers how the points of one group are drawn. */
function marksOf(
  chart: ShownChart,
  context: ChartContext,
  points: readonly Point[],
  labelOf: (row: number) => object | undefined,
) {
  const { palette, theme } = context;
  const role = colorRoleOf(chart);
  const isBubble = chart.type === 'bubble';
  // The range covers the points of all groups, so a color on the scale means the same y in each of
  // them.
  const range = extent(points.map(({ y }) => y));
  const colorOf = ({ y, isMarked }: Point, color: string) => {
    if (role === 'highlight') return isMarked ? palette.highlight : palette.muted;
    return role === 'scale' ? colorFor(context, chart, null, y, range) : color;
  };
  // Called once for each group, after the shared role and range are known. Sorting works on a copy
  // and is limited to bubbles; reordering a path would change which points its line connects.
  return (own: readonly Point[], color: string) => {
    // Small ones lie on top.
    const ordered = isBubble ? own.toSorted((one, other) => other.diameter - one.diameter) : own;
    return ordered.map((point) => {
      const label = labelOf(point.row);
      return {
        value: [point.x, point.y],
        row: point.row,
        symbolSize: point.diameter,
        itemStyle: {
          ...{ color: colorOf(point, color), opacity: isBubble ? 0.7 : 0.85 },
          ...{ borderColor: theme.surface, borderWidth: 1 },
        },
        ...(label && { label }),
      };
    });
  };
}

/**
 * The text of the order column, which serves as the name of a path's point.
 */
const stepOf = (chart: ShownChart, { order }: Columns, row: number) =>
  catText(cellAt(chart, row, order), semanticOf(chart, order));

const nameOf = (chart: ShownChart, columns: Columns, row: number) =>
  columns.order === undefined
    ? shortened(String(cellAt(chart, row, columns.name)), LONGEST_NAME)
    : stepOf(chart, columns, row);

/** Paths are labelled at their ends, other points where they are largest. */
function labelledRows(chart: ShownChart, { order, name }: Columns, points: readonly Point[]): ReadonlySet<number> {
  const { labels = 'key', type } = chart;
  if (labels === 'none' || (order === undefined && name === undefined)) return new Set();
  // Indexes can stand for rows here because pointsOf makes one point for each row, in order.
  if (labels === 'all') return new Set(points.keys());
  if (order !== undefined) {
    const groups = [...groupsOf(points).values()];
    // A group has at least one point, so both ends exist. If it has just one, the set merges the
    // two equal rows.
    return new Set(groups.flatMap((own) => [own[0]!.row, own.at(-1)!.row]));
  }
  // Bubbles rank by size and other points by y. A missing number ranks last, and two of them give
  // NaN when subtracted, which || 0 turns into a tie.
  const rank = ({ size, y }: Point) => (type === 'bubble' ? size : y) ?? Number.NEGATIVE_INFINITY;
  const largest = points.toSorted((one, other) => rank(other) - rank(one) || 0).slice(0, NAMED_POINTS);
  const marked = colorRoleOf(chart) === 'highlight' ? points.filter((point) => point.isMarked) : [];
  // Marked points are added to the three largest, not counted among them: two marked ones outside
  // the top three make five names. One that is in both lists is named once.
  return new Set([...largest, ...marked].map(({ row }) => row));
}

function tooltipOf(chart: ShownChart, context: ChartContext, columns: Columns) {
  const { enc } = chart;
  const { y, size, order, name } = columns;
  // The row carried in each mark's data leads back to the cells, so the tooltip shows exact values
  // and not the shortened texts of the chart.
  return ({ data: { row } }: { readonly data: Pick<Point, 'row'> }) => {
    const line = (id: string | undefined) => ({
      label: titleOf(chart, id),
      value: exact(cellAt(chart, row, id), semanticOf(chart, id)),
    });
    const step = order === undefined ? '' : stepOf(chart, columns, row);
    const lines = [
      ...[line(enc.x), line(y)],
      ...(size === undefined ? [] : [line(size)]),
      ...(enc.color === undefined
        ? []
        : [{ label: titleOf(chart, enc.color), value: String(cellAt(chart, row, enc.color)) }]),
      ...(name === undefined || order === undefined ? [] : [{ label: titleOf(chart, order), value: step }]),
    ];
    // The step becomes the title when no column names the point. If there is a name, the step
    // moves into a line of its own, so it isn't shown twice.
    const title = name === undefined ? step || 'Точка' : String(cellAt(chart, row, name));
    return tooltipHtml(context, title, lines);
  };
}
