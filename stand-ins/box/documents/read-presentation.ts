/*
 * Reads a presentation into blocks, slide by slide: a heading with the slide's number and title,
 * then the texts and tables of its shapes, then the speaker notes. Groups are flattened first, so
 * a title or table inside one is found like any other. The title goes into the heading and is left
 * out of the texts.
 */
import type { XmlElement } from '../../drivers/files/xml-tree.ts';
import { openPresentation, type Presentation, type Slide } from '../../drivers/powerpoint/presentation.ts';
import { readTable } from '../../drivers/powerpoint/read-slides.ts';
import { placeholderOf, shapesIn, shapeTree, tableOf } from '../../drivers/powerpoint/shapes.ts';
import { readNotes } from '../../drivers/powerpoint/speaker-notes.ts';
import { readText } from '../../drivers/powerpoint/text-body.ts';
import { type Block, type ReadBlocks, tableBlock, textBlock } from './document-blocks.ts';
import { readOfficeFile } from './office-file.ts';

const LONGEST_XML_BYTES = 32 * 1024 * 1024;

/** Each slide is a section, named by its title. */
export const readPresentation: ReadBlocks = (bytes) =>
  readOfficeFile(bytes, LONGEST_XML_BYTES, async (contents) => {
    const presentation = await openPresentation(contents);
    return presentation.slides().flatMap((slide, index) => readSlide(presentation, slide, index + 1));
  });

function readSlide(presentation: Presentation, slide: Slide, number: number): Block[] {
  const shapes = shapesIn(shapeTree(slide.root)).flatMap(ungrouped);
  const title = shapes.find((shape) => /^(?:title|ctrTitle)$/.test(placeholderOf(shape)?.get('type') ?? ''));
  // A title may be broken over lines, but the heading is one line, so each run of blanks becomes a
  // single one.
  const named = (title && textOf(title).replace(/\s+/g, ' ').trim()) || '';
  const notes = readNotes(presentation, slide);
  const texts = [
    ...shapes.filter((shape) => shape !== title).flatMap(blocksOfShape),
    ...(notes.trim() ? textBlock([{ text: `Заметки: ${notes}` }]) : []),
  ];
  // A picture alone says nothing.
  if (!named && texts.length === 0) return [];
  // A skipped slide still counts: when the second says nothing, «Слайд 3» follows «Слайд 1».
  // Without a title the number stands alone.
  return [{ kind: 'heading', level: 1, text: `Слайд ${number}${named && `. ${named}`}` }, ...texts];
}

const ungrouped = (shape: XmlElement): XmlElement[] =>
  shape.name === 'p:grpSp' ? shapesIn(shape).flatMap(ungrouped) : [shape];

const textOf = (shape: XmlElement) => {
  const body = shape.child('p:txBody');
  return body ? readText(body) : '';
};

function blocksOfShape(shape: XmlElement): Block[] {
  const table = tableOf(shape);
  // A shape with a table gives only that; the others give a block for each line of their text.
  if (table) return tableBlock(null, readTable(table));
  return textOf(shape)
    .split('\n')
    .flatMap((line) => textBlock([{ text: line }]));
}
