/*
 * Builds the XML of a chart part as one string, from a chart's type, categories, series and title
 * and from the cells they come from. A table keyed by chart type gives the element, the markup
 * around the series and the kind of axes. Each series becomes one element, then the plot, axes,
 * title and legend are wrapped around them. Names, labels and values point at cells with a cached
 * copy, or stand in the markup themselves where no cells are given. The schema fixes the order of
 * sibling elements, so pieces can't trade places.
 */
import type { ChartType, PresentationOperation } from '../../../src/contract/presentation-driver.ts';
import { escapeXml } from './xml-tree.ts';

export type ChartData = Pick<
  Extract<PresentationOperation, { op: 'add_chart' }>,
  'chartType' | 'categories' | 'series' | 'title'
>;

interface Kind {
  readonly element: string;
  /** What stands before the series in the file. */
  readonly before: string;
  /**
   * Follows the last series and precedes the axis ids.
   */
  readonly after?: string;
  /**
   * With 'none' the plot gets neither axis ids nor axes; 'numbers' makes both axes value axes.
   */
  readonly axes: 'categories' | 'numbers' | 'none';
  /**
   * Goes into each series between its look and its data.
   */
  readonly inSeries?: string;
}

/**
 * Stacked bars need the full overlap: without it the series of one category stand shifted beside
 * each other.
 */
const bars = (direction: 'col' | 'bar', grouping: string): Kind => ({
  element: 'barChart',
  before: `<c:barDir val="${direction}"/><c:grouping val="${grouping}"/><c:varyColors val="0"/>`,
  after: `<c:gapWidth val="80"/>${grouping === 'stacked' ? '<c:overlap val="100"/>' : ''}`,
  axes: 'categories',
  inSeries: '<c:invertIfNegative val="0"/>',
});
const lines = (symbol: 'none' | 'circle'): Kind => ({
  element: 'lineChart',
  before: '<c:grouping val="standard"/><c:varyColors val="0"/>',
  after: '<c:marker val="1"/>',
  axes: 'categories',
  inSeries: `<c:marker><c:symbol val="${symbol}"/></c:marker>`,
});

const KINDS: Readonly<Record<ChartType, Kind>> = {
  column: bars('col', 'clustered'),
  column_stacked: bars('col', 'stacked'),
  bar: bars('bar', 'clustered'),
  bar_stacked: bars('bar', 'stacked'),
  line: lines('none'),
  line_markers: lines('circle'),
  pie: { element: 'pieChart', before: '<c:varyColors val="1"/>', after: '<c:firstSliceAng val="0"/>', axes: 'none' },
  doughnut: {
    element: 'doughnutChart',
    before: '<c:varyColors val="1"/>',
    after: '<c:firstSliceAng val="0"/><c:holeSize val="55"/>',
    axes: 'none',
  },
  area: { element: 'areaChart', before: '<c:grouping val="standard"/><c:varyColors val="0"/>', axes: 'categories' },
  scatter: {
    element: 'scatterChart',
    before: '<c:scatterStyle val="lineMarker"/><c:varyColors val="0"/>',
    axes: 'numbers',
    inSeries:
      '<c:spPr><a:ln w="19050"><a:noFill/></a:ln></c:spPr><c:marker><c:symbol val="circle"/><c:size val="7"/></c:marker>',
  },
};

/**
 * The numbers are arbitrary, but the plot's axis ids, each axis and the axis it crosses must agree
 * on them.
 */
const CATEGORY_AXIS = 111_111_111;
const VALUE_AXIS = 222_222_222;
const AXIS_IDS = `<c:axId val="${CATEGORY_AXIS}"/><c:axId val="${VALUE_AXIS}"/>`;

const textCache = (texts: readonly string[]) =>
  `<c:strCache><c:ptCount val="${texts.length}"/>${texts
    .map((text, index) => `<c:pt idx="${index}"><c:v>${escapeXml(text)}</c:v></c:pt>`)
    .join('')}</c:strCache>`;
const numberCache = (values: readonly number[]) =>
  `<c:numCache><c:formatCode>General</c:formatCode><c:ptCount val="${values.length}"/>${values
    .map((value, index) => `<c:pt idx="${index}"><c:v>${value}</c:v></c:pt>`)
    .join('')}</c:numCache>`;

/** On an axis of numbers labels that are none count as 1, 2, 3. */
export function placesOn(categories: readonly string[]): readonly number[] {
  // An empty label would count as 0, so it is made NaN. A decimal comma is read as a point: "1,5"
  // gives 1.5. One label that is no number turns all into positions: "10", "x", "30" give 1, 2, 3.
  const numbers = categories.map((label) => (label.trim() === '' ? Number.NaN : Number(label.replace(',', '.'))));
  return numbers.every(Number.isFinite) ? numbers : categories.map((_, index) => index + 1);
}

/** The cells that the chart's data come from. */
export interface ChartSource {
  /** Null where the categories stand nowhere. */
  readonly labels: string | null;
  /**
   * Matched with the chart's series by position, so both lists need the same order.
   */
  readonly series: readonly { readonly name: string | null; readonly values: string }[];
  /** The relation to a workbook of the chart's own, by which the person edits the data. */
  readonly workbookId?: string;
}

/**
 * A cache and a literal hold the same children, so without cells renaming the cache's tags is
 * enough: strCache becomes strLit.
 */
const reference = (kind: 'str' | 'num', cells: string | null | undefined, cache: string) =>
  cells
    ? `<c:${kind}Ref><c:f>${escapeXml(cells)}</c:f>${cache}</c:${kind}Ref>`
    : cache.replace(/c:(str|num)Cache/g, 'c:$1Lit');

export function chartMarkup({ chartType, categories, series, title }: ChartData, source: ChartSource): string {
  const kind = KINDS[chartType];
  const isScatter = kind.axes === 'numbers';
  const drawn = series.map(({ name, values }, index) => {
    const cells = source.series[index];
    // A theme has six accents: index 5 takes accent6, index 6 starts again at accent1.
    const color = `<a:solidFill><a:schemeClr val="accent${(index % 6) + 1}"/></a:solidFill>`;
    const isLine = kind.element === 'lineChart';
    const look = isLine
      ? `<c:spPr><a:ln w="28575" cap="rnd">${color}<a:round/></a:ln></c:spPr>`
      : `<c:spPr>${color}</c:spPr>`;
    // A series name may be a reference or a bare value but no literal list, so `reference` serves
    // only where there are cells.
    const seriesName = cells?.name ? reference('str', cells.name, textCache([name])) : `<c:v>${escapeXml(name)}</c:v>`;
    const head = `<c:idx val="${index}"/><c:order val="${index}"/><c:tx>${seriesName}</c:tx>`;
    const numbers = reference('num', cells?.values, numberCache(values));
    const data = isScatter
      ? `<c:xVal>${reference('num', source.labels, numberCache(placesOn(categories)))}</c:xVal><c:yVal>${numbers}</c:yVal><c:smooth val="0"/>`
      : `<c:cat>${reference('str', source.labels, textCache(categories))}</c:cat><c:val>${numbers}</c:val>${isLine ? '<c:smooth val="0"/>' : ''}`;
    // Pies and doughnuts vary their colours by slice. A scatter series brings its own c:spPr in
    // `inSeries`, and a second one would break the schema.
    const ownLook = kind.axes === 'categories' ? look : '';
    return `<c:ser>${head}${ownLook}${kind.inSeries ?? ''}${data}</c:ser>`;
  });
  const plot = `<c:${kind.element}>${kind.before}${drawn.join('')}${kind.after ?? ''}${kind.axes === 'none' ? '' : AXIS_IDS}</c:${kind.element}>`;
  // The slices of a pie are told apart only by the legend, so it stays even for a single series.
  const hasLegend = series.length > 1 || kind.axes === 'none';
  return [
    '<c:chartSpace xmlns:c="http://schemas.openxmlformats.org/drawingml/2006/chart" xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships">',
    '<c:date1904 val="0"/><c:roundedCorners val="0"/><c:chart>',
    title
      ? `<c:title><c:tx><c:rich><a:bodyPr/><a:lstStyle/><a:p><a:r><a:rPr lang="ru-RU" sz="1400" b="0"/><a:t>${escapeXml(title)}</a:t></a:r></a:p></c:rich></c:tx><c:overlay val="0"/></c:title>`
      : '',
    `<c:autoTitleDeleted val="${title ? 0 : 1}"/><c:plotArea><c:layout/>${plot}${axes(kind, chartType)}</c:plotArea>`,
    hasLegend ? '<c:legend><c:legendPos val="b"/><c:overlay val="0"/></c:legend>' : '',
    '<c:plotVisOnly val="1"/><c:dispBlanksAs val="gap"/></c:chart>',
    '<c:txPr><a:bodyPr/><a:lstStyle/><a:p><a:pPr><a:defRPr sz="1200"/></a:pPr><a:endParaRPr lang="ru-RU"/></a:p></c:txPr>',
    source.workbookId ? `<c:externalData r:id="${source.workbookId}"><c:autoUpdate val="0"/></c:externalData>` : '',
    '</c:chartSpace>',
  ].join('');
}

/**
 * Lying bars run their categories from top to bottom, which takes a reversed category axis. That
 * alone would move the value axis to the top, so it crosses at 'max', which is then the bottom.
 */
function axes({ axes: kind }: Kind, chartType: ChartType): string {
  if (kind === 'none') return '';
  const isLying = chartType === 'bar' || chartType === 'bar_stacked';
  // Leaves its element open: the caller adds what differs by kind and the closing tag.
  const axis = (element: string, id: number, crosses: number, position: string, more: string) =>
    `<c:${element}><c:axId val="${id}"/><c:scaling><c:orientation val="${isLying && id === CATEGORY_AXIS ? 'maxMin' : 'minMax'}"/></c:scaling><c:delete val="0"/><c:axPos val="${position}"/>${more}<c:majorTickMark val="none"/><c:minorTickMark val="none"/><c:tickLblPos val="nextTo"/><c:crossAx val="${crosses}"/><c:crosses val="${isLying && id === VALUE_AXIS ? 'max' : 'autoZero'}"/>`;
  const grid =
    '<c:majorGridlines><c:spPr><a:ln w="6350"><a:solidFill><a:srgbClr val="D9D9D9"/></a:solidFill></a:ln></c:spPr></c:majorGridlines><c:numFmt formatCode="General" sourceLinked="1"/>';
  const [across, up] = isLying ? ['l', 'b'] : ['b', 'l'];
  // A scatter chart has a value axis here too, under the same id, so the crossing references hold
  // for both kinds.
  const first =
    kind === 'numbers'
      ? `${axis('valAx', CATEGORY_AXIS, VALUE_AXIS, across, '<c:numFmt formatCode="General" sourceLinked="1"/>')}<c:crossBetween val="midCat"/></c:valAx>`
      : `${axis('catAx', CATEGORY_AXIS, VALUE_AXIS, across, '<c:numFmt formatCode="General" sourceLinked="1"/>')}<c:auto val="1"/><c:lblAlgn val="ctr"/><c:lblOffset val="100"/><c:noMultiLvlLbl val="0"/></c:catAx>`;
  // With 'midCat' an area starts right at the value axis; 'between' leaves half a category free at
  // either end, so that the outer bars fit.
  const between = kind === 'numbers' || chartType === 'area' ? 'midCat' : 'between';
  return `${first}${axis('valAx', VALUE_AXIS, CATEGORY_AXIS, up, grid)}<c:crossBetween val="${between}"/></c:valAx>`;
}
