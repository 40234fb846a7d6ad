/*
 * Draws each row as a line across upright axes, one for each value column. buildParallel reads the
 * cells into columns, sorts the rows into groups that become series, and lets axesOf decide which
 * numbers scale each axis. The order of the columns ties it together: an axis's dim and a value's
 * position in a row's list are the same index, so neither list may be filtered or sorted alone.
 */
import { cellsOf, haveOneUnit, isSplitByColor, valueColumns } from '../../../../dashboard-spec/charts/chart-columns.ts';
import { colorFor, colorRoleOf } from '../chart-colors.ts';
import type { ChartContext, ChartDrawing } from '../chart-context.ts';
import { type ChartModel, magnitudeOf, semanticOf, seriesCount, titleOf, toNumber } from '../chart-model.ts';
import { axisRoom, axisScale, axisTick } from '../pieces/axes.ts';
import { baseOption, PLOT_TOP } from '../pieces/base-option.ts';
import { objectTooltip } from '../pieces/chart-tooltip.ts';
import { LABEL_LINE_HEIGHT, quietText, textWidth } from '../pieces/labels.ts';
import { legend, legendTop } from '../pieces/legend.ts';

const PARALLEL_HEIGHT = 320;
const LEAST_BESIDE = 64;
/** More are drawn thin and faint. */
const MANY_LINES = 12;

/** One upright axis a value column, one line a row across them. */
export function buildParallel({ chart }: ChartModel, context: ChartContext): ChartDrawing {
  const { theme } = context;
  const columns = valueColumns(chart).map((id) => ({ id, values: cellsOf(chart, id).map(toNumber) }));
  const names = cellsOf(chart, chart.enc.x).map(String);
  const colors = isSplitByColor(chart) ? cellsOf(chart, chart.enc.color).map(String) : names;
  // With a single series all rows take one common key, which the filter below keeps out of the
  // legend. Otherwise rows with equal keys share a group, and groups follow the order in which
  // their keys first appear.
  const keyOfRows = seriesCount(chart) > 1 ? colors : names.map(() => '');
  const groups = [...new Set(keyOfRows)];
  const keys = groups.filter((key) => key !== '');
  const groupLegend = legend(context, keys);
  const look = names.length > MANY_LINES ? { width: 1, opacity: 0.5 } : { width: 2, opacity: 0.9 };
  // A name stands above the middle of its axis, and is cut where the next one begins.
  const besideOf = (column: Column | undefined) =>
    Math.max(LEAST_BESIDE, Math.min(textWidth(titleOf(chart, column?.id)), context.width / columns.length) / 2);
  const isHighlight = colorRoleOf(chart) === 'highlight';

  return {
    option: {
      ...baseOption(context),
      tooltip: objectTooltip(chart, context),
      legend: groupLegend,
      parallel: {
        ...{
          left: besideOf(columns[0]),
          right: besideOf(columns.at(-1)),
          bottom: 24,
          top: PLOT_TOP + (groupLegend ? legendTop(context, keys, 14) : 20),
        },
        parallelAxisDefault: { type: 'value', scale: true },
      },
      parallelAxis: axesOf(chart, columns).map(({ id, values }, dim) => {
        const semantic = semanticOf(chart, id);
        // Range, divisor and ticks all come from the values axesOf assigned, so axes that were
        // given the same list also read alike.
        const { div, name } = axisScale(magnitudeOf(values), semantic);
        return {
          ...{ dim, ...axisRoom(values) },
          ...{ name: `${titleOf(chart, id)}\n${name}`, nameLocation: 'end', nameGap: 10 },
          nameTextStyle: { ...quietText(context), lineHeight: LABEL_LINE_HEIGHT },
          axisLine: { lineStyle: { color: theme.axis } },
          axisTick: { lineStyle: { color: theme.axis } },
          axisLabel: {
            ...{ ...quietText(context), hideOverlap: true, formatter: axisTick(semantic, div) },
            // Lines run across them.
            ...{ textBorderColor: theme.surface, textBorderWidth: 3 },
          },
          splitLine: { show: false },
        };
      }),
      series: groups.map((key) => {
        const color = colorFor(context, chart, key);
        // Row indexes are kept, not the rows, because names, values and the tooltip's row all
        // refer to the same position in the data.
        const members = [...names.keys()].filter((row) => keyOfRows[row] === key);
        return {
          ...{ type: 'parallel', name: key, smooth: false, inactiveOpacity: 0.12, activeOpacity: 1, color },
          lineStyle: { color, ...look },
          emphasis: { lineStyle: { width: 3, opacity: 1 } },
          data: members.map((row) => ({
            ...{ name: names[row], row, value: columns.map(({ values }) => values[row]) },
            ...(isHighlight && { lineStyle: { color: colorFor(context, chart, names[row]!) } }),
          })),
        };
      }),
    },
    height: PARALLEL_HEIGHT,
  };
}

interface Column {
  readonly id: string;
  /** One for each row. */
  readonly values: readonly (number | null)[];
}

/** Columns of one unit share their axis: lines between them can be compared. */
function axesOf(chart: ChartModel['chart'], columns: readonly Column[]) {
  const ids = columns.map(({ id }) => id);
  const first = semanticOf(chart, ids[0]);
  // Plain numbers without a unit may count quite different things, so they keep an axis each even
  // if haveOneUnit holds.
  const isPlain = first.t === 'number' && !first.unit;
  // A null counts as 0 for the range, so it can pull an axis down to zero. The line itself still
  // gets the null.
  const numbersOf = ({ values }: Column) => values.map((value) => value ?? 0);
  // Two columns of one unit holding 1, 5 and 20, 90 both get the list 1, 5, 20, 90 and hence one
  // range. If undefined, axesOf falls back to the column's own numbers.
  const shared = haveOneUnit(chart, ids) && !isPlain ? columns.flatMap(numbersOf) : undefined;
  return columns.map((column) => ({ id: column.id, values: shared ?? numbersOf(column) }));
}
