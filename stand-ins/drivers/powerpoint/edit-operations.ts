/*
 * Carries out single edits on an open presentation by changing its XML trees and parts in place.
 * applyOperation picks the worker by the operation's op; the worker finds the slide and shape, and
 * throws an OperationFailure where the request can't be met. What is drawn anew gets a free id, is
 * built as markup and goes through place, which puts it into the slide's tree and answers with its
 * shapeId. Moving or deleting a shape also updates the connectors that join it, and deleting one
 * drops the relations that it alone used.
 */
import { readFile } from 'node:fs/promises';
import { basename } from 'node:path';
import type { PresentationOperation, ShapeKind } from '../../../src/contract/presentation-driver.ts';
import { chartMarkup } from '../files/chart-markup.ts';
import { escapeXml, type XmlElement, xml } from '../files/xml-tree.ts';
import { OperationFailure } from '../operation-failure.ts';
import { chartSource, chartWorkbook } from './chart-part.ts';
import { freeConnectorsOf, rerouteConnectorsOf, routeConnector } from './connectors.ts';
import { openPictureFile } from './picture-file.ts';
import type { Layout, Presentation, Slide } from './presentation.ts';
import {
  type Box,
  boxOf,
  findShape,
  freeShapeId,
  nameElement,
  placeholderOf,
  setBox,
  shapeIdOf,
  shapesIn,
  shapeTree,
  tableOf,
  toEmu,
} from './shapes.ts';
import { writeNotes } from './speaker-notes.ts';
import { type Look, replaceText, solidFill, writeText } from './text-body.ts';

/**
 * Narrows the union to the member with this op, so that each worker sees the fields of its own
 * operation.
 */
type Operation<Name extends PresentationOperation['op']> = Extract<PresentationOperation, { op: Name }>;
/** What an operation has made or changed, with the ids by which the next ones can name it. */
type Made = Readonly<Record<string, unknown>>;

/**
 * A new slide must declare these prefixes at its root: its own markup uses a: and p:, and a
 * picture added later uses r: without declaring it.
 */
const NAMESPACES =
  'xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships" xmlns:p="http://schemas.openxmlformats.org/presentationml/2006/main"';
const CHART_TYPE = 'application/vnd.openxmlformats-officedocument.drawingml.chart+xml';
const WORKBOOK_TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet';
/** PowerPoint's own look for a new table. */
const TABLE_STYLE = '{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}';
/** What a new slide doesn't take from its layout: the person adds them for the whole presentation. */
const FOOTERS: ReadonlySet<string | null | undefined> = new Set(['dt', 'ftr', 'sldNum']);

/**
 * Colours are references to the theme, so a shape follows it when the theme changes. A fill given
 * in the operation stands in p:spPr and wins over this one.
 */
const SHAPE_STYLE =
  '<p:style><a:lnRef idx="0"><a:schemeClr val="accent1"/></a:lnRef><a:fillRef idx="1"><a:schemeClr val="accent1"/></a:fillRef><a:effectRef idx="0"><a:schemeClr val="accent1"/></a:effectRef><a:fontRef idx="minor"><a:schemeClr val="lt1"/></a:fontRef></p:style>';

/**
 * The record covers the whole of ShapeKind, so a new kind without a geometry fails to compile.
 */
const GEOMETRIES: Readonly<Record<ShapeKind, string>> = {
  rectangle: 'rect',
  rounded_rectangle: 'roundRect',
  oval: 'ellipse',
  diamond: 'diamond',
  parallelogram: 'parallelogram',
  right_arrow: 'rightArrow',
  chevron: 'chevron',
};

/** Answers with what it has made, if it has made anything. */
type Work<Name extends PresentationOperation['op']> = (
  operation: Operation<Name>,
  presentation: Presentation,
) => unknown;

const shapeOf = (
  presentation: Presentation,
  { slideId, shapeId }: Pick<Operation<'set_text'>, 'slideId' | 'shapeId'>,
) => findShape(presentation.slide(slideId), shapeId);

/**
 * The mapped type demands an entry for each op and gives it the matching operation, so a new op
 * can't be forgotten here.
 */
const OPERATIONS: { readonly [Name in PresentationOperation['op']]: Work<Name> } = {
  add_slide: addSlide,
  delete_slide: ({ slideId }, presentation) => presentation.deleteSlide(slideId),
  move_slide: ({ slideId, position }, presentation) => presentation.moveSlide(slideId, position),
  set_notes: ({ slideId, text }, presentation) => writeNotes(presentation, presentation.slide(slideId), text),
  // The operation goes in twice: for its text, and as the look that this text is to have.
  set_text: (operation, presentation) => writeText(textOf(shapeOf(presentation, operation)), operation.text, operation),
  replace_text: (operation, presentation) =>
    replaceText(textOf(shapeOf(presentation, operation)), operation.expected, operation.replacement),
  set_table_cell: (operation, presentation) =>
    writeText(cellText(shapeOf(presentation, operation), operation), operation.text),
  add_text_box: (operation, presentation) =>
    addShape(presentation.slide(operation.slideId), 'Надпись', inEmu(operation), {
      drawing: '<a:prstGeom prst="rect"><a:avLst/></a:prstGeom><a:noFill/>',
      isTextBox: true,
      body: '<a:bodyPr wrap="square"><a:normAutofit/></a:bodyPr><a:lstStyle/>',
      text: operation.text,
      look: operation,
    }),
  // The empty centred paragraph and the anchor put the text in the middle of the shape. Without a
  // fill in the operation, the one from SHAPE_STYLE shows.
  add_shape: (operation, presentation) =>
    addShape(presentation.slide(operation.slideId), 'Фигура', inEmu(operation), {
      drawing: `<a:prstGeom prst="${GEOMETRIES[operation.kind]}"><a:avLst/></a:prstGeom>${operation.fill ? solidFill(operation.fill) : ''}`,
      style: SHAPE_STYLE,
      body: '<a:bodyPr anchor="ctr"><a:normAutofit/></a:bodyPr><a:lstStyle/><a:p><a:pPr algn="ctr"/></a:p>',
      text: operation.text ?? '',
      look: operation,
    }),
  add_connector: addConnector,
  place_shape: placeShape,
  delete_shape: deleteShape,
  // The presentation is told of the style whose id tableMarkup writes into the table.
  add_table(operation, presentation) {
    presentation.useTableStyle(TABLE_STYLE);
    return addFrame(
      presentation.slide(operation.slideId),
      'Таблица',
      inEmu(operation),
      'table',
      tableMarkup(operation),
    );
  },
  add_chart: addChart,
  add_picture: addPicture,
};

/** Carries out one operation. An `OperationFailure` may leave it half done. */
export async function applyOperation(presentation: Presentation, operation: PresentationOperation): Promise<Made> {
  // TypeScript can't tie the worker it looks up to this operation's type, so the cast does; the
  // type of OPERATIONS keeps the pairs right.
  const work = OPERATIONS[operation.op] as Work<PresentationOperation['op']>;
  // Workers may be synchronous or not, and those that give back nothing, such as placeShape,
  // answer with an empty object.
  return ((await work(operation, presentation)) ?? {}) as Made;
}

/**
 * For measures that come from an operation. A box from boxOf is in the file's units already and
 * must not be converted again.
 */
const inEmu = ({ left, top, width, height }: Box): Box => ({
  left: toEmu(left),
  top: toEmu(top),
  width: toEmu(width),
  height: toEmu(height),
});

/**
 * Gives the shape's text body, and adds an empty one to a p:sp that has none. Pictures, connectors
 * and frames are refused, since they have no place for a p:txBody.
 */
function textOf(shape: XmlElement): XmlElement {
  const body = shape.child('p:txBody');
  if (body) return body;
  if (shape.name !== 'p:sp') throw new OperationFailure('invalid_operation', 'This shape holds no text of its own.');
  const added = xml('<p:txBody><a:bodyPr/><a:lstStyle/><a:p></a:p></p:txBody>');
  // The extension list must stay the last child, so the new body goes before it.
  const extensions = shape.child('p:extLst');
  if (extensions) extensions.before(added);
  else shape.append(added);
  return added;
}

function addSlide({ layout: name, master, position }: Operation<'add_slide'>, presentation: Presentation): Made {
  const layouts = presentation.layouts();
  // Without a master, the first layout of that name is taken; the master matters where several
  // have a layout of the same name.
  const layout = layouts.find((one) => one.name === name && (master === undefined || one.master === master));
  if (!layout) {
    // The failure lists the names that exist, so that the next attempt can pick one of them.
    const known = layouts.map((one) => `«${one.name}»`).join(', ');
    throw new OperationFailure(
      'not_found',
      `There is no layout «${name}»${master ? ` in «${master}»` : ''}, but ${known}.`,
    );
  }
  const markup = `<p:sld ${NAMESPACES}><p:cSld><p:spTree><p:nvGrpSpPr><p:cNvPr id="1" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr/>${placesOf(presentation, layout)}</p:spTree></p:cSld><p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr></p:sld>`;
  // A position past the end means the end: with five slides, last is 6, so 6, 9 or no position at
  // all put the new slide last.
  const last = presentation.slides().length + 1;
  const slide = presentation.addSlide(markup, layout, Math.min(position ?? last, last));
  // The shapes are read back from the new slide, so that later operations can fill its places by
  // id. A place without a type is reported as content.
  const shapes = shapesIn(shapeTree(slide.root)).map((shape) => ({
    shapeId: shapeIdOf(shape),
    place: placeholderOf(shape)?.get('type') ?? 'content',
  }));
  return { slideId: slide.slideId, shapes };
}

/** The layout's places for the slide's own texts, empty. */
function placesOf({ parts }: Presentation, { part }: Layout): string {
  // Shapes of the layout that are no placeholders are skipped: they show through from the layout,
  // and a copy would draw them twice.
  return shapesIn(shapeTree(parts.xml(part)))
    .filter((shape) => placeholderOf(shape) && !FOOTERS.has(placeholderOf(shape)?.get('type')))
    .map((shape, index) => {
      const name = escapeXml(nameElement(shape)?.get('name') ?? '');
      // Some programs write the look of a place only there, where nothing inherits it.
      const prompt = shape.child('p:txBody')?.child('a:p');
      // The new paragraph has no run that could carry a look, so the look of the prompt's first
      // run, or else that of its paragraph end, is written as a:endParaRPr.
      const look = prompt?.child('a:r')?.child('a:rPr') ?? prompt?.child('a:endParaRPr');
      const paragraph = `${prompt?.child('a:pPr') ?? ''}${look?.renamed('a:endParaRPr') ?? ''}`;
      // Ids start at 2 because the slide's root group has 1. The empty p:spPr leaves position and
      // size to the layout.
      return `<p:sp><p:nvSpPr><p:cNvPr id="${index + 2}" name="${name}"/><p:cNvSpPr><a:spLocks noGrp="1"/></p:cNvSpPr><p:nvPr>${placeholderOf(shape)}</p:nvPr></p:nvSpPr><p:spPr/><p:txBody><a:bodyPr/><a:lstStyle/><a:p>${paragraph}</a:p></p:txBody></p:sp>`;
    })
    .join('');
}

/**
 * A graphic frame calls this element p:xfrm, while shapes and pictures call it a:xfrm.
 */
const transform = ({ left, top, width, height }: Box, element = 'a:xfrm') =>
  `<${element}><a:off x="${left}" y="${top}"/><a:ext cx="${width}" cy="${height}"/></${element}>`;

/** Puts a new shape before all others. */
function place(slide: Slide, shape: XmlElement): Made {
  // Later children are drawn over earlier ones, so the end of the tree is the front. An extension
  // list still has to come last.
  const tree = shapeTree(slide.root);
  const extensions = tree.child('p:extLst');
  if (extensions) extensions.before(shape);
  else tree.append(shape);
  return { shapeId: shapeIdOf(shape) };
}

interface NewShape {
  readonly drawing: string;
  readonly style?: string;
  readonly isTextBox?: boolean;
  /** What stands before the text, or an empty paragraph that says how it is set. */
  readonly body: string;
  readonly text: string;
  readonly look: Look;
}

function addShape(slide: Slide, name: string, box: Box, made: NewShape): Made {
  const { drawing, style = '', isTextBox = false, body, text, look } = made;
  const id = freeShapeId(slide);
  const shape = xml(
    `<p:sp><p:nvSpPr><p:cNvPr id="${id}" name="${name} ${id}"/><p:cNvSpPr${isTextBox ? ' txBox="1"' : ''}/><p:nvPr/></p:nvSpPr><p:spPr>${transform(box)}${drawing}</p:spPr>${style}<p:txBody>${body}</p:txBody></p:sp>`,
  );
  // The text is written before the shape joins the slide, so a failure here leaves the slide
  // unchanged.
  writeText(textOf(shape), text, look);
  return place(slide, shape);
}

function addConnector(operation: Operation<'add_connector'>, presentation: Presentation): Made {
  const slide = presentation.slide(operation.slideId);
  const { fromShapeId, toShapeId, straight = false, arrow = false } = operation;
  if (fromShapeId === toShapeId) throw new OperationFailure('invalid_operation', 'A connector joins two shapes.');
  // findShape is called for its check alone, before anything is added to the slide.
  for (const joined of [fromShapeId, toShapeId]) findShape(slide, joined);
  const id = freeShapeId(slide);
  // Both idx values are provisional and the transform is missing; routeConnector supplies them.
  // The tail is the end of the line, so the arrow points at toShapeId.
  const connector = xml(
    `<p:cxnSp><p:nvCxnSpPr><p:cNvPr id="${id}" name="Соединитель ${id}"/><p:cNvCxnSpPr><a:stCxn id="${fromShapeId}" idx="0"/><a:endCxn id="${toShapeId}" idx="0"/></p:cNvCxnSpPr><p:nvPr/></p:nvCxnSpPr><p:spPr><a:prstGeom prst="${straight ? 'straightConnector1' : 'bentConnector3'}"><a:avLst/></a:prstGeom><a:ln w="19050"><a:solidFill><a:schemeClr val="tx1"/></a:solidFill>${arrow ? '<a:tailEnd type="triangle"/>' : ''}</a:ln></p:spPr></p:cxnSp>`,
  );
  const made = place(slide, connector);
  routeConnector(presentation, slide, connector);
  return made;
}

function placeShape(operation: Operation<'place_shape'>, presentation: Presentation): void {
  const slide = presentation.slide(operation.slideId);
  const { shapeId, left, top, width, height } = operation;
  const shape = findShape(slide, shapeId);
  // Only direct children of the slide's tree pass. Within a group, the same numbers would be read
  // in the group's own coordinates.
  if (shape.parent !== shapeTree(slide.root)) {
    throw new OperationFailure('invalid_operation', 'This shape stands in a group, which has its own measures.');
  }
  const before = boxOf(presentation, slide.part, shape);
  // A measure that is left out keeps its present value, so a shape can be moved without being
  // resized.
  const box = {
    left: left === undefined ? before.left : toEmu(left),
    top: top === undefined ? before.top : toEmu(top),
    width: width === undefined ? before.width : toEmu(width),
    height: height === undefined ? before.height : toEmu(height),
  };
  setBox(shape, box);
  const table = tableOf(shape);
  // Columns and rows carry sizes of their own, which must follow the frame. A frame that grows
  // from 600 to 900 gives the factor 1.5, and a column of 200 becomes 300.
  if (table) {
    scale(table.child('a:tblGrid')?.elements ?? [], 'w', box.width / before.width);
    scale(
      table.elements.filter(({ name }) => name === 'a:tr'),
      'h',
      box.height / before.height,
    );
  }
  // This has to come after setBox, since the routes are worked out from the shape's new box.
  rerouteConnectorsOf(presentation, slide, shapeId);
}

function scale(elements: readonly XmlElement[], attribute: string, factor: number): void {
  // A former size of 0 makes the factor Infinity or NaN, which would spoil each measure, so they
  // stay as they are.
  if (factor === 1 || !Number.isFinite(factor)) return;
  for (const element of elements) element.set(attribute, Math.round(Number(element.get(attribute)) * factor));
}

function deleteShape({ slideId, shapeId }: Operation<'delete_shape'>, presentation: Presentation): void {
  const { parts } = presentation;
  const slide = presentation.slide(slideId);
  const shape = findShape(slide, shapeId);
  // The relation ids that the shape mentions are gathered while it is still in the slide. After
  // its removal, only those that nothing else there mentions are dropped, so a picture shown twice
  // keeps its relation when one copy goes.
  const used = new Set<string>();
  // The quotes belong to the search: without them, rId1 would also be found in rId12.
  for (const { id } of parts.relations(slide.part)) if (shape.toString().includes(`"${id}"`)) used.add(id);
  shape.remove();
  // Deleting a group takes the shapes within it along, so lines to any of them are freed too. A
  // missing id becomes NaN, which matches no link.
  for (const named of [nameElement(shape), ...shape.descendants('p:cNvPr')]) {
    freeConnectorsOf(slide, Number(named?.get('id')));
  }
  const left = slide.root.toString();
  for (const { id, part } of parts.relations(slide.part)) {
    if (!used.has(id) || left.includes(`"${id}"`)) continue;
    // The relation goes first, so that it no longer counts when removeUnused looks at the part. A
    // relation without a part needs no more than this.
    parts.unrelate(slide.part, id);
    if (part !== null) parts.removeUnused(part);
  }
}

/**
 * Tables and charts share this frame; the end of the uri tells which of the two the contents are.
 */
function addFrame(slide: Slide, name: string, box: Box, kind: 'table' | 'chart', contents: string): Made {
  const id = freeShapeId(slide);
  return place(
    slide,
    xml(
      `<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="${id}" name="${name} ${id}"/><p:cNvGraphicFramePr><a:graphicFrameLocks noGrp="1"/></p:cNvGraphicFramePr><p:nvPr/></p:nvGraphicFramePr>${transform(box, 'p:xfrm')}<a:graphic><a:graphicData uri="http://schemas.openxmlformats.org/drawingml/2006/${kind}">${contents}</a:graphicData></a:graphic></p:graphicFrame>`,
    ),
  );
}

/** Rows that are shorter than others end in empty cells. */
function tableMarkup({ rows, width, height }: Operation<'add_table'>): string {
  // The longest row sets the number of columns: rows of three and one cells make three columns,
  // and the second row gets two empty cells.
  const columns = Math.max(...rows.map((row) => row.length));
  // Rows share the height equally, as the columns below share the width, rounded to whole units.
  const rowHeight = Math.round(toEmu(height) / rows.length);
  const grid = `<a:gridCol w="${Math.round(toEmu(width) / columns)}"/>`.repeat(columns);
  const cell = (text = '') => {
    // writeText works on a tree, so each cell's body is parsed, filled and then turned back into
    // markup.
    const body = xml('<a:txBody><a:bodyPr/><a:lstStyle/><a:p></a:p></a:txBody>');
    writeText(body, text);
    return `<a:tc>${body}<a:tcPr/></a:tc>`;
  };
  const lines = rows.map((row) => {
    const cells = Array.from({ length: columns }, (_, index) => cell(row[index]));
    return `<a:tr h="${rowHeight}">${cells.join('')}</a:tr>`;
  });
  return `<a:tbl><a:tblPr firstRow="1" bandRow="1"><a:tableStyleId>${TABLE_STYLE}</a:tableStyleId></a:tblPr><a:tblGrid>${grid}</a:tblGrid>${lines.join('')}</a:tbl>`;
}

function cellText(shape: XmlElement, { row, column }: Operation<'set_table_cell'>): XmlElement {
  const table = tableOf(shape);
  if (!table) throw new OperationFailure('invalid_operation', 'This shape is no table.');
  const rows = table.elements.filter(({ name }) => name === 'a:tr');
  // Rows and columns count from 1. Row 0 finds nothing, just like a row past the end, and both end
  // in not_found.
  const cells = rows[row - 1]?.elements.filter(({ name }) => name === 'a:tc') ?? [];
  const cell = cells[column - 1];
  if (!cell) throw new OperationFailure('not_found', `The table has no cell in row ${row}, column ${column}.`);
  if (cell.get('hMerge') === '1' || cell.get('vMerge') === '1') {
    throw new OperationFailure('invalid_operation', 'This cell is merged into another one, which holds the text.');
  }
  // A cell's text body must stand before its a:tcPr, so a new one is prepended.
  const body = cell.child('a:txBody') ?? xml('<a:txBody><a:bodyPr/><a:lstStyle/><a:p></a:p></a:txBody>');
  if (!body.parent) cell.prepend(body);
  return body;
}

async function addChart(operation: Operation<'add_chart'>, presentation: Presentation): Promise<Made> {
  const { parts } = presentation;
  const slide = presentation.slide(operation.slideId);
  const { categories, series, chartType } = operation;
  // The data are checked before any part is added, so a refused chart leaves no workbook behind in
  // the file.
  const uneven = series.find(({ values }) => values.length !== categories.length);
  if (uneven) {
    throw new OperationFailure(
      'chart_failed',
      `«${uneven.name}» has ${uneven.values.length} numbers for ${categories.length} categories.`,
    );
  }
  if (chartType === 'pie' && series.length > 1) throw new OperationFailure('chart_failed', 'A pie takes one series.');
  const workbook = parts.add(
    'ppt/embeddings/Microsoft_Excel_Sheet',
    '.xlsx',
    WORKBOOK_TYPE,
    await chartWorkbook(operation),
  );
  // The markup names the workbook as rId1 before that relation exists. This counts on the workbook
  // being the first thing related to the new chart part, so nothing else may be related to it
  // earlier.
  const chart = parts.add(
    'ppt/charts/chart',
    '.xml',
    CHART_TYPE,
    chartMarkup(operation, chartSource(operation, 'rId1')),
  );
  parts.relate(chart, 'package', workbook);
  // The slide holds only a frame with this relation id; the chart itself stays in its own part.
  const id = parts.relate(slide.part, 'chart', chart);
  return addFrame(
    slide,
    'Диаграмма',
    inEmu(operation),
    'chart',
    `<c:chart xmlns:c="http://schemas.openxmlformats.org/drawingml/2006/chart" xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships" r:id="${id}"/>`,
  );
}

async function addPicture(operation: Operation<'add_picture'>, presentation: Presentation): Promise<Made> {
  const { parts } = presentation;
  const slide = presentation.slide(operation.slideId);
  const { path, alt = '' } = operation;
  // The message gives the file's name without its folders.
  const contents = await readFile(path).catch(() => {
    throw new OperationFailure('not_found', `The picture ${basename(path)} can't be read.`);
  });
  // The format is told from the contents, so the ending of the path plays no part.
  const picture = openPictureFile(contents);
  if (!picture) throw new OperationFailure('invalid_operation', `${basename(path)} is no PNG, JPEG or GIF picture.`);
  const proportion = picture.height / picture.width;
  // One given side sets the other by the picture's proportion, both together may stretch it, and
  // with neither it keeps its own size. For a picture of 400 by 200 the proportion is 0.5: a
  // height of 100 gives the width 200, and a width of 300 gives the height 150. The width comes
  // first because the height's default needs it.
  const { width = operation.height ? operation.height / proportion : picture.width } = operation;
  const { height = width * proportion } = operation;
  // By now the file has been read and recognised, so an unusable one adds no part.
  const media = parts.add('ppt/media/image', picture.extension, picture.mimeType, contents);
  const relation = parts.relate(slide.part, 'image', media);
  const id = freeShapeId(slide);
  const box = inEmu({ left: operation.left, top: operation.top, width, height });
  return place(
    slide,
    xml(
      `<p:pic><p:nvPicPr><p:cNvPr id="${id}" name="Рисунок ${id}" descr="${escapeXml(alt)}"/><p:cNvPicPr><a:picLocks noChangeAspect="1"/></p:cNvPicPr><p:nvPr/></p:nvPicPr><p:blipFill><a:blip r:embed="${relation}"/><a:stretch><a:fillRect/></a:stretch></p:blipFill><p:spPr>${transform(box)}<a:prstGeom prst="rect"><a:avLst/></a:prstGeom></p:spPr></p:pic>`,
    ),
  );
}
