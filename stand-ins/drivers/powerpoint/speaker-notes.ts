/*
 * Reads and writes the speaker notes of a slide, which live in a part of their own tied to the
 * slide by relations. Reading follows that relation to the body placeholder and takes its text.
 * Writing goes the same way, and where the page or its body is absent it builds what is needed
 * first. New notes need a notes master and that needs a theme, so a first note can add three parts
 * to the presentation.
 */
import { type XmlElement, xml } from '../files/xml-tree.ts';
import type { Presentation, Slide } from './presentation.ts';
import { placeholderOf, shapesIn, shapeTree } from './shapes.ts';
import { readText, writeText } from './text-body.ts';

/**
 * Each new part is an XML document of its own, so its root has to declare the prefixes used
 * inside.
 */
const NAMESPACES =
  'xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships" xmlns:p="http://schemas.openxmlformats.org/presentationml/2006/main"';
const TYPE = 'application/vnd.openxmlformats-officedocument.presentationml';
const THEME_TYPE = 'application/vnd.openxmlformats-officedocument.theme+xml';

/**
 * `box` and `text` go in as markup, not as plain text. An empty `box` leaves the position to the
 * notes master.
 */
const place = (id: number, type: string, box: string, text = '') =>
  `<p:sp><p:nvSpPr><p:cNvPr id="${id}" name="${type === 'body' ? 'Заметки' : 'Образ слайда'} ${id}"/><p:cNvSpPr><a:spLocks noGrp="1"/></p:cNvSpPr><p:nvPr><p:ph type="${type}" idx="1"/></p:nvPr></p:nvSpPr><p:spPr>${box}</p:spPr>${text}</p:sp>`;
/**
 * The tree itself takes id 1, so the places on it start at 2.
 */
const page = (places: string) =>
  `<p:cSld><p:spTree><p:nvGrpSpPr><p:cNvPr id="1" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr/>${places}</p:spTree></p:cSld>`;
/**
 * The schema asks for at least one paragraph, even without text.
 */
const EMPTY_TEXT = '<p:txBody><a:bodyPr/><a:lstStyle/><a:p></a:p></p:txBody>';

/**
 * Null both when there is no notes page and when its page has no body; addNotes tells the two
 * apart.
 */
function notesText({ parts }: Presentation, slide: Slide): XmlElement | null {
  const part = parts.related(slide.part, 'notesSlide');
  if (part === null) return null;
  const shapes = shapesIn(shapeTree(parts.xml(part)));
  return shapes.find((shape) => placeholderOf(shape)?.get('type') === 'body')?.child('p:txBody') ?? null;
}

export function readNotes(presentation: Presentation, slide: Slide): string {
  const body = notesText(presentation, slide);
  return body ? readText(body) : '';
}

/**
 * An empty text also creates the notes page if there is none.
 */
export function writeNotes(presentation: Presentation, slide: Slide, text: string): void {
  writeText(notesText(presentation, slide) ?? addNotes(presentation, slide), text);
}

function addNotes(presentation: Presentation, slide: Slide): XmlElement {
  const { parts } = presentation;
  const existing = parts.related(slide.part, 'notesSlide');
  if (existing !== null) {
    // The page exists but has lost its body, so one is added there and the rest of the page stays.
    const added = xml(place(99, 'body', '', EMPTY_TEXT));
    shapeTree(parts.xml(existing)).append(added);
    return added.child('p:txBody') ?? added;
  }
  const markup = `<p:notes ${NAMESPACES}>${page(place(2, 'sldImg', '') + place(3, 'body', '', EMPTY_TEXT))}<p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr></p:notes>`;
  // Relations need the part's name, so the part is added before it is related.
  const part = parts.add('ppt/notesSlides/notesSlide', '.xml', `${TYPE}.notesSlide+xml`, markup);
  parts.relate(part, 'notesMaster', presentation.notesMaster() ?? addNotesMaster(presentation));
  parts.relate(part, 'slide', slide.part);
  // The link goes both ways. notesText follows this direction, so it must be in place before the
  // body is looked up below.
  parts.relate(slide.part, 'notesSlide', part);
  const body = notesText(presentation, slide);
  if (!body) throw new Error('New notes have no text');
  return body;
}

/** Notes need a master, which has a theme of its own. */
function addNotesMaster(presentation: Presentation): string {
  const { parts } = presentation;
  const box = (top: number, height: number) =>
    `<a:xfrm><a:off x="685800" y="${top}"/><a:ext cx="5486400" cy="${height}"/></a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom>`;
  // In points, the slide's image runs from 90 to 333 and the notes from 346.5 to 630, both 54 from
  // the left and 432 wide.
  const places =
    place(2, 'sldImg', box(1_143_000, 3_086_100)) + place(3, 'body', box(4_400_550, 3_600_450), EMPTY_TEXT);
  const colors =
    '<p:clrMap bg1="lt1" tx1="dk1" bg2="lt2" tx2="dk2" accent1="accent1" accent2="accent2" accent3="accent3" accent4="accent4" accent5="accent5" accent6="accent6" hlink="hlink" folHlink="folHlink"/>';
  const markup = `<p:notesMaster ${NAMESPACES}>${page(places)}${colors}</p:notesMaster>`;
  const master = parts.add('ppt/notesMasters/notesMaster', '.xml', `${TYPE}.notesMaster+xml`, markup);
  const theme = presentation.theme();
  // The presentation's theme is written out and added as a new part, so the two can change
  // independently.
  parts.relate(master, 'theme', parts.add('ppt/theme/theme', '.xml', THEME_TYPE, theme.toString()));
  // addNotes asks the presentation for its notes master before making one, so the new master has
  // to be registered there.
  presentation.setNotesMaster(master);
  return master;
}
