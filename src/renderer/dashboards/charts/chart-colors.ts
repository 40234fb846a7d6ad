/*
 * Picks colours for marks, series and the text on them. A chart's colour role, stated or derived
 * from its type and series count, decides between fixed palette colours, category slots and ramps.
 * Slots are handed out over the blocks in their order, so the map must be built before category
 * colours are looked up; the lookups never change it.
 */
import { isOtherBucket } from '../../../dashboard-spec/charts/chart-labels.ts';
import { ROUND_CHART_TYPES } from '../../../dashboard-spec/charts/chart-types.ts';
import type { ShownChart, ShownSpec } from '../../../dashboard-spec/shown/shown-spec.ts';
import type { Cell } from '../../../dashboard-spec/slices/slice-results.ts';
import { PALETTE, type Palette } from '../formatting/palette.ts';
import type { CategoryColors, ChartContext } from './chart-context.ts';
import { categoriesOf, highlighted, seriesCount } from './chart-model.ts';
import { withNames } from './chart-names.ts';

type ColorRole = NonNullable<ShownChart['colorRole']>;

export function colorRoleOf(chart: ShownChart): ColorRole {
  if (chart.colorRole) return chart.colorRole;
  if (chart.type === 'correlogram') return 'diverging';
  if (chart.type === 'heatmap') return 'scale';
  return ROUND_CHART_TYPES.has(chart.type) || seriesCount(chart) > 1 ? 'category' : 'single';
}

const SLOTS = PALETTE.light.categorical.length;
/** For a name that found all colours of its chart taken. */
const NO_SLOT = -1;

/** Gives each category of the dashboard a colour for good; later charts take those that were used least. */
export function buildCategoryMap({ blocks }: Pick<ShownSpec, 'blocks'>): CategoryColors {
  const uses = Array.from({ length: SLOTS }, () => 0);
  const index = new Map<string, number>();
  for (const block of blocks) {
    if (block.kind !== 'chart' || colorRoleOf(block.chart) !== 'category') continue;
    const names = categoriesOf(withNames(block.chart)).filter((name) => !isOtherBucket(name));
    // Slots that earlier charts gave to these names are closed to the new ones. If a first chart
    // put A and B in slots 0 and 1, a second with B and C finds 1 taken, and C gets 2, because 0
    // already has a use.
    const taken = new Set(names.map((name) => index.get(name) ?? NO_SLOT));
    for (const name of names) {
      if (index.has(name)) continue;
      const free = [...uses.keys()].filter((slot) => !taken.has(slot));
      // Ties go to the lowest slot. With nothing free the result is NO_SLOT, which is stored too,
      // so the name keeps the fallback colour on later charts.
      const slot = free.reduce((best, next) => (best === NO_SLOT || uses[next]! < uses[best]! ? next : best), NO_SLOT);
      index.set(name, slot);
      if (slot === NO_SLOT) continue;
      taken.add(slot);
      uses[slot]! += 1;
    }
  }
  return { index };
}

export function categoryColor({ index }: CategoryColors, palette: Palette, name: Cell): string {
  const slot = isOtherBucket(name) ? NO_SLOT : (index.get(String(name)) ?? NO_SLOT);
  // Index -1 finds nothing, so the other bucket, unknown names and names without a slot share one
  // colour.
  return palette.categorical[slot] ?? palette.other;
}

type Range = readonly [smallest: number, largest: number];

/** The colour of one mark. */
export function colorFor(
  { palette, categories }: Pick<ChartContext, 'palette' | 'categories'>,
  chart: ShownChart,
  name: Cell,
  value: number | null = null,
  range: Range = [0, 0],
): string {
  switch (colorRoleOf(chart)) {
    case 'category':
      return categoryColor(categories, palette, name);
    case 'highlight':
      return highlighted(chart, name) ? palette.highlight : palette.muted;
    case 'scale':
      return scaleColor(palette, value, range);
    case 'diverging':
      return divergingColor(palette, value, range);
    case 'single':
      return palette.single;
  }
}

function scaleColor({ seq, single }: Palette, value: number | null, [smallest, largest]: Range): string {
  // Equal ends, as in the default range, would divide by zero below.
  if (value === null || smallest === largest) return seq[3] ?? single;
  // The palest stop is lost on the page.
  return rampAt(seq.slice(1), (value - smallest) / (largest - smallest));
}

/** Even the weakest value can be told from none. */
const WEAKEST = 0.35;

function divergingColor({ div, muted }: Palette, value: number | null, [smallest, largest]: Range): string {
  const [negative = muted, halfNegative = muted, middle = muted, halfPositive = muted, positive = muted] = div;
  if (value === null) return middle;
  const magnitude = Math.abs(value);
  // Both signs share one span, so strengths compare across zero. In a range from -0.5 to 1, the
  // value -0.5 gets 0.35 + 0.65 * 0.5 = 0.675 of the way from the half to the full negative
  // colour.
  const span = Math.max(Math.abs(smallest), Math.abs(largest)) || magnitude;
  const strength = WEAKEST + (1 - WEAKEST) * (span === 0 ? 1 : Math.min(1, magnitude / span));
  return value < 0 ? mix(halfNegative, negative, strength) : mix(halfPositive, positive, strength);
}

/** The colour of a whole series, which stands at `position` among the others. */
export function seriesColor(
  { palette, categories }: Pick<ChartContext, 'palette' | 'categories'>,
  chart: ShownChart,
  { name }: { readonly name: string },
  position: number,
): string {
  const role = colorRoleOf(chart);
  if (role === 'highlight') return highlighted(chart, name) ? palette.highlight : palette.muted;
  if (role === 'category') return categoryColor(categories, palette, name);
  if (role === 'single' && position === 0) return palette.single;
  // Later series of a single-colour chart and those of both ramp roles end here; positions past
  // the palette start over.
  return palette.categorical[position % SLOTS] ?? palette.single;
}

/** Red, green and blue of «#rrggbb», from 0 to 255. */
const channelsOf = (color: string) => [1, 3, 5].map((start) => Number.parseInt(color.slice(start, start + 2), 16));

/**
 * Part 0 gives the first colour and 1 the other. Black and white at 0.5 give 127.5 per channel,
 * rounded to 128: #808080.
 */
export function mix(one: string, other: string, part: number): string {
  const ends = channelsOf(other);
  const mixed = channelsOf(one).map((channel, place) => Math.round(channel + (ends[place]! - channel) * part));
  return `#${mixed.map((channel) => channel.toString(16).padStart(2, '0')).join('')}`;
}

const NO_STOP = '#000000';

export function rampAt(stops: readonly string[], part: number): string {
  const position = (stops.length - 1) * Math.min(1, Math.max(0, part));
  // Capped so that the end of the ramp still has a next stop: with three stops, part 1 is position
  // 2, but segment 1 mixed fully into the last.
  const segment = Math.max(0, Math.min(Math.floor(position), stops.length - 2));
  return mix(stops[segment] ?? NO_STOP, stops[segment + 1] ?? NO_STOP, position - segment);
}

const DARK_LABEL = '#1b1915';
const LIGHT_LABEL = '#ffffff';

/** As the guidelines for readable pages count it. */
function luminance(color: string): number {
  const [red = 0, green = 0, blue = 0] = channelsOf(color).map((channel) => {
    const part = channel / 255;
    return part <= 0.03928 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

/** For text on a filled mark. */
export function labelOn(fill: string): string {
  // Contrast is the lighter luminance over the darker, each plus 0.05, and white has luminance 1.
  // On a fill darker than the dark label the left ratio drops below 1, so white wins.
  const light = luminance(fill) + 0.05;
  return light / (luminance(DARK_LABEL) + 0.05) > 1.05 / light ? DARK_LABEL : LIGHT_LABEL;
}
