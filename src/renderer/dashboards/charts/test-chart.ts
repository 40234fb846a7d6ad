/*
 * Helps tests build a chart from a few columns and rows and read back what is written on it. A
 * chart goes through the real option builder, and the result carries the option's own fields along
 * with functions that call its label and tooltip formatters. Markup and no-break spaces are taken
 * out, so that tests can compare plain strings.
 */
import type { ShownChart } from '../../../dashboard-spec/shown/shown-spec.ts';
import type { Cell } from '../../../dashboard-spec/slices/slice-results.ts';
import type { Semantic } from '../../../dashboard-spec/spec-fields.ts';
import { PALETTE } from '../formatting/palette.ts';
import { buildChartOption } from './build-chart-option.ts';
import type { ChartContext } from './chart-context.ts';

export const NAME: Semantic = { t: 'category' };
export const MONTH: Semantic = { t: 'date', grain: 'month' };
export const NUMBER: Semantic = { t: 'number' };
export const ROUBLES: Semantic = { t: 'money', currency: 'RUB' };

export type Columns = Readonly<Record<string, Semantic>>;

/** No-break spaces can't be told from blanks in a listing. */
export const plain = (text: string) => text.replaceAll('\u00a0', ' ');

/** Its columns are titled by their ids. */
export function chartOf(
  type: ShownChart['type'],
  enc: ShownChart['enc'],
  columns: Columns,
  rows: Cell[][],
  hints: Pick<ShownChart, 'colorRole'> = {},
): ShownChart {
  // Cells are found by position, so each row must list its values in the order in which the
  // columns are declared.
  const data = { columns: Object.entries(columns).map(([id, semantic]) => ({ id, title: id, semantic })), rows };
  return { type, title: 'График', enc, data, provenance: { dataset: 'd', metrics: [] }, ...hints };
}

const GREY = '#888888';

/**
 * Shared by the tests: to vary it, pass the differing fields to drawn rather than change it, its
 * set of hidden names included.
 */
export const context: ChartContext = {
  ...{ width: 600, animate: false, print: false, controls: true, hidden: new Set(), palette: PALETTE.light },
  theme: {
    ...{ font: 'Onest', text: GREY, muted: GREY, grid: GREY, axis: GREY },
    ...{ surface: GREY, popover: GREY, border: GREY, hover: GREY },
  },
  ...{ categories: { index: new Map() }, provenanceLine: '', originLine: '' },
};

/** The option record, with what a reader sees of it: its labels, and the text of its tooltips. */
export function drawn(chart: ShownChart, place: Partial<ChartContext> = {}) {
  const { option, height } = buildChartOption(chart, { ...context, ...place });
  // biome-ignore lint/suspicious/noExplicitAny: the charting library reads it as it comes.
  const record = option as any;
  // An item without a label gives an empty string, so the places in the list still match those in
  // the data.
  const labelOf = ({ label }: { readonly label?: { readonly formatter: () => string } }) =>
    label ? plain(label.formatter()) : '';
  // A tag becomes a blank rather than nothing, else neighbouring texts would run together: a label
  // "a" beside a value "1" reads "a 1", not "a1".
  const tooltipAt = (mark: unknown): string =>
    record.tooltip
      .formatter(mark)
      .replace(/<[^>]+>/g, ' ')
      .replace(/[\s\u00a0]+/g, ' ')
      .trim();
  return {
    ...record,
    height,
    labels: (): string[][] => record.series.map(({ data }: { data: [] }) => data.map(labelOf)),
    tooltipAt,
    /** Of every mark, or of every place on the axis. */
    tooltips(): string[] {
      // Silent series are left out, as they don't answer the pointer; the totals on stacked bars
      // are such a series.
      const marks: Mark[] = record.series.flatMap(({ silent, data }: SeriesRecord, seriesIndex: number) =>
        silent
          ? []
          : withChildren(data).map((item, dataIndex) => ({ seriesIndex, dataIndex, data: item, color: GREY })),
      );
      // A tooltip of the axis gets all marks of one place as a list, any other gets a single mark.
      if (record.tooltip.trigger !== 'axis') return marks.map(tooltipAt);
      const places = new Set(marks.map(({ dataIndex }) => dataIndex));
      return [...places].map((place) => tooltipAt(marks.filter(({ dataIndex }) => dataIndex === place)));
    },
  };
}

interface Mark {
  readonly seriesIndex: number;
  readonly dataIndex: number;
  readonly data: unknown;
  readonly color: string;
}
interface SeriesRecord {
  readonly silent?: boolean;
  readonly data: readonly unknown[];
}

/**
 * Puts each item before its children, at any depth, so nested marks get a tooltip too. Wrapping in
 * Object lets null and bare numbers pass as items without children.
 */
const withChildren = (items: readonly unknown[]): readonly unknown[] =>
  items.flatMap((item) => [item, ...withChildren((Object(item) as { children?: unknown[] }).children ?? [])]);
