/*
 * Turns slides and the template into plain objects that are ready for JSON. A reading cuts the
 * asked range out of the presentation, describes slide after slide and charges the JSON length of
 * each against one character budget. Describing a slide flattens its shape tree into one list,
 * with groups followed by their contents, and adds the layout's name and the speaker notes. The
 * template's description takes a separate path through the theme and the layouts. Measures come
 * out in points, and nothing here changes the presentation.
 */
import { cutText } from '../../../src/shared/cut-text.ts';
import type { XmlElement } from '../files/xml-tree.ts';
import { readChart } from './chart-data.ts';
import type { Presentation, Slide } from './presentation.ts';
import {
  boxOf,
  chartPartOf,
  nameElement,
  placeholderOf,
  shapeIdOf,
  shapesIn,
  shapeTree,
  tableOf,
  toPoints,
} from './shapes.ts';
import { readNotes } from './speaker-notes.ts';
import { readText, SCHEME_NAMES } from './text-body.ts';

const KINDS: Readonly<Record<string, string>> = {
  'p:sp': 'shape',
  'p:pic': 'picture',
  'p:cxnSp': 'connector',
  'p:graphicFrame': 'object',
  'p:grpSp': 'group',
};

interface ReadingRange {
  readonly from?: number | undefined;
  readonly to?: number | undefined;
  readonly maxChars: number;
}

/** Whole slides as far as the budget reaches; `nextSlide` is the position of the first that didn't fit. */
export function readSlides(presentation: Presentation, { from = 1, to, maxChars }: ReadingRange): object {
  // Positions count from 1 and `to` is included: from 2 to 4 slices the indexes 1, 2 and 3.
  const slides = presentation.slides();
  const asked = slides.slice(from - 1, to);
  const read: object[] = [];
  let left = maxChars;
  for (const [index, slide] of asked.entries()) {
    const told = describeSlide(presentation, slide, from + index);
    // With a budget of 1000 and slides of 600 and 500 characters, 400 is left after the first and
    // -100 after the second, so the second is dropped and `nextSlide` points to it.
    left -= JSON.stringify(told).length;
    // The first slide is kept even when it is too long, or a caller who goes on from `nextSlide`
    // would get nothing and stay where they are. It leaves the budget negative, so the next slide
    // ends the loop.
    if (left < 0 && index > 0) break;
    read.push(left < 0 ? shorten(told, maxChars) : told);
  }
  // These differ: a lone slide that was shortened has been read, so there is no `nextSlide`, yet
  // `complete` is false because the budget was overdrawn.
  const isComplete = read.length === asked.length;
  return {
    slideCount: slides.length,
    slides: read,
    complete: isComplete && left >= 0,
    ...(!isComplete && { nextSlide: from + read.length }),
  };
}

type DescribedSlide = ReturnType<typeof describeSlide>;

/** A slide that is longer than the whole budget: its texts share what there is. */
function shorten(slide: DescribedSlide, maxChars: number): object {
  // The one added to the shapes stands for the notes. With 1000 characters and 4 shapes each text
  // may keep 200; a shorter text stays whole and its unused rest isn't passed on. Positions, table
  // rows and chart data are dropped.
  const share = Math.floor(maxChars / (slide.shapes.length + 1));
  const cut = (text: string) => (text.length > share ? `${cutText(text, share)}…` : text);
  return {
    ...slide,
    cut: true,
    notes: cut(slide.notes),
    shapes: slide.shapes.map(({ shapeId, kind, text }) => ({ shapeId, kind, ...(text && { text: cut(text) }) })),
  };
}

function describeSlide(presentation: Presentation, slide: Slide, position: number) {
  const { parts } = presentation;
  const layout = parts.related(slide.part, 'slideLayout');
  return {
    position,
    slideId: slide.slideId,
    layout: (layout && parts.xml(layout).child('p:cSld')?.get('name')) ?? '',
    ...(slide.root.get('show') === '0' && { hidden: true }),
    shapes: shapesIn(shapeTree(slide.root)).flatMap((shape) => describeShape(presentation, slide, shape)),
    notes: readNotes(presentation, slide),
  };
}

/**
 * describeShape calls itself, so its result needs a declared type. The open index takes the facts
 * that only some shapes have, such as `rows` or `joins`.
 */
interface DescribedShape {
  readonly shapeId: number;
  readonly kind: string;
  readonly text?: string;
  readonly [more: string]: unknown;
}

/** A group, then what stands in it. */
function describeShape(presentation: Presentation, slide: Slide, shape: XmlElement): DescribedShape[] {
  const box = boxOf(presentation, slide.part, shape);
  const body = shape.child('p:txBody');
  const place = placeholderOf(shape);
  // Tables and charts both sit in a `p:graphicFrame`, which KINDS calls an object, so their
  // contents are tested before the element's name.
  const table = tableOf(shape);
  const chart = chartPartOf(presentation, slide.part, shape);
  const kind = (table && 'table') || (chart && 'chart') || KINDS[shape.name] || 'shape';
  const alt = nameElement(shape)?.get('descr');
  // Ids of the shapes that the connector's two ends are attached to. A loose end has no such
  // element, so the list can hold one id or none.
  const joined = [...shape.descendants('a:stCxn', 'a:endCxn')].map((link) => Number(link.get('id')));
  return [
    {
      shapeId: shapeIdOf(shape),
      kind,
      name: nameElement(shape)?.get('name') ?? '',
      ...(place && { place: place.get('type') ?? 'content' }),
      left: toPoints(box.left),
      top: toPoints(box.top),
      width: toPoints(box.width),
      height: toPoints(box.height),
      ...(body && { text: readText(body) }),
      ...(alt && { alt }),
      ...(table && { rows: readTable(table) }),
      ...(chart && { chart: chartFacts(presentation.parts.xml(chart)) }),
      ...(shape.name === 'p:cxnSp' && joined.length > 0 && { joins: joined }),
    },
    ...(shape.name === 'p:grpSp'
      ? shapesIn(shape).flatMap((inner) =>
          describeShape(presentation, slide, inner).map((told) => ({ ...told, inGroup: shapeIdOf(shape) })),
        )
      : []),
  ];
}

/**
 * Cells covered by a merged neighbour have elements of their own in the file and give a string
 * too, so a column keeps its index from row to row.
 */
export function readTable(table: XmlElement): string[][] {
  const named = (parent: XmlElement, wanted: string) => parent.elements.filter(({ name }) => name === wanted);
  return named(table, 'a:tr').map((row) =>
    named(row, 'a:tc').map((cell) => {
      const body = cell.child('a:txBody');
      return body ? readText(body) : '';
    }),
  );
}

function chartFacts(root: XmlElement): object {
  const { kind, title, categories, series } = readChart(root);
  return { kind, title, categories, series: series.map(({ name, values }) => ({ name, values })) };
}

/** The masters with their layouts, the theme's colours and fonts, and the slide's size in points. */
export function readTemplate(presentation: Presentation): object {
  const { parts, size } = presentation;
  const theme = presentation.theme().child('a:themeElements');
  const color = (name: string) => {
    // A theme colour holds one element. A system colour has a name in `val` and its actual colour
    // in `lastClr`, so `lastClr` is asked first: "windowText" with "000000" gives #000000.
    const [value] = theme?.child('a:clrScheme')?.child(`a:${name}`)?.elements ?? [];
    return `#${(value?.get('lastClr') ?? value?.get('val') ?? '').toUpperCase()}`;
  };
  const font = (which: string) => theme?.child('a:fontScheme')?.child(`a:${which}`)?.child('a:latin')?.get('typeface');
  return {
    slide: { width: toPoints(size.width), height: toPoints(size.height) },
    colors: Object.fromEntries(Object.entries(SCHEME_NAMES).map(([name, own]) => [name, color(own)])),
    fonts: { titles: font('majorFont'), texts: font('minorFont') },
    layouts: presentation.layouts().map(({ master, name, part }) => ({
      master,
      name,
      places: shapesIn(shapeTree(parts.xml(part))).flatMap((shape) => {
        const place = placeholderOf(shape);
        // Shapes that aren't places are the layout's decoration, which a slide can't fill.
        if (!place) return [];
        // With the layout itself as the part, a place that states no position gets it from the
        // master.
        const { left, top, width, height } = boxOf(presentation, part, shape);
        return [
          {
            place: place.get('type') ?? 'content',
            left: toPoints(left),
            top: toPoints(top),
            width: toPoints(width),
            height: toPoints(height),
          },
        ];
      }),
    })),
  };
}
