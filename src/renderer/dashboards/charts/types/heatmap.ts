/*
 * Draws a grid of coloured cells, each holding the places of its column and row and a value. Data
 * rows that fall on the same point are first merged into one cell; the values then set the colour
 * scale, and the cell size, estimated from the row names and the width, decides whether texts and
 * borders are drawn. A correlogram takes the same path with a fixed scale from -1 to 1, and a
 * second series covers the pairs that have no value.
 */
import { cellsOf, yList } from '../../../../dashboard-spec/charts/chart-columns.ts';
import { joinedByPoint, pointOf } from '../../../../dashboard-spec/charts/joined-cells.ts';
import type { Cell } from '../../../../dashboard-spec/slices/slice-results.ts';
import { EMPTY, formatNumber, MINUS, roundedNumber } from '../../formatting/numbers.ts';
import { labelOn, rampAt } from '../chart-colors.ts';
import type { ChartContext, ChartDrawing } from '../chart-context.ts';
import { type ChartModel, cellAt, distinctCells, extent, isDate, semanticOf, toNumber } from '../chart-model.ts';
import { datePlaces } from '../date-places.ts';
import { categoryAxis } from '../pieces/axes.ts';
import { baseOption, LEAST_BORDERED, MAX_CHART_HEIGHT } from '../pieces/base-option.ts';
import { tooltipHtml } from '../pieces/chart-tooltip.ts';
import { columnAxis } from '../pieces/column-names.ts';
import {
  catLabel,
  catText,
  exact,
  FONT_SIZE,
  LABEL_LINE_HEIGHT,
  labelText,
  quietText,
  textWidth,
  withoutUnit,
} from '../pieces/labels.ts';

/** A grid of categories, or of column pairs with their correlations, coloured by a value. */
export function buildHeatmap(model: ChartModel, context: ChartContext): ChartDrawing {
  const { chart, cats: columns, xSem } = model;
  const { theme, palette, print } = context;
  const isCorrelogram = chart.type === 'correlogram';
  const [rowsId] = yList(chart);
  const ySem = semanticOf(chart, rowsId);
  const valueSem = semanticOf(chart, chart.enc.value);
  const { rows, cells } = gridOf(model, rowsId);

  const [min, highest] = isCorrelogram ? [-1, 1] : extent(cells.map(({ value }) => value[2]));
  // With all values equal, the fraction used for the label colours would divide by zero. Seven
  // everywhere gives a scale from 7 to 8 and a fraction of 0. The true highest value is kept apart
  // for the text at the scale's end.
  const max = highest === min ? min + 1 : highest;
  const ramp = isCorrelogram ? palette.div : palette.seq;
  const fontSize = isCorrelogram && columns.length > ROOMY_COLUMNS ? 9 : 10;
  const cellText = (value: number | null) =>
    isCorrelogram && value !== null
      ? roundedNumber(value, CORRELATION_DIGITS)
      : labelText(value, withoutUnit(valueSem));

  // In print a correlogram wants its numbers even where labels are turned off; any other heatmap
  // wants them only if they are on and the cells are few.
  const isWanted = isCorrelogram
    ? print || chart.labels !== 'none'
    : chart.labels !== 'none' && cells.length <= CELL_LABELS_UP_TO;
  const rowNames = rows.map((row) => textWidth(catLabel(row, ySem)));
  const yAxis = categoryAxis(context, rows, ySem, { beside: true });
  // The longest row name counts, but no wider than the axis lets a name be.
  const besidePlot = Math.min(yAxis.axisLabel.width, Math.max(...rowNames)) + MARGINS;
  const cellWidth = (context.width - besidePlot) / columns.length;
  // All cells are labelled or none: a single text too wide for its cell turns the labels off. Text
  // widths are measured for the usual font size, so they are scaled to the smaller one used here.
  const isLabelled =
    isWanted && cells.every(({ value }) => textWidth(cellText(value[2])) * (fontSize / FONT_SIZE) < cellWidth);

  const base = baseOption(context);
  const gridHeight = Math.min(MAX_CHART_HEIGHT - MARGINS_ABOVE_AND_BELOW, rows.length * ROW_HEIGHT);
  // The number of names skipped between two that are shown. Names that need 600 pixels on a grid
  // of 400 give ceil(1.5) - 1 = 1, so every second row is named; where all fit, it is 0.
  const interval = Math.ceil((rows.length * LABEL_LINE_HEIGHT) / gridHeight) - 1;
  const xAxis = columnAxis(context, columns, xSem, besidePlot);
  const missing = isCorrelogram ? cells.filter(({ value }) => value[2] === null) : [];

  return {
    option: {
      ...base,
      grid: { ...base.grid, bottom: SCALE_ROOM },
      xAxis: { ...xAxis.axis, splitArea: { show: false } },
      yAxis: { ...yAxis, axisLabel: { ...yAxis.axisLabel, interval, hideOverlap: false } },
      visualMap: {
        ...{ min, max, seriesIndex: 0, calculable: false },
        ...{ orient: 'horizontal', left: 'center', bottom: 0, itemWidth: 10, itemHeight: 140 },
        inRange: { color: [...ramp] },
        // Of the cell below the pointer.
        formatter: (value: number) => labelText(value, valueSem),
        text: isCorrelogram ? ['1', `${MINUS}1`] : [highest, min].map((end) => labelText(end, valueSem)),
        textStyle: quietText(context),
      },
      series: [
        {
          type: 'heatmap',
          data: cells.map((cell) => {
            const value = cell.value[2];
            // The text colour is chosen against the cell's own fill, so the ramp and the range
            // have to be those of the colour scale. In a correlogram, -0.5 lies at 0.5 / 2 = 0.25
            // of the ramp.
            const color = value === null ? theme.text : labelOn(rampAt(ramp, (value - min) / (max - min)));
            // The data rows stay on the cell, where the tooltip finds them.
            return { ...cell, label: { color } };
          }),
          itemStyle: {
            borderColor: theme.surface,
            borderWidth: Math.min(cellWidth, gridHeight / rows.length) < LEAST_BORDERED ? 0 : 1,
          },
          label: { show: isLabelled, fontSize, formatter: ({ data }: { data: GridCell }) => cellText(data.value[2]) },
          emphasis: { itemStyle: { borderColor: theme.text, borderWidth: 1 } },
        },
        ...(missing.length > 0 ? [missingCells(missing, context, fontSize)] : []),
      ],
      tooltip: {
        ...base.tooltip,
        trigger: 'item',
        formatter({ data: { value, rows: behind } }: { data: GridCell }) {
          const [x, y, number] = value;
          const title = `${catText(columns[x] ?? null, xSem)} · ${catText(rows[y] ?? null, ySem)}`;
          // The pair count is read from the first data row behind the cell. Where it isn't a
          // number, its line is left out.
          const pairs = isCorrelogram ? toNumber(cellAt(chart, behind[0]!, PAIR_COUNT)) : null;
          return tooltipHtml(context, title, [
            { value: exact(number, valueSem) },
            ...(pairs === null ? [] : [{ label: 'Строк в паре', value: formatNumber(pairs, 0) }]),
          ]);
        },
      },
    },
    height: Math.min(
      MAX_CHART_HEIGHT,
      Math.max(180, rows.length * ROW_HEIGHT + MARGINS_ABOVE_AND_BELOW + xAxis.height),
    ),
  };
}

/** More would cover the colours. */
const CELL_LABELS_UP_TO = 48;
const ROOMY_COLUMNS = 6;
const CORRELATION_DIGITS = 2;
/** The column of a correlation's result that tells how many rows both columns fill. */
const PAIR_COUNT = 'n';
const MARGINS = 28;
/** Below the names of the columns, with the value that stands over the scale. */
const SCALE_ROOM = 44;
const ROW_HEIGHT = 28;
/**
 * Taken off the height limit to get the grid and added to the rows to get the whole chart, so both
 * calculations depend on it.
 */
const MARGINS_ABOVE_AND_BELOW = 90;

/**
 * What the library hands back to the label and tooltip formatters as a cell's data. The order
 * inside the value is fixed: column, row, then the figure that is coloured.
 */
interface GridCell {
  readonly value: readonly [x: number, y: number, value: number | null];
  /** Of the chart's data. */
  readonly rows: readonly number[];
}

/** Each cell once, however many rows lie there. */
function gridOf({ chart, cats }: ChartModel, rowsId: string | undefined) {
  const names = distinctCells(cellsOf(chart, rowsId));
  const rows = isDate(semanticOf(chart, rowsId)) ? datePlaces(chart, rowsId, names).cats : names;
  // Cells are looked up by their text, so a category and a data cell match when they read the
  // same.
  const placesOf = (cells: readonly Cell[]) => new Map(cells.map((cell, place) => [String(cell), place]));
  const [columnPlaces, rowPlaces] = [placesOf(cats), placesOf(rows)];

  // A map keeps the order of insertion, so the cells come in the order in which their points first
  // appear in the data.
  const behind = new Map<string, { readonly x: number; readonly y: number; readonly rows: number[] }>();
  const columnNames = cellsOf(chart, chart.enc.x);
  const points = cellsOf(chart, rowsId).map((name, row) => {
    const point = pointOf(columnNames[row], name);
    const place = { x: columnPlaces.get(String(columnNames[row])) ?? 0, y: rowPlaces.get(String(name)) ?? 0, rows: [] };
    // The first row at a point creates the entry, and later ones only add their number: if rows 0
    // and 3 share a point, there is one cell with the rows 0 and 3.
    const known = behind.get(point) ?? place;
    known.rows.push(row);
    behind.set(point, known);
    // One point for each data row, in row order, as the joining of the values below needs them.
    return point;
  });
  const values = joinedByPoint(chart, chart.enc.value ?? '', points);
  // A point for which the joining gave no value still becomes a cell, with null.
  const cells = [...behind].map(
    ([point, { x, y, rows: own }]): GridCell => ({ value: [x, y, values.get(point) ?? null], rows: own }),
  );
  return { rows, cells };
}

/**
 * The part of the library's custom series interface that is used below: reading a number of the
 * current item, turning places into pixels, and turning a span of places into a pixel size.
 */
interface CellPlaces {
  value(dimension: number): number;
  coord(place: readonly [number, number]): [number, number];
  size(size: readonly [number, number]): [number, number];
}

/** Pairs of columns that have no correlation. */
function missingCells(cells: readonly GridCell[], { theme }: ChartContext, fontSize: number) {
  return {
    type: 'custom',
    silent: true,
    tooltip: { show: false },
    data: cells.map(({ value: [x, y] }) => [x, y]),
    renderItem(_: unknown, places: CellPlaces) {
      const [x, y] = places.coord([places.value(0), places.value(1)]);
      const [width, height] = places.size([1, 1]);
      return {
        type: 'rect',
        shape: { x: x - width / 2, y: y - height / 2, width, height },
        style: { fill: theme.surface, stroke: theme.border, lineWidth: 1 },
        textConfig: { position: 'inside' },
        textContent: { style: { text: EMPTY, fill: theme.muted, fontSize, fontFamily: theme.font } },
      };
    },
  };
}
