import { valueColumns } from '../../../../dashboard-spec/charts/chart-columns.ts';
import type { ShownChart } from '../../../../dashboard-spec/shown/shown-spec.ts';
import { escapeHtml } from '../../../../shared/escape-html.ts';
import { type DateGrain, parseDate } from '../../formatting/dates.ts';
import { formatNumber, formatShare, NBSP } from '../../formatting/numbers.ts';
import type { ChartContext } from '../chart-context.ts';
import { type ChartModel, type ChartSeries, cellAt, isDate, semanticOf, titleOf, totals } from '../chart-model.ts';
import { baseOption } from './base-option.ts';
import { catText, exact } from './labels.ts';

interface TooltipRow {
  readonly color?: string | undefined;
  readonly label?: string | undefined;
  readonly value: string;
  readonly note?: string | undefined;
}

const element = (tag: string, className: string, text: string, attributes = '') =>
  `<${tag} class="${className}"${attributes}>${escapeHtml(text)}</${tag}>`;

/** Whatever the dashboard's texts hold, they are shown as text. */
export function tooltipHtml(
  { originLine, provenanceLine }: Pick<ChartContext, 'originLine' | 'provenanceLine'>,
  title: string,
  rows: readonly TooltipRow[],
  extra = '',
): string {
  const lines = rows.map(({ color, label, value, note }) => {
    const dot = color ? `<i class="tt-dot" style="background:${escapeHtml(color)}"></i>` : '';
    const name = label ? element('span', 'tt-lbl', label) : '';
    const row = `<div class="tt-row">${dot}${name}${element('b', 'tt-val', value)}</div>`;
    return note ? row + element('div', 'tt-ctx', note) : row;
  });
  const foot = [
    extra && element('div', 'tt-ctx', extra),
    originLine && element('div', 'tt-prov', originLine, ' data-origin=""'),
    provenanceLine && element('div', 'tt-prov', provenanceLine),
  ];
  return `<div class="tt">${element('div', 'tt-name', title)}${[...lines, ...foot].join('')}</div>`;
}

/** What the charting library tells of a mark below the pointer. */
export interface HoveredMark {
  readonly dataIndex: number;
  readonly seriesIndex: number;
  readonly color: string;
}

/** The charting library hands over one point or several. */
export const asList = <Point>(params: Point | readonly Point[]): readonly Point[] =>
  Array.isArray(params) ? params : [params as Point];

const NO_DATA: TooltipRow = { value: 'нет данных' };

/** Of a chart with series over categories: what all that lie below the pointer hold there. */
export function seriesTooltip(
  { series, cats, xSem, ySem, multi }: ChartModel,
  context: ChartContext,
  isStacked: boolean,
  noteOf: (one: ChartSeries, place: number, total: number) => string,
) {
  const sums = totals({ series, cats }, context.hidden);
  return (params: HoveredMark | readonly HoveredMark[]) => {
    const marks = asList(params);
    const place = marks[0]?.dataIndex;
    if (place === undefined) return '';
    const title = catText(cats[place]!, xSem);
    if (series.every(({ values }) => values[place] === null)) return tooltipHtml(context, title, [NO_DATA]);
    const total = sums[place]!;
    const rows = marks.map(({ seriesIndex, color }) => {
      const one = series[seriesIndex]!;
      const value = exact(one.values[place], one.semantic);
      return { color, label: multi ? one.name : '', value, note: noteOf(one, place, total) };
    });
    const extra = isStacked && rows.length > 1 ? `Всего: ${exact(total, ySem)}` : '';
    return tooltipHtml(context, title, rows, extra);
  };
}

/** Of a chart with one mark at each category. `rowsAt` gives null where there is none. */
export function categoryTooltip(
  { cats, xSem }: Pick<ChartModel, 'cats' | 'xSem'>,
  context: ChartContext,
  rowsAt: (place: number) => readonly TooltipRow[] | null,
) {
  return {
    ...baseOption(context).tooltip,
    // An empty place has no mark to point at.
    trigger: isDate(xSem) ? 'axis' : 'item',
    formatter(params: HoveredMark | readonly HoveredMark[]) {
      const place = asList(params)[0]?.dataIndex;
      return place === undefined ? '' : tooltipHtml(context, catText(cats[place]!, xSem), rowsAt(place) ?? [NO_DATA]);
    },
  };
}

/** Of a chart whose marks are whole rows: all that is drawn of the row. */
export function objectTooltip(chart: ShownChart, context: ChartContext) {
  return {
    ...baseOption(context).tooltip,
    trigger: 'item',
    formatter({ data }: { data?: { row: number } }) {
      // One that was just hidden may still lie below the pointer.
      if (!data) return '';
      const lines = valueColumns(chart).map((id) => ({
        label: titleOf(chart, id),
        value: exact(cellAt(chart, data.row, id), semanticOf(chart, id)),
      }));
      return tooltipHtml(context, String(cellAt(chart, data.row, chart.enc.x)), lines);
    },
  };
}

/** What part of a whole a value is, with words for the whole; nothing where that can't be told. */
export function shareNote(value: number | null | undefined, whole: number | null | undefined, words: string): string {
  const share = formatShare(value ?? Number.NaN, whole ?? Number.NaN);
  return share && `${share} ${words}`;
}

const PERIOD_WORDS: Readonly<Record<DateGrain, string>> = {
  day: 'к пред. дню',
  week: 'к пред. неделе',
  month: 'к пред. месяцу',
  quarter: 'к пред. кварталу',
  year: 'к пред. году',
};

/** How a value differs from that of the period before; nothing where they can't be compared. */
export function changeNote(
  { cats, step }: Pick<ChartModel, 'cats' | 'step'>,
  { values, semantic: { t } }: Pick<ChartSeries, 'values' | 'semantic'>,
  position: number,
): string {
  const previous = values[position - 1] ?? null;
  const current = values[position] ?? null;
  // Before the first date may stand what has none.
  if (!step || previous === null || current === null || !parseDate(cats[position - 1])) return '';
  const period = PERIOD_WORDS[step];
  if (t === 'percent' || t === 'pp') {
    return `${formatNumber(current - previous, 1, { sign: true })}${NBSP}п.п. ${period}`;
  }
  if (previous === 0) return '';
  const change = ((current - previous) / Math.abs(previous)) * 100;
  return `${formatNumber(change, 1, { sign: true, trimZeros: true })}% ${period}`;
}
