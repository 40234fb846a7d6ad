import { scaleOfUnit } from '../../../../dashboard-spec/scale-words.ts';
import type { Cell } from '../../../../dashboard-spec/slices/slice-results.ts';
import type { Semantic } from '../../../../dashboard-spec/spec-fields.ts';
import { cutText } from '../../../../shared/cut-text.ts';
import { type DateStyle, formatDate } from '../../formatting/dates.ts';
import { formatValue } from '../../formatting/format-value.ts';
import type { DrawingContext } from '../chart-context.ts';

/** A series no longer than this has a label at each of its values. */
export const ALL_LABELS_UP_TO = 12;

/** For labels at the marks. */
export const labelText = (value: number | null | undefined, semantic: Semantic) =>
  value === null || value === undefined ? '' : formatValue(value, semantic);

/** Labels at small marks leave out what is counted: the chart says it elsewhere. */
export const withoutUnit = (semantic: Semantic): Semantic =>
  semantic.t === 'count' && !scaleOfUnit(semantic) ? { t: 'count' } : semantic;

/** For tooltips. */
export const exact = (value: Cell | undefined, semantic: Semantic) => formatValue(value, semantic, { exact: true });

const categoryText = (category: Cell, semantic: Semantic, style: DateStyle) =>
  semantic.t === 'date' ? formatDate(category, semantic.grain, style) : String(category);

/** For axes. */
export const catLabel = (category: Cell, semantic: Semantic) => categoryText(category, semantic, 'axis');

/** For the titles of tooltips. */
export const catText = (category: Cell, semantic: Semantic) => categoryText(category, semantic, 'text');

/** In pixels, of all that stands written on a chart. */
export const FONT_SIZE = 11;

/** What explains a chart, as its axes do, is paler than what it says. */
export const quietText = ({ theme }: Pick<DrawingContext, 'theme'>) => ({ color: theme.muted, fontSize: FONT_SIZE });

/** In pixels. Left to itself, the charting library measures a Chinese character, which our font doesn't have. */
export const LABEL_LINE_HEIGHT = 14;

export const CHART_FONT = '"Onest", system-ui, sans-serif';

/** In pixels, of most letters: tells how many fit. */
export const LETTER_WIDTH = 6.2;

const pen = typeof document === 'undefined' ? null : document.createElement('canvas').getContext('2d');

/** In pixels: the room for a label is needed before it is drawn. Estimated where there is no page. */
export function textWidth(text: string): number {
  if (!pen) return text.length * LETTER_WIDTH;
  // It forgets its font when it is given a new size, and asks for it again once the file has come.
  pen.font = `${FONT_SIZE}px ${CHART_FONT}`;
  return pen.measureText(text).width;
}

/** In characters. */
export const shortened = (name: string, longest: number) =>
  name.length > longest ? `${cutText(name, longest - 1)}…` : name;

/** Breaks a name that is longer than so many characters between two of its words. */
export function inTwoLines(name: string, longest: number): string {
  const end = name.length > longest ? Math.max(name.lastIndexOf(' ', longest), name.lastIndexOf('-', longest - 1)) : -1;
  if (end <= 0) return name;
  return name[end] === ' '
    ? `${name.slice(0, end)}\n${name.slice(end + 1)}`
    : `${name.slice(0, end + 1)}\n${name.slice(end + 1)}`;
}

/** What stands written at a mark. Its text goes in as a function: the charting library fills in one that is a string. */
export const markLabel = <Position extends string>(
  { theme }: Pick<DrawingContext, 'theme'>,
  text: string,
  position: Position,
) => ({
  ...{ show: true, position, formatter: () => text },
  ...{ color: theme.text, fontSize: FONT_SIZE, lineHeight: LABEL_LINE_HEIGHT },
  // It can be read across a line, too.
  ...{ textBorderColor: theme.surface, textBorderWidth: 2 },
  // Else it is as faint as its mark.
  opacity: 1,
});

/** In the upper right corner: what no axis can say. */
export const cornerNote = ({ theme }: Pick<DrawingContext, 'theme'>, text: string, top: number, width: number) => ({
  ...{ type: 'text', right: 16, top, silent: true },
  style: { text, fill: theme.muted, font: `${FONT_SIZE}px ${theme.font}`, width, overflow: 'truncate' },
});

export interface PlacedLabel {
  readonly align?: string;
  readonly dataIndex?: number;
  readonly rect: { readonly x: number; readonly width: number };
  readonly labelRect: { readonly x: number; readonly width: number };
}

/** Labels that would run into each other give way, and none leaves the chart or enters the axis at its left. */
export const labelLayout =
  ({ width }: Pick<DrawingContext, 'width'>) =>
  ({ align, dataIndex, rect, labelRect }: PlacedLabel) => {
    // Only the names at the ends of lines belong to no value.
    if (dataIndex === undefined) return { moveOverlap: 'shiftY' };
    const beyond = Math.max(0, labelRect.x + labelRect.width - width);
    const before = dataIndex === 0 && align === 'center' ? Math.max(0, rect.x - labelRect.x) : 0;
    return { hideOverlap: true, dx: before - beyond };
  };

/** Marks in labels that are put together of parts with looks of their own. */
const RICH_TEXT_SYNTAX = /[{}|]/g;

export const withoutRichSyntax = (name: string) => name.replace(RICH_TEXT_SYNTAX, '');
