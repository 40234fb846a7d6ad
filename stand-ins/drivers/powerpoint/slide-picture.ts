/*
 * Draws a slide as a PNG by writing it as one HTML page and taking a screenshot of that in
 * Chromium. The page is built from the back to the front: background, the master's shapes, the
 * layout's, then the slide's own. A canvas object travels down through the calls and carries the
 * part whose relations apply, the colour lookup and the mapping from a group's measures to the
 * slide. Each shape becomes a positioned box, filled with a table, a chart, a picture or an SVG
 * outline with text over it. Lengths stay in EMU until they are written out as points.
 */
import { escapeHtml } from '../../../src/shared/escape-html.ts';
import { drawPage } from '../files/drawing-browser.ts';
import type { XmlElement } from '../files/xml-tree.ts';
import { readChart } from './chart-data.ts';
import type { Presentation, Slide } from './presentation.ts';
import {
  type Box,
  boxOf,
  chartPartOf,
  EMU_PER_POINT,
  kindOfPlace,
  modelsOf,
  nameElement,
  placeholderOf,
  shapesIn,
  shapeTree,
  tableOf,
} from './shapes.ts';
import { type ColorOf, colorsOf, fillOf } from './slide-colors.ts';
import { type TextStyles, textHtml } from './text-html.ts';

/**
 * In the order in which a chart's series or slices take them.
 */
const ACCENTS = ['accent1', 'accent2', 'accent3', 'accent4', 'accent5', 'accent6'];
/**
 * Formats that Chromium shows in an `img`. A picture with another extension, such as emf, becomes
 * a grey box.
 */
const SHOWN_PICTURES: Readonly<Record<string, string>> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  bmp: 'image/bmp',
  svg: 'image/svg+xml',
  webp: 'image/webp',
};

/** What all shapes of one page are drawn with. */
interface Canvas {
  readonly presentation: Presentation;
  /** The part whose relations the shapes name: the slide, its layout or its master. */
  readonly part: string;
  /**
   * Null when the slide has no layout or the layout no master. Colours then follow the usual map
   * and text gets no master styles.
   */
  readonly master: string | null;
  readonly colorOf: ColorOf;
  /** Where the measures of a group lie on the slide. */
  readonly placed: (box: Box) => Box;
}

/** A PNG of the slide, laid out as a page and drawn by Chromium. */
export async function drawSlide(presentation: Presentation, slide: Slide, maxSide: number) {
  const { size } = presentation;
  // Pixels for one EMU. A slide of 12,192,000 by 6,858,000 with a `maxSide` of 1280 becomes 1280
  // by 720.
  const scale = maxSide / Math.max(size.width, size.height);
  const [width, height] = [Math.round(size.width * scale), Math.round(size.height * scale)];
  // In CSS a point is more than a pixel.
  const zoom = (width * EMU_PER_POINT * 0.75) / size.width;
  // The page is laid out at its full size in points and then scaled as a whole, so text wraps the
  // same at any picture size. The slide of 12,192,000 EMU is 960 points or 1280 CSS pixels wide: a
  // `maxSide` of 1280 gives a zoom of 1, and 640 gives 0.5.
  const html = `<!doctype html><style>
html,body{margin:0;overflow:hidden}main{position:absolute;width:${size.width / EMU_PER_POINT}pt;height:${size.height / EMU_PER_POINT}pt;transform:scale(${zoom});transform-origin:0 0;overflow:hidden}
.shape,svg{position:absolute;left:0;top:0;width:100%;height:100%;overflow:visible}.text{position:absolute;inset:0;display:flex;flex-direction:column;box-sizing:border-box;overflow-wrap:break-word;white-space:pre-wrap}
p{margin:0}img{width:100%;height:100%}table{border-collapse:collapse;table-layout:fixed;width:100%}td{box-sizing:border-box;vertical-align:top}
</style>${await pageHtml(presentation, slide)}`;
  const image = await drawPage(html, async (page) => {
    // The screenshot covers the viewport, so its size is set to the returned width and height
    // first.
    await page.setViewportSize({ width, height });
    return page.screenshot({ type: 'png' });
  });
  return { mimeType: 'image/png', width, height, data: image.toString('base64') };
}

async function pageHtml(presentation: Presentation, slide: Slide): Promise<string> {
  const { parts } = presentation;
  const layout = parts.related(slide.part, 'slideLayout');
  const master = layout && parts.related(layout, 'slideMaster');
  const colorOf = colorsOf(presentation, master);
  // The slide or its layout can each switch off the master's shapes; a missing layout has no say.
  const showsMaster = [slide.part, layout].every(
    (part) => part === null || parts.xml(part).get('showMasterSp') !== '0',
  );
  // Later layers cover earlier ones, so the master comes first and the slide last.
  const layers = [showsMaster ? master : null, layout, slide.part].filter((part) => part !== null);
  const drawn: string[] = [];
  for (const part of layers) {
    // Relation ids and placeholders are looked up from the part a shape stands in, so every layer
    // needs its own canvas. Outside groups the measures are already those of the slide.
    const canvas: Canvas = { presentation, part, master, colorOf, placed: (box) => box };
    for (const shape of shapesIn(shapeTree(parts.xml(part)))) {
      // The places of a layout are drawn where the slide fills them.
      if (part === slide.part || !placeholderOf(shape)) drawn.push(await shapeHtml(canvas, shape));
    }
  }
  // The nearest background that gives a colour wins: slide, layout, master, then white. A `p:bgPr`
  // holds a fill, while a `p:bgRef` holds the colour directly.
  const background = [slide.part, layout, master].map((part) => {
    const own = part === null ? null : parts.xml(part).child('p:cSld')?.child('p:bg');
    return fillOf(own?.child('p:bgPr'), colorOf) ?? colorOf(own?.child('p:bgRef'));
  });
  return `<main style="background:${background.find((color) => color !== null) ?? '#fff'}">${drawn.join('')}</main>`;
}

async function shapeHtml(canvas: Canvas, shape: XmlElement): Promise<string> {
  const { presentation, part, placed } = canvas;
  const box = placed(boxOf(presentation, part, shape));
  // Tested before groups are opened, so a hidden group hides its contents too.
  if (nameElement(shape)?.get('hidden') === '1') return '';
  if (shape.name === 'p:grpSp') return groupHtml(canvas, shape, box);
  const { left, top } = box;
  const [width, height] = [box.width / EMU_PER_POINT, box.height / EMU_PER_POINT];
  const transform = shape.child('p:spPr')?.child('a:xfrm');
  // The file counts in 60,000ths of a degree: 5,400,000 is a quarter turn. CSS turns a box round
  // its centre by default, as the file means it.
  const turn = Number(transform?.get('rot') ?? 0) / 60_000;
  const inside = await contentsHtml(canvas, shape, width, height);
  return `<div class="shape" style="left:${left / EMU_PER_POINT}pt;top:${top / EMU_PER_POINT}pt;width:${width}pt;height:${height}pt${turn ? `;transform:rotate(${turn}deg)` : ''}">${inside}</div>`;
}

/**
 * Shapes in a group have coordinates of the group's own, which `a:chOff` and `a:chExt` stretch
 * over the group's box. If the box starts at 1000 and is 2000 wide, and the inside starts at 0 and
 * is 4000 wide, `across` is 0.5, so a shape at 1000 with a width of 400 lands at 1500 with a width
 * of 200.
 */
async function groupHtml(canvas: Canvas, group: XmlElement, box: Box): Promise<string> {
  const transform = group.child('p:grpSpPr')?.child('a:xfrm');
  const measure = (element: string, attribute: string, otherwise: number) =>
    Number(transform?.child(element)?.get(attribute) ?? otherwise);
  // Without inner measures the inside equals the box and nothing moves. An inner width or height
  // of 0, as around a level line, would divide by zero, hence the 1.
  const inner = {
    left: measure('a:chOff', 'x', box.left),
    top: measure('a:chOff', 'y', box.top),
    across: box.width / (measure('a:chExt', 'cx', box.width) || 1),
    down: box.height / (measure('a:chExt', 'cy', box.height) || 1),
  };
  // The box has already been put on the slide by the outer group's mapping, so this one leads
  // straight to the slide. It replaces the outer mapping; applying both would move nested shapes
  // twice.
  const placed = ({ left, top, width, height }: Box): Box => ({
    left: box.left + (left - inner.left) * inner.across,
    top: box.top + (top - inner.top) * inner.down,
    width: width * inner.across,
    height: height * inner.down,
  });
  // Promise.all keeps the order of its input, so later shapes still cover earlier ones.
  const drawn = await Promise.all(shapesIn(group).map((shape) => shapeHtml({ ...canvas, placed }, shape)));
  return drawn.join('');
}

/**
 * Takes the size in points. Tables and charts are graphic frames as well, so they must be tested
 * before the general frame, which gets just a labelled outline.
 */
async function contentsHtml(canvas: Canvas, shape: XmlElement, width: number, height: number): Promise<string> {
  const { presentation, part, colorOf } = canvas;
  const table = tableOf(shape);
  if (table) return tableHtml(canvas, table, width);
  const chartPart = chartPartOf(presentation, part, shape);
  if (chartPart !== null) {
    const root = presentation.parts.xml(chartPart);
    const chart = readChart(root);
    const own = [...root.descendants('c:ser')].map((series) => fillOf(series.child('c:spPr'), colorOf));
    const accents = ACCENTS.map((name) => accent(canvas, name));
    // A pie has one series whose slices need different colours, so it takes the accents. In other
    // charts a series' own fill replaces the accent at its position: if only the second has one,
    // the first keeps accent1.
    const colors = chart.kind === 'pieChart' ? accents : accents.map((color, index) => own[index] ?? color);
    // Loaded when a chart is drawn, so slides without charts don't need it.
    const { chartSvg } = await import('./chart-svg.ts');
    // The chart is measured in CSS pixels, 4 for every 3 points: 72 points are 96.
    return chartSvg(chart, (width * 4) / 3, (height * 4) / 3, colors);
  }
  if (shape.name === 'p:pic') return pictureHtml(canvas, shape);
  if (shape.name === 'p:graphicFrame') {
    const name = escapeHtml(nameElement(shape)?.get('name') ?? '');
    return `<div class="text" style="border:1pt dashed #888;color:#888;justify-content:center;align-items:center">${name}</div>`;
  }
  // The text follows the outline in the page and so lies on top of it.
  return geometrySvg(canvas, shape, width, height) + shapeText(canvas, shape);
}

const accent = ({ presentation }: Canvas, name: string) => {
  const [color] =
    presentation.theme().child('a:themeElements')?.child('a:clrScheme')?.child(`a:${name}`)?.elements ?? [];
  // The value goes into style attributes, so everything but letters, digits and underscores is
  // dropped from it.
  return `#${(color?.get('lastClr') ?? color?.get('val') ?? '888888').replace(/\W/g, '')}`;
};

async function pictureHtml({ presentation: { parts }, part }: Canvas, shape: XmlElement): Promise<string> {
  const id = shape.child('p:blipFill')?.child('a:blip')?.get('r:embed');
  const media = parts.relations(part).find((relation) => relation.id === id)?.part;
  // Taken from the ending of the part's name in lower case: "image1.PNG" gives image/png.
  const type = SHOWN_PICTURES[media?.split('.').at(-1)?.toLowerCase() ?? ''];
  const contents = media && type ? await parts.bytes(media) : null;
  if (!contents) return '<div class="text" style="background:#ddd"></div>';
  // The bytes stand in the page itself, so it has no picture files to fetch.
  return `<img src="data:${type};base64,${contents.toString('base64')}">`;
}

/** Outlines on a box of the given size. */
const OUTLINES: Readonly<Record<string, (width: number, height: number) => string>> = {
  // Paths start at the upper left corner, with y going down, in the units of the given size.
  // Closed outlines end in Z; the bent connector stays open.
  rect: (w, h) => `M0 0H${w}V${h}H0Z`,
  roundRect(w, h) {
    // A sixth of the shorter side: a box of 120 by 60 gets corners of 10.
    const r = Math.min(w, h) / 6;
    return `M${r} 0H${w - r}Q${w} 0 ${w} ${r}V${h - r}Q${w} ${h} ${w - r} ${h}H${r}Q0 ${h} 0 ${h - r}V${r}Q0 0 ${r} 0Z`;
  },
  // Two half arcs, because an SVG arc that ends where it starts draws nothing.
  ellipse: (w, h) => `M0 ${h / 2}A${w / 2} ${h / 2} 0 1 1 ${w} ${h / 2}A${w / 2} ${h / 2} 0 1 1 0 ${h / 2}Z`,
  diamond: (w, h) => `M${w / 2} 0L${w} ${h / 2}L${w / 2} ${h}L0 ${h / 2}Z`,
  triangle: (w, h) => `M${w / 2} 0L${w} ${h}H0Z`,
  parallelogram(w, h) {
    const slope = Math.min(w, h) / 4;
    return `M${slope} 0H${w}L${w - slope} ${h}H0Z`;
  },
  rightArrow(w, h) {
    // The head is half the shorter side long. At 200 by 100 it starts at 150, and the shaft runs
    // from 25 to 75 in height.
    const neck = w - Math.min(w, h) / 2;
    return `M0 ${h / 4}H${neck}V0L${w} ${h / 2}L${neck} ${h}V${(h * 3) / 4}H0Z`;
  },
  chevron(w, h) {
    const point = Math.min(w, h) / 2;
    return `M0 0H${w - point}L${w} ${h / 2}L${w - point} ${h}H0L${point} ${h / 2}Z`;
  },
  bentConnector3: (w, h) => `M0 0H${w / 2}V${h}H${w}`,
};
/**
 * Presets that are strokes without an inside. geometrySvg gives them no fill, and treats
 * connectors the same whatever their preset.
 */
const LINES = new Set(['line', 'straightConnector1', 'bentConnector3']);

function geometrySvg({ colorOf }: Canvas, shape: XmlElement, width: number, height: number): string {
  const properties = shape.child('p:spPr');
  const style = shape.child('p:style');
  const preset = properties?.child('a:prstGeom')?.get('prst') ?? 'rect';
  const isLine = shape.name === 'p:cxnSp' || LINES.has(preset);
  const line = properties?.child('a:ln');
  // An explicit `a:noFill` ends the search. If the shape merely says nothing, the colour comes
  // from its style; the fill below follows the same rule.
  const stroke = line?.child('a:noFill')
    ? null
    : (fillOf(line, colorOf) ?? usedStyle(style?.child('a:lnRef'), colorOf));
  const fill =
    isLine || properties?.child('a:noFill')
      ? null
      : (fillOf(properties, colorOf) ?? usedStyle(style?.child('a:fillRef'), colorOf));
  if (!stroke && !fill) return '';
  const transform = properties?.child('a:xfrm');
  const [across, down] = [transform?.get('flipH') === '1', transform?.get('flipV') === '1'];
  // Mirroring with scale alone would throw the outline out of its box, so it is moved back by the
  // full size. At a width of 100 a horizontal flip takes x = 0 to 100 and x = 100 to 0.
  const flip = `translate(${across ? width : 0} ${down ? height : 0})scale(${across ? -1 : 1} ${down ? -1 : 1})`;
  // A line with an unknown preset becomes the diagonal of its box, which the flips can turn into
  // the other one. Other unknown presets become a rectangle.
  const outline = OUTLINES[preset] ?? (isLine ? (w: number, h: number) => `M0 0L${w} ${h}` : OUTLINES.rect);
  // A width of 0 is the thinnest line there is, not none.
  const thickness = Math.max(Number(line?.get('w') ?? 9525) / EMU_PER_POINT, 0.25);
  // The file's head is the start of the path and its tail the end.
  const heads = (['headEnd', 'tailEnd'] as const).map((end) => {
    const type = line?.child(`a:${end}`)?.get('type') ?? 'none';
    return type === 'none' ? '' : ` marker-${end === 'headEnd' ? 'start' : 'end'}="url(#arrow)"`;
  });
  // One marker serves both ends: the orientation turns it round at the start, and `context-stroke`
  // gives it the line's colour. Its id repeats from shape to shape, but the markers are identical.
  const arrow = heads.some(Boolean)
    ? `<marker id="arrow" viewBox="0 0 6 6" refX="5" refY="3" markerWidth="5" markerHeight="5" orient="auto-start-reverse"><path d="M0 0L6 3L0 6Z" fill="context-stroke"/></marker>`
    : '';
  // Chromium draws nothing of a picture without a width or a height, as that of a level line.
  const [wide, high] = [Math.max(width, 0.1), Math.max(height, 0.1)];
  // The view box has the same numbers as the size in points, so the path and the stroke width are
  // in points too.
  return `<svg viewBox="0 0 ${wide} ${high}" style="width:${wide}pt;height:${high}pt">${arrow}<path transform="${flip}" d="${outline?.(width, height)}" fill="${fill ?? 'none'}" stroke="${stroke ?? 'none'}" stroke-width="${thickness}"${heads.join('')}/></svg>`;
}

/** A shape's style names the theme's looks by number; 0 is none. */
const usedStyle = (reference: XmlElement | null | undefined, colorOf: ColorOf) =>
  Number(reference?.get('idx') ?? 0) > 0 ? colorOf(reference) : null;

/**
 * Top is the file's default and needs no entry.
 */
const ANCHORS: Readonly<Record<string, string>> = { ctr: 'center', b: 'flex-end' };

function shapeText(canvas: Canvas, shape: XmlElement): string {
  const { presentation, part, master, colorOf } = canvas;
  const body = shape.child('p:txBody');
  if (!body?.text) return '';
  const models = modelsOf(presentation, part, shape);
  // From the nearest to the farthest: the shape, its place in the layout, its place in the master.
  const bodies = [body, ...models.flatMap((model) => model.child('p:txBody') ?? [])];
  // Each attribute is looked up by itself, so one inset can come from the shape and another from
  // the master. A stated "0" counts as found.
  const setting = (attribute: string) =>
    bodies.map((one) => one.child('a:bodyPr')?.get(attribute)).find((value) => (value ?? null) !== null);
  // The defaults passed in below are 7.2 points at the sides and 3.6 above and below.
  const inset = (attribute: string, otherwise: number) =>
    `${Number(setting(attribute) ?? otherwise) / EMU_PER_POINT}pt`;
  const place = kindOfPlace(placeholderOf(shape));
  const kind = place === 'title' ? 'titleStyle' : place === 'body' ? 'bodyStyle' : 'otherStyle';
  const texts = master === null ? null : presentation.parts.xml(master).child('p:txStyles')?.child(`p:${kind}`);
  const padding = [inset('tIns', 45_720), inset('rIns', 91_440), inset('bIns', 45_720), inset('lIns', 91_440)].join(
    ' ',
  );
  // The spread must come first, as its `color` is null and would wipe out the one from the shape's
  // style. The lists run from the shape's own to the master's general text styles.
  const html = textHtml(body, {
    ...textStyles(canvas),
    lists: [...bodies.map((one) => one.child('a:lstStyle')), texts],
    color: colorOf(shape.child('p:style')?.child('a:fontRef')),
  });
  return `<div class="text" style="padding:${padding};justify-content:${ANCHORS[setting('anchor') ?? ''] ?? 'flex-start'}">${html}</div>`;
}

/**
 * The caller has to add `lists`, which differ between shapes and table cells.
 */
function textStyles({ presentation, colorOf }: Canvas): Omit<TextStyles, 'lists'> {
  const fonts = presentation.theme().child('a:themeElements')?.child('a:fontScheme');
  const font = (which: string) => fonts?.child(`a:${which}`)?.child('a:latin')?.get('typeface') ?? 'Arial';
  return { colorOf, themeFonts: { major: font('majorFont'), minor: font('minorFont') }, color: null };
}

function tableHtml(canvas: Canvas, table: XmlElement, width: number): string {
  const { colorOf } = canvas;
  const named = (parent: XmlElement | null, wanted: string) =>
    parent?.elements.filter(({ name }) => name === wanted) ?? [];
  const columns = named(table.child('a:tblGrid'), 'a:gridCol').map((one) => Number(one.get('w')));
  // The 1 avoids a division by zero when there are no columns or they have no width.
  const total = columns.reduce((sum, one) => sum + one, 0) || 1;
  const properties = table.child('a:tblPr');
  // The looks that a table can take by name are all built into PowerPoint; this is its usual one.
  const isStyled = Boolean(properties?.child('a:tableStyleId'));
  const rows = named(table, 'a:tr').map((row, index) => {
    const isHeader = isStyled && index === 0 && properties?.get('firstRow') === '1';
    // Rows alternate between two tints of accent1, counted with the header: the second row gets 40
    // percent, the third 20.
    const band = index % 2 === 1 ? 40 : 20;
    const usual = isHeader
      ? accent(canvas, 'accent1')
      : `color-mix(in srgb,${accent(canvas, 'accent1')} ${band}%,white)`;
    const cells = named(row, 'a:tc').map((cell) => {
      // The merged cell's spans already take up this place. Another `td` here would push the rest
      // of the row to the right.
      if (cell.get('hMerge') === '1' || cell.get('vMerge') === '1') return '';
      const own = cell.child('a:tcPr');
      // The cell's own fill goes first, and an explicit `a:noFill` keeps the table's usual look
      // out.
      const fill = fillOf(own, colorOf) ?? (isStyled && !own?.child('a:noFill') ? usual : null);
      const margin = (side: string, otherwise: number) =>
        `${Number(own?.get(`mar${side}`) ?? otherwise) / EMU_PER_POINT}pt`;
      const padding = [margin('T', 45_720), margin('R', 91_440), margin('B', 45_720), margin('L', 91_440)].join(' ');
      const body = cell.child('a:txBody');
      const styles = { ...textStyles(canvas), lists: [], color: isHeader ? '#fff' : null, bold: isHeader };
      const spans = `colspan="${Number(cell.get('gridSpan') ?? 1)}" rowspan="${Number(cell.get('rowSpan') ?? 1)}"`;
      return `<td ${spans} style="padding:${padding}${isStyled ? ';border:1pt solid #fff' : ''}${fill ? `;background:${fill}` : ''}">${body ? textHtml(body, styles) : ''}</td>`;
    });
    // CSS takes a row's height as a minimum, so a row still grows with its text.
    return `<tr style="height:${Number(row.get('h')) / EMU_PER_POINT}pt">${cells.join('')}</tr>`;
  });
  // Columns share the width of the frame in proportion: 1,000,000 and 3,000,000 in 400 points
  // become 100 and 300.
  const grid = columns.map((one) => `<col style="width:${(one / total) * width}pt">`).join('');
  return `<table><colgroup>${grid}</colgroup>${rows.join('')}</table>`;
}
