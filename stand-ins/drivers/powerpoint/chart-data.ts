import type { XmlElement } from '../files/xml-tree.ts';

export interface ChartSeries {
  readonly name: string;
  readonly values: readonly (number | null)[];
  /** The places across, where the chart has numbers there, too. */
  readonly places: readonly number[] | null;
}

export interface ReadChart {
  /** The element that draws it, without its prefix: "barChart". */
  readonly kind: string;
  readonly isLying: boolean;
  readonly isStacked: boolean;
  /** Whether its lines have a mark at each value. */
  readonly showsPoints: boolean;
  readonly title: string;
  readonly categories: readonly string[];
  readonly series: readonly ChartSeries[];
}

/** What a chart shows, from the copy of its numbers that it keeps. */
export function readChart(root: XmlElement): ReadChart {
  const chart = root.child('c:chart');
  const plots = chart?.child('c:plotArea')?.elements.filter(({ name }) => name.endsWith('Chart')) ?? [];
  const [plot] = plots;
  const series = plots.flatMap(({ elements }) => elements.filter(({ name }) => name === 'c:ser'));
  const title = chart?.child('c:title');
  return {
    kind: plot?.name.slice('c:'.length) ?? '',
    isLying: plot?.child('c:barDir')?.get('val') === 'bar',
    isStacked: plot?.child('c:grouping')?.get('val')?.toLowerCase().includes('stacked') ?? false,
    showsPoints: plot?.name === 'c:lineChart' && series[0]?.child('c:marker')?.child('c:symbol')?.get('val') !== 'none',
    title: title ? [...title.descendants('a:t')].map(({ text }) => text).join('') : '',
    categories: pointsOf(series[0]?.child('c:cat')).map((text) => text ?? ''),
    series: series.map((one) => {
      const places = one.child('c:xVal');
      return {
        name: pointsOf(one.child('c:tx')).join(' '),
        values: pointsOf(one.child('c:val') ?? one.child('c:yVal')).map((text) =>
          text === null ? null : Number(text),
        ),
        places: places && pointsOf(places).map(Number),
      };
    }),
  };
}

/** Points that have no value are left out in the file. */
function pointsOf(source: XmlElement | null | undefined): (string | null)[] {
  if (!source) return [];
  const count = Number(source.descendants('c:ptCount').next().value?.get('val') ?? 0);
  const points: (string | null)[] = Array.from({ length: Math.min(count, 10_000) }, () => null);
  for (const point of source.descendants('c:pt')) {
    const index = Number(point.get('idx'));
    if (index < points.length) points[index] = point.child('c:v')?.text ?? null;
  }
  return points;
}
