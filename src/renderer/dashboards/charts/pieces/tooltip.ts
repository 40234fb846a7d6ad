/*
 * Builds the HTML inside a tooltip and the note that compares a value with the one before it.
 * Texts become markup through one helper that escapes them, so callers pass plain text, not HTML.
 * The note is plain text too, and an empty one adds no line to the tooltip.
 */
import type { Semantic } from '../../../../dashboard-spec/spec-fields.ts';
import { escapeHtml } from '../../../../shared/escape-html.ts';
import type { DateGrain } from '../../formatting/dates.ts';
import { formatNumber, NBSP } from '../../formatting/numbers.ts';
import type { ChartContext } from '../chart-context.ts';

interface TooltipRow {
  readonly color?: string | undefined;
  readonly label?: string | undefined;
  readonly value: string;
  readonly note?: string | undefined;
}

/**
 * Only the text is escaped: tag, class and attributes go in as they are, so they must stay fixed
 * strings from this code.
 */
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
  // Empty strings may stay in this list, as they vanish when it is joined.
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

const PERIOD_WORDS: Readonly<Record<DateGrain, string>> = {
  day: 'к пред. дню',
  week: 'к пред. неделе',
  month: 'к пред. месяцу',
  quarter: 'к пред. кварталу',
  year: 'к пред. году',
};

/** How a value differs from the one before it; nothing where they can't be compared. */
export function changeNote(
  { values }: { readonly values: readonly (number | null)[] },
  position: number,
  { t }: Semantic,
  grain: DateGrain,
): string {
  // At position 0 this reads index -1, which gives undefined and so null: the first value gets no
  // note.
  const previous = values[position - 1] ?? null;
  const current = values[position] ?? null;
  if (previous === null || current === null) return '';
  const period = PERIOD_WORDS[grain];
  // Shares differ in points, not in percent of a percent: 20 after 15 is noted as +5, not as
  // +33.3%.
  if (t === 'percent' || t === 'pp') {
    return `${formatNumber(current - previous, 1, { sign: true })}${NBSP}п.п. ${period}`;
  }
  // A change from zero has no percentage, as it would divide by zero.
  if (previous === 0) return '';
  // Dividing by the size of the earlier value keeps the sign true below zero: from -50 to -25 is
  // +50%, a rise.
  const change = ((current - previous) / Math.abs(previous)) * 100;
  return `${formatNumber(change, 1, { sign: true, trimZeros: true })}% ${period}`;
}
