/*
 * Gives a .pptx as an ordered list of slides over the package's parts, and keeps the references
 * between those parts whole when slides are added, moved or deleted. The main part's tree is
 * changed in place, and callers save it through `parts`. A slide is known by its id in the slide
 * list, which leads through a relation to its part. The same slide may also be named by sections,
 * custom shows, links and its notes, so a change to the list has to be carried over to them.
 */
import { openParts, type PackageParts } from '../files/package-parts.ts';
import { type XmlElement, xml } from '../files/xml-tree.ts';
import { OperationFailure } from '../operation-failure.ts';

const MAIN = 'ppt/presentation.xml';
const SLIDE_TYPE = 'application/vnd.openxmlformats-officedocument.presentationml.slide+xml';
const TABLE_STYLES_TYPE = 'application/vnd.openxmlformats-officedocument.presentationml.tableStyles+xml';
/**
 * The lowest id that the format allows for a slide.
 */
const FIRST_SLIDE_ID = 256;

/**
 * Made anew from the list at each call. Keep the `slideId` across changes and not a position,
 * which a move or deletion shifts.
 */
export interface Slide {
  readonly slideId: number;
  /** The name of its part. */
  readonly part: string;
  readonly root: XmlElement;
}

export interface Layout {
  readonly master: string;
  /**
   * Layouts under different masters may share a name, so `master` is needed to tell them apart.
   */
  readonly name: string;
  readonly part: string;
}

/** An open .pptx: its slides in their order, which can be changed. */
export interface Presentation {
  readonly parts: PackageParts;
  /** In the file's own units, 12,700 to a point. */
  readonly size: { readonly width: number; readonly height: number };
  slides(): readonly Slide[];
  slide(slideId: number): Slide;
  layouts(): readonly Layout[];
  /** The positions count from 1. */
  addSlide(markup: string, layout: Layout, position: number): Slide;
  moveSlide(slideId: number, position: number): void;
  deleteSlide(slideId: number): void;
  /** Tables name their look by an id, which some programs know only in files with a list of such looks. */
  useTableStyle(id: string): void;
  /** The theme of the first master. */
  theme(): XmlElement;
  notesMaster(): string | null;
  /** Notes the master of the speaker's notes, which the file didn't have. */
  setNotesMaster(part: string): void;
}

export async function openPresentation(contents: Buffer): Promise<Presentation> {
  const parts = await openParts(contents, MAIN);
  const main = parts.xml(MAIN);
  // Looked up at each use, since a presentation without slides may lack the list. It is then
  // created, even if the caller only wanted to read.
  const list = () => main.child('p:sldIdLst') ?? addSlideList(main);
  // Relation ids count only within the part that holds them, so `from` has to be the part in which
  // the id was found.
  const partOf = (from: string, relationId: string | null) =>
    parts.relations(from).find(({ id }) => id === relationId)?.part ?? null;
  const idOf = (entry: XmlElement) => Number(entry.get('id'));

  const readSlide = (entry: XmlElement): Slide => {
    const part = partOf(MAIN, entry.get('r:id'));
    if (part === null) throw new Error('The file is damaged: a slide is missing.');
    return { slideId: idOf(entry), part, root: parts.xml(part) };
  };
  const entryOf = (slideId: number): XmlElement => {
    const entry = list().elements.find((one) => idOf(one) === slideId);
    // An `OperationFailure` carries its code into an edit's receipt, unlike the plain errors for
    // damaged files.
    if (!entry) throw new OperationFailure('not_found', `There is no slide ${slideId}.`);
    return entry;
  };

  function place(entry: XmlElement, position: number): void {
    // Taken out first, so the position counts among the other slides. Moving the first of four to
    // position 3 leaves three, and it goes before the last of them: it is then third. A position
    // past the end appends.
    entry.remove();
    const next = list().elements[position - 1];
    if (next) next.before(entry);
    else list().append(entry);
    // Comes last because the section is chosen by the entry's new neighbours.
    placeInSection(main, entry);
  }

  const size = main.child('p:sldSz');
  const presentation: Presentation = {
    parts,
    size: { width: Number(size?.get('cx') ?? 12_192_000), height: Number(size?.get('cy') ?? 6_858_000) },
    slides: () => list().elements.map(readSlide),
    slide: (slideId) => readSlide(entryOf(slideId)),
    layouts: () =>
      (main.child('p:sldMasterIdLst')?.elements ?? []).flatMap((entry) => {
        const masterPart = partOf(MAIN, entry.get('r:id'));
        if (masterPart === null) return [];
        const theme = parts.related(masterPart, 'theme');
        // A master has no name of its own here, so its theme's name serves, or `Master` if that is
        // absent or empty.
        const master = (theme && parts.xml(theme).get('name')) || 'Master';
        return (parts.xml(masterPart).child('p:sldLayoutIdLst')?.elements ?? []).flatMap((layout) => {
          const part = partOf(masterPart, layout.get('r:id'));
          return part === null ? [] : [{ master, name: parts.xml(part).child('p:cSld')?.get('name') ?? '', part }];
        });
      }),
    addSlide(markup, layout, position) {
      const part = parts.add('ppt/slides/slide', '.xml', SLIDE_TYPE, markup);
      parts.relate(part, 'slideLayout', layout.part);
      // Slides 256 to 259 give 260, and an empty list gives 255 + 1 = 256. The id depends only on
      // the list, so repeating the same operations on a new copy gives the same ids.
      const slideId = Math.max(FIRST_SLIDE_ID - 1, ...list().elements.map(idOf)) + 1;
      const entry = xml('<p:sldId/>')
        .set('id', slideId)
        .set('r:id', parts.relate(MAIN, 'slide', part));
      place(entry, position);
      return { slideId, part, root: parts.xml(part) };
    },
    moveSlide: (slideId, position) => place(entryOf(slideId), position),
    deleteSlide(slideId) {
      const entry = entryOf(slideId);
      // The part has to be found while the relation still exists, as it is removed below.
      const { part } = readSlide(entry);
      const relationId = entry.get('r:id') ?? '';
      entry.remove();
      // Own shows and sections name the slides that they hold.
      for (const shown of [...main.descendants('p:sld')]) if (shown.get('r:id') === relationId) shown.remove();
      // Sections go by the slide's id, whereas the shows above go by its relation. The matches are
      // copied into an array first because the loop removes elements from the tree it searches.
      for (const listed of [...main.descendants('p14:sldId')]) if (idOf(listed) === slideId) listed.remove();
      parts.unrelate(MAIN, relationId);
      // The entry is already gone, so `slides()` gives only the others. The slide's own notes
      // refer back to it, and that reference has to end too before the part can count as unused.
      for (const other of [...presentation.slides(), { part: parts.related(part, 'notesSlide') }]) {
        if (other.part !== null) unlink(parts, other.part, part);
      }
      parts.removeUnused(part);
    },
    useTableStyle(id) {
      // A file that has a list of table styles keeps it as it is.
      if (parts.related(MAIN, 'tableStyles') !== null) return;
      const markup = `<a:tblStyleLst xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" def="${id}"/>`;
      const part = parts.add('ppt/tableStyles', '.xml', TABLE_STYLES_TYPE, markup);
      parts.relate(MAIN, 'tableStyles', part);
    },
    theme() {
      const master = parts.related(MAIN, 'slideMaster');
      // The master's theme comes first; the main part's own is used only if there is no master.
      const theme = parts.related(master ?? MAIN, 'theme');
      if (theme === null) throw new Error('The file is damaged: it has no theme.');
      return parts.xml(theme);
    },
    notesMaster: () => parts.related(MAIN, 'notesMaster'),
    setNotesMaster(part) {
      const notes = xml('<p:notesMasterIdLst><p:notesMasterId/></p:notesMasterIdLst>');
      notes.child('p:notesMasterId')?.set('r:id', parts.relate(MAIN, 'notesMaster', part));
      // The format fixes the order of these lists: the one for notes follows the slide masters.
      // Call this only when `notesMaster()` gives null, or there would be two lists.
      main.child('p:sldMasterIdLst')?.after(notes);
    },
  };
  return presentation;
}

/** The order of what stands there is fixed. */
function addSlideList(main: XmlElement): XmlElement {
  const list = xml('<p:sldIdLst></p:sldIdLst>');
  // From the last to the first in the fixed order, so the first one found is the nearest before
  // the slide list. With both slide and notes masters present, the list goes after the notes
  // masters.
  const before = ['p:handoutMasterIdLst', 'p:notesMasterIdLst', 'p:sldMasterIdLst'].map((name) => main.child(name));
  const last = before.find((element) => element !== null);
  if (last) last.after(list);
  else main.prepend(list);
  return list;
}

/** A slide stands in the section of the slide before it. */
function placeInSection(main: XmlElement, entry: XmlElement): void {
  const id = entry.get('id') ?? '';
  const listed = [...main.descendants('p14:sldId')];
  // A file without sections stays without them.
  if (listed.length === 0) return;
  // On a move the slide is still listed in its old section, and it must not stand in two.
  for (const old of listed) if (old.get('id') === id) old.remove();
  const added = xml('<p14:sldId/>').set('id', id);
  const neighbour = (step: 1 | -1) => {
    const neighbourId = entry.sibling(step)?.get('id');
    return listed.find((one) => one.get('id') === neighbourId);
  };
  // The first slide has none before it and joins the section of the next: 259 moved ahead of 256
  // is listed just before 256. If neither neighbour is listed, the slide goes into no section.
  const previous = neighbour(-1);
  if (previous) previous.after(added);
  else neighbour(1)?.before(added);
}

/** Ends the links of one part to another. */
function unlink(parts: PackageParts, from: string, to: string): void {
  // Several relations may lead to the same part, so the search goes on after the first.
  for (const { id, part } of parts.relations(from)) {
    if (part !== to) continue;
    // The link elements go before their relation, because an `r:id` that leads nowhere makes the
    // file damaged. The linked text or shape itself stays.
    for (const link of [...parts.xml(from).descendants('a:hlinkClick', 'a:hlinkHover', 'a:hlinkMouseOver')]) {
      if (link.get('r:id') === id) link.remove();
    }
    parts.unrelate(from, id);
  }
}
