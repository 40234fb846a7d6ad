/*
 * Draws the shares of a total as a pie or a ring, after what wasn't counted has been added as a
 * part. One decision, narrow or wide, splits the layout: a wide chart names its slices around the
 * ring, a narrow one in a legend beside or below it, where hidden parts drop out of the total and
 * the shares. In the narrow layout the ring, the legend below it and the number in its middle all
 * take their places from the same geometry, so they move together.
 */
import { isOtherBucket, OTHER_BUCKET } from '../../../../dashboard-spec/charts/chart-labels.ts';
import { formatValue } from '../../formatting/format-value.ts';
import { formatNumber, formatShare } from '../../formatting/numbers.ts';
import { colorFor } from '../chart-colors.ts';
import type { ChartContext, ChartDrawing } from '../chart-context.ts';
import { type ChartModel, extent, restOfShares } from '../chart-model.ts';
import { baseOption } from '../pieces/base-option.ts';
import { type HoveredMark, tooltipHtml } from '../pieces/chart-tooltip.ts';
import { exact, FONT_SIZE, LETTER_WIDTH, quietText, shortened, withoutRichSyntax } from '../pieces/labels.ts';
import { hiddenLook } from '../pieces/legend.ts';

/** Below it the names stand beside the ring, not around it. */
const NARROW_DONUT_WIDTH = 480;
/** Below it they stand under the ring: beside it, nothing would be left of them. */
const SLIM_DONUT_WIDTH = 320;
const DONUT_HEIGHT = 280;

/** The parts of a whole. */
export function buildDonut(counted: ChartModel, context: ChartContext): ChartDrawing {
  // Done before anything is summed, so the total, the colour range, the shares and the legend all
  // include the rest.
  const model = withRest(counted);
  const { chart, cats, series, ySem } = model;
  const { theme, width, hidden } = context;
  const base = baseOption(context);
  // Follows the categories, so that a place means the same in both lists; a missing value becomes
  // null.
  const values = cats.map((_, place) => series[0]?.values[place] ?? null);
  const range = extent(values);
  // Without a ring, nothing can be named around it.
  const isNarrow = width < NARROW_DONUT_WIDTH || values.every((value) => !value);
  // Only beside a narrow one can parts be hidden.
  const isShown = (place: number) => !isNarrow || !hidden.has(String(cats[place]));
  // Shares are of what is still shown: with 50, 30 and 20, hiding the 20 leaves a total of 80, and
  // the 50 becomes 62.5 percent.
  const total = values.reduce<number>((sum, value, place) => sum + (isShown(place) ? (value ?? 0) : 0), 0);
  const isSolid = chart.type === 'pie';
  // A hidden part has an empty share, which also leaves the note out of its tooltip row.
  const shareOf = (place: number) => (isShown(place) ? formatShare(values[place] ?? Number.NaN, total) : '');
  // Worked out in either layout, but read only in the narrow one; the wide ring is placed by
  // percentages.
  const { x, y, radius } = narrowRing(model, context);

  const option = {
    ...base,
    tooltip: {
      ...base.tooltip,
      trigger: 'item',
      formatter({ dataIndex: place, color }: HoveredMark) {
        // One that was just hidden may still lie below the pointer.
        if (place < 0) return '';
        const share = shareOf(place);
        const row = { color, value: exact(values[place], ySem), note: share && `${share} от итога` };
        return tooltipHtml(context, String(cats[place]), [row]);
      },
    },
    ...(isNarrow && { legend: sideLegend(model, context, shareOf) }),
    ...(!isSolid && {
      graphic: isNarrow
        ? narrowTotal(formatValue(total, ySem), model, context)
        : wideTotal(formatValue(total, ySem), context),
    }),
    series: [
      {
        type: 'pie',
        radius: isNarrow ? [isSolid ? 0 : 0.63 * radius, radius] : [isSolid ? '0%' : '48%', '68%'],
        center: isNarrow ? [x, y] : ['50%', '54%'],
        avoidLabelOverlap: true,
        startAngle: 90,
        // Zeros would be drawn as equal parts.
        stillShowZeroSum: false,
        itemStyle: { borderColor: theme.surface, borderWidth: 2, borderRadius: 3 },
        ...(isNarrow ? { label: { show: false }, labelLine: { show: false } } : slicesLabels(model, context)),
        data: cats.map((cat, place) => {
          const value = values[place] ?? null;
          // The name has to be the category's text exactly, since the hidden set and the legend's
          // shares are looked up by it.
          return { name: String(cat), value, itemStyle: { color: colorFor(context, chart, cat, value, range) } };
        }),
      },
    ],
  };
  return { option, height: DONUT_HEIGHT };
}

/** What wasn't counted is a part, too, where it is known. */
function withRest(model: ChartModel): ChartModel {
  const { chart, cats, series } = model;
  const [one] = series;
  const rest = one ? restOfShares(chart, one.values) : 0;
  // Without a series or a rest, the model itself is returned, not a copy.
  if (!one || rest === 0) return model;
  const { values } = one;
  const known = cats.findIndex(isOtherBucket);
  // A bucket for the others that is already there takes the rest, so the ring doesn't get two: 5
  // in it and a rest of 7 make 12. Otherwise a new part goes last, added to categories and values
  // together to keep them aligned. Both ways build new arrays and leave the counted model
  // unchanged.
  return known < 0
    ? { ...model, cats: [...cats, OTHER_BUCKET], series: [{ ...one, values: [...values, rest] }] }
    : { ...model, series: [{ ...one, values: values.with(known, (values[known] ?? 0) + rest) }] };
}

/**
 * The name and the percentage get their looks from the rich styles n and v, so the name is first
 * stripped of that syntax, or its own braces could be read as markup. The percentage here is the
 * library's, not the one worked out for the legend.
 */
const slicesLabels = ({ chart }: ChartModel, context: ChartContext) => ({
  label: {
    ...{ show: chart.labels !== 'none', color: context.theme.text, fontSize: FONT_SIZE, lineHeight: 15 },
    formatter: ({ name, percent }: { readonly name: string; readonly percent: number }) =>
      `{n|${withoutRichSyntax(name)}}\n{v|${formatNumber(percent, 1, { trimZeros: true })}%}`,
    rich: { n: quietText(context), v: { color: context.theme.text, fontSize: 12, fontWeight: 600 } },
  },
  labelLine: { length: 14, length2: 8, lineStyle: { color: context.theme.axis } },
});

/** In pixels, of each name under the ring. */
const LEGEND_ROW_HEIGHT = 20;

/** Where the names are not around it. It ends before they begin. */
function narrowRing({ cats }: ChartModel, { width }: ChartContext) {
  if (width >= SLIM_DONUT_WIDTH) {
    // At a width of 400 the ring is centred at 120 with a radius of min(98, 108) = 98. It ends at
    // 218, before the legend begins at 58 percent, which is 232.
    return { x: 0.3 * width, y: DONUT_HEIGHT / 2, radius: Math.min(0.35 * DONUT_HEIGHT, 0.28 * width - 4) };
  }
  const room = DONUT_HEIGHT - cats.length * LEGEND_ROW_HEIGHT - 16;
  // Four names leave 280 - 80 - 16 = 184 pixels, so a radius of 92 if the width allows it. With
  // many names the room can even turn negative, and the radius stays at 20.
  const radius = Math.max(20, Math.min(room, width) / 2);
  return { x: width / 2, y: radius, radius };
}

/** Longer names are cut. */
const LEGEND_NAME_LENGTH = 18;
/** Beside the texts, in pixels: the icon and the gaps. */
const LEGEND_CHROME = 32;

function sideLegend(model: ChartModel, context: ChartContext, shareOf: (place: number) => string) {
  const { cats } = model;
  const { theme, width } = context;
  const isSlim = width < SLIM_DONUT_WIDTH;
  // The legend's formatter is given a name, not a place, so the shares are kept by name. Two
  // categories with the same text would both show the share of the later one.
  const shares = new Map(cats.map((cat, place) => [String(cat), shareOf(place)]));
  return {
    ...{ orient: 'vertical', icon: 'roundRect', itemWidth: 10, itemHeight: 10 },
    ...hiddenLook(context),
    ...(isSlim
      ? { left: 'center', top: 2 * narrowRing(model, context).radius + 8, itemGap: LEGEND_ROW_HEIGHT - 12 }
      : { left: '58%', top: 'middle', itemGap: 9 }),
    textStyle: {
      color: theme.text,
      fontSize: FONT_SIZE,
      rich: { p: { fontWeight: 600, color: theme.text, fontSize: FONT_SIZE } },
    },
    formatter(name: string) {
      const share = shares.get(name) ?? '';
      // Letters left for the name: the line is the full width under the ring, or the 42 percent to
      // the right of the legend's start beside it, less the icon, the gaps and the share.
      const room = Math.floor(((isSlim ? 1 : 0.42) * width - LEGEND_CHROME) / LETTER_WIDTH) - share.length;
      // However little room there is, 4 letters are allowed, and however much, no more than 18.
      const longest = Math.max(4, Math.min(LEGEND_NAME_LENGTH, room));
      return `${shortened(withoutRichSyntax(name), longest)}  {p|${share}}`;
    },
  };
}

/** The number, with its scale word and unit below it. */
function narrowTotal(total: string, model: ChartModel, context: ChartContext) {
  const { theme } = context;
  const { x, y } = narrowRing(model, context);
  // The break replaces the first no-break space that has no digit after it. Spaces between groups
  // of digits stay, so a number like 1 234 is not torn apart, and a total without such a space
  // remains in one line.
  const style = {
    text: total.replace(/\u00a0(?=\D*$)/, '\n'),
    ...{ font: `600 13px ${theme.font}`, lineHeight: 16, fill: theme.text, align: 'center', verticalAlign: 'middle' },
  };
  return [{ type: 'text', x, y, silent: true, style }];
}

/**
 * The ring's centre is at 54 percent of the height, so the two texts, at 48 and 57 percent, stand
 * around it.
 */
const wideTotal = (total: string, { theme }: ChartContext) => [
  {
    ...{ type: 'text', left: 'center', top: '48%', silent: true },
    style: { text: total, font: `600 15px ${theme.font}`, fill: theme.text, align: 'center' },
  },
  {
    ...{ type: 'text', left: 'center', top: '57%', silent: true },
    style: { text: 'всего', font: `${FONT_SIZE}px ${theme.font}`, fill: theme.muted, align: 'center' },
  },
];
