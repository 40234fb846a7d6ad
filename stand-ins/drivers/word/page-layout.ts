/*
 * Builds the HTML, paper size, margins and running header and footer from which a Word document is
 * printed. For the body, the header, the footer and each footnote, layOut walks the XML once from
 * start to end and returns a string. That walk carries state: list counts, open comments, open
 * fields and the number of footnote references. Elements must therefore be visited once and in
 * document order. Pictures are loaded before the walk, because the walk itself is synchronous.
 */
import { extname } from 'node:path';
import { escapeHtml } from '../../../src/shared/escape-html.ts';
import type { XmlElement } from '../files/xml-tree.ts';
import { isOn, textOfNode } from './document-text.ts';
import { countListItems } from './list-labels.ts';
import { cellCss, paragraphCss, points, textCss } from './look-css.ts';
import { StyleSheet } from './styles.ts';
import type { WordPackage } from './word-package.ts';

const PICTURE_TYPES: Readonly<Record<string, string>> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.bmp': 'image/bmp',
  '.svg': 'image/svg+xml',
};
/**
 * A picture 952500 EMU wide becomes 100 pixels.
 */
const EMU_PER_PIXEL = 9525;
const TWIPS_PER_INCH = 1440;
/**
 * The values are class names that Chromium looks for in header and footer templates.
 */
const PAGE_FIELDS: Readonly<Record<string, string>> = { PAGE: 'pageNumber', NUMPAGES: 'totalPages' };

const RULES = `
  body { margin: 0 }
  p { margin: 0; min-height: 1em; white-space: pre-wrap; overflow-wrap: anywhere }
  table { border-collapse: collapse }
  td { padding-top: 0; padding-bottom: 0 }
  ins { color: #1a6b2d; text-decoration: underline }
  del { color: #b3261e; text-decoration: line-through }
  mark { background: #fdebb8 }
  aside { margin: 2pt 0 6pt 12pt; padding-left: 6pt; border-left: 2pt solid #e0b341; font: 8.5pt sans-serif }
  footer { margin-top: 16pt; padding-top: 4pt; border-top: 0.5pt solid #000 }
`;

/** A document as a page for Chromium to print: with pending changes and comments, as long as there are any. */
export async function pageLayout(document: WordPackage) {
  const { root } = document;
  // The last section's size, margins, header and footer are used for all pages.
  const section = [...root.descendants('w:sectPr')].at(-1);
  const inches = (twips: string | number) => `${Number(twips) / TWIPS_PER_INCH}in`;
  // The standard sizes passed in below, 11906 by 16838 twips, are A4: about 8.27in by 11.69in.
  const size = (attribute: string, standard: number) => inches(section?.child('w:pgSz')?.get(attribute) ?? standard);
  const side = (name: string) => inches(section?.child('w:pgMar')?.get(`w:${name}`) ?? 1134);
  const margin = { top: side('top'), right: side('right'), bottom: side('bottom'), left: side('left') };
  const band = (name: string) => bandTemplate(document, section, name, margin);
  const body = root.child('w:body');
  const html = `<!doctype html><meta charset="utf-8"><style>${RULES}</style>${body ? await layOut(document, document.main, body) : ''}${await notes(document)}`;
  return {
    html,
    width: size('w:w', 11906),
    height: size('w:h', 16838),
    margin,
    displayHeaderFooter: true,
    headerTemplate: await band('header'),
    footerTemplate: await band('footer'),
  };
}

type Margin = { readonly left: string; readonly right: string };

/** What stands above or below the text of each page. */
async function bandTemplate(document: WordPackage, section: XmlElement | undefined, name: string, margin: Margin) {
  const references = section?.elements.filter((one) => one.name === `w:${name}Reference`) ?? [];
  // Just the default header or footer is used; those for first or even pages are passed over.
  // Without one, the id is undefined and the band stays empty.
  const id = references.find((one) => one.get('w:type') === 'default')?.get('r:id');
  const part = document.parts.relations(document.main).find((relation) => relation.id === id)?.part;
  const content = part ? await layOut(document, part, document.parts.xml(part)) : '';
  // Chromium doesn't apply the page's styles to these templates, so the rules are repeated here. A
  // template also spans the whole sheet, which is why the side margins are set again.
  return `<style>${RULES}</style><div style="width:100%;margin:0 ${margin.right} 0 ${margin.left}">${content}</div>`;
}

async function notes(document: WordPackage): Promise<string> {
  const part = document.parts.related(document.main, 'footnotes');
  // Those with a type only draw the line above the others.
  const written = part ? document.parts.xml(part).elements.filter((note) => note.get('w:type') === null) : [];
  if (!part || written.length === 0) return '';
  // A note's number is its place among the notes kept, from 1, and not its w:id.
  const texts = await Promise.all(written.map((note, index) => layOut(document, part, note, index + 1)));
  return `<footer>${texts.join('')}</footer>`;
}

/**
 * Relation ids hold for one part alone, so the body and a header each need their own map. The
 * bytes go in as data URLs, so the HTML refers to no other files. Pictures of a type that isn't
 * listed are left out.
 */
async function picturesOf(document: WordPackage, part: string): Promise<ReadonlyMap<string, string>> {
  const pictures = new Map<string, string>();
  for (const { id, part: picture } of document.parts.relations(part)) {
    const type = picture && PICTURE_TYPES[extname(picture).toLowerCase()];
    const bytes = type ? await document.parts.bytes(picture) : null;
    if (bytes) pictures.set(id, `data:${type};base64,${bytes.toString('base64')}`);
  }
  return pictures;
}

/** Lays out whatever paragraphs and tables an element holds: the body, a header, or a footnote with its number. */
async function layOut(document: WordPackage, part: string, holder: XmlElement, noteNumber = 0): Promise<string> {
  const styles = new StyleSheet(document);
  const pictures = await picturesOf(document, part);
  const comments = new Map(document.related('comments')?.elements.map((one) => [one.get('w:id') ?? '', one]));
  // Made anew for each call, so the lists in a header don't move the numbers in the body.
  const labelOf = countListItems(document, styles);
  // Kept across paragraphs: a comment that opens in one and closes in a later one marks the text
  // of both.
  const openComments = new Set<string>();
  /** Fields that are open: what the innermost says, and whether its result has begun. */
  const fields: { code: string; isResult: boolean }[] = [];
  let noteCount = 0;
  /** Chromium counts pages only above and below the text. */
  const countsPages = holder.name === 'w:hdr' || holder.name === 'w:ftr';
  // Null in the body and in footnotes, where a page field shows the result that Word saved last.
  const pageField = (code: string) => (countsPages ? pageCounter(code) : null);

  // Wrappers such as content controls and tracked blocks are looked through; elements of unknown
  // kind are dropped with all they hold.
  const blocks = (element: XmlElement): string =>
    element.elements
      .map((block) => {
        if (block.name === 'w:p') return paragraph(block);
        if (block.name === 'w:tbl') return table(block);
        return /^w:(sdt|sdtContent|customXml|ins|del|moveTo|moveFrom)$/.test(block.name) ? blocks(block) : '';
      })
      .join('');

  function paragraph(element: XmlElement): string {
    const text = marker(element) + inline(element, element);
    // A comment is printed below the paragraph that holds its reference, not where its range
    // starts. A reference without a matching comment adds nothing.
    const mentioned = [...element.descendants('w:commentReference')].map((one) => comments.get(one.get('w:id') ?? ''));
    const asides = mentioned.map((comment) =>
      comment ? `<aside><b>${escapeHtml(comment.get('w:author') ?? '')}:</b> ${escapeHtml(comment.text)}</aside>` : '',
    );
    return `<p style="${escapeHtml(paragraphCss(document, styles, element))}">${text}</p>${asides.join('')}`;
  }

  /** The number or the bullet of a list's item. */
  function marker(element: XmlElement): string {
    const label = labelOf(element);
    if (!label) return '';
    // The label fills the hanging indent, so the text after it lines up with the lines below: 360
    // twips give 18pt. The text-indent of 0 is needed because the span would otherwise inherit the
    // paragraph's negative one.
    const width = points(label.level.child('w:pPr')?.child('w:ind')?.get('w:hanging') ?? 360);
    // The label looks like the paragraph's end mark, not like the first run.
    const look = textCss(styles, element, element.child('w:pPr')?.child('w:rPr') ?? null);
    return `<span style="${escapeHtml(look)};display:inline-block;min-width:${width};text-indent:0">${escapeHtml(label.text)}</span>`;
  }

  // Owner stays the paragraph however deep the wrappers go, since a run takes its styles from it.
  function inline(element: XmlElement, owner: XmlElement): string {
    return element.elements
      .map((child) => {
        const id = child.get('w:id') ?? '';
        // The siblings are mapped in order, so runs after this element count as commented until
        // the matching end is met.
        if (child.name === 'w:commentRangeStart') openComments.add(id);
        if (child.name === 'w:commentRangeEnd') openComments.delete(id);
        if (child.name === 'w:r') return run(child, owner);
        if (child.name === 'w:ins' || child.name === 'w:moveTo') return `<ins>${inline(child, owner)}</ins>`;
        if (child.name === 'w:del' || child.name === 'w:moveFrom') return `<del>${inline(child, owner)}</del>`;
        if (child.name === 'w:fldSimple') return pageField(child.get('w:instr') ?? '') ?? inline(child, owner);
        return /^w:(hyperlink|smartTag|customXml|dir|bdo|sdt|sdtContent)$/.test(child.name) ? inline(child, owner) : '';
      })
      .join('');
  }

  function run(element: XmlElement, owner: XmlElement): string {
    const properties = element.child('w:rPr');
    if (isOn(properties?.child('w:vanish') ?? null)) return '';
    const content = element.elements.map(node).join('');
    // A run that held nothing but field marks or instructions leaves no empty span behind.
    if (!content) return '';
    const text = `<span style="${escapeHtml(textCss(styles, owner, properties))}">${content}</span>`;
    return openComments.size > 0 ? `<mark>${text}</mark>` : text;
  }

  // A field's parts are spread over several runs, hence the shared stack. For a PAGE field in a
  // footer, "begin" pushes an entry, the instruction text fills its code, the saved number is
  // skipped and "end" puts out the page counter. For a DATE field the saved text is shown and
  // "end" adds nothing.
  function node(element: XmlElement): string {
    const field = fields.at(-1);
    if (element.name === 'w:fldChar') {
      const type = element.get('w:fldCharType');
      if (type === 'begin') fields.push({ code: '', isResult: false });
      if (type === 'separate' && field) field.isResult = true;
      return (type === 'end' && pageField(fields.pop()?.code ?? '')) || '';
    }
    if (element.name === 'w:instrText' && field) field.code += element.text;
    // Hides what stands before the result, and also the saved result of a field that a page
    // counter replaces.
    if (field && (!field.isResult || pageField(field.code) !== null)) return '';
    switch (element.name) {
      case 'w:t':
      case 'w:delText':
        return escapeHtml(textOfNode(element));
      case 'w:tab':
        return '\t';
      case 'w:br':
        return element.get('w:type') === 'page' ? '<span style="display:block;break-after:page"></span>' : '<br>';
      case 'w:noBreakHyphen':
        return '\u2011';
      case 'w:footnoteReference':
        // References are numbered as they are met, so one visited twice would shift all later
        // ones.
        noteCount += 1;
        return String(noteCount);
      case 'w:footnoteRef':
        return String(noteNumber);
      default:
        return textBox(element) || picture(element);
    }
  }

  function textBox(element: XmlElement): string {
    // Just the first box is taken, since Word may store the same box a second time as a fallback.
    const box = element.descendants('w:txbxContent').next().value;
    // The lines go through inline and not paragraph: a p element inside the outer one would make
    // the HTML parser close the outer one early.
    const lines = [...(box?.descendants('w:p') ?? [])].map((line) => inline(line, line));
    return lines.length > 0 ? `<span style="display:inline-block">${lines.join('<br>')}</span>` : '';
  }

  function picture(element: XmlElement): string {
    // Drawings name their picture with r:embed, older VML ones with r:id.
    const blip = element.descendants('a:blip', 'v:imagedata').next().value;
    const source = pictures.get(blip?.get('r:embed') ?? blip?.get('r:id') ?? '');
    if (!source) return '';
    const extent = element.descendants('wp:extent').next().value;
    const width = Number(extent?.get('cx') ?? 0) / EMU_PER_PIXEL;
    // Without a known width the picture keeps its natural size, but is never wider than its
    // container.
    return `<img src="${source}" style="max-width:100%${width > 0 ? `;width:${width}px` : ''}">`;
  }

  function table(element: XmlElement): string {
    const columns = element.child('w:tblGrid')?.elements.map((column) => Number(column.get('w:w') ?? 0)) ?? [];
    // The search also finds the rows of tables nested in cells; those belong to their own table
    // and are drawn with it.
    const rows = [...element.descendants('w:tr')].filter((row) => closestTable(row) === element).map(cellsOf);
    const written = rows.map((cells, at) => {
      // Continued cells are not drawn, as the cell that begins the merge covers them through its
      // rowspan.
      const shown = cells.filter(({ merge }) => merge !== 'continue');
      const drawn = shown.map(({ cell, column, span }) => {
        // Looks for the first lower row that doesn't continue the merge in this column. With five
        // rows and a merge from row 1 through row 3, counted from 0, the index is 2 and the height
        // 3. When no row ends it, the cell reaches the table's last row.
        const below = rows
          .slice(at + 1)
          .findIndex((row) => !row.some((one) => one.column === column && one.merge === 'continue'));
        const height = below < 0 ? rows.length - at : below + 1;
        return `<td colspan="${span}" rowspan="${height}" style="${escapeHtml(cellCss(styles, element, cell))}">${blocks(cell)}</td>`;
      });
      return `<tr>${drawn.join('')}</tr>`;
    });
    const widths = columns.map((width) => `<col style="width:${points(width)}">`);
    return `<table><colgroup>${widths.join('')}</colgroup>${written.join('')}</table>`;
  }

  return blocks(holder);
}

function closestTable(element: XmlElement): XmlElement | null {
  let { parent } = element;
  while (parent && parent.name !== 'w:tbl') parent = parent.parent;
  return parent;
}

/** The cells of a row with the columns in which they begin. */
export function cellsOf(row: XmlElement) {
  let column = 0;
  return cellsWithin(row).map((cell) => {
    const properties = cell.child('w:tcPr');
    // A span that is missing, zero or not a number counts as 1, so the column always moves on.
    // Cells with spans of 2 and 1 begin in columns 0 and 2.
    const span = Math.max(1, Number(properties?.child('w:gridSpan')?.get('w:val') ?? 1) || 1);
    const merged = properties?.child('w:vMerge');
    // A w:vMerge without a value continues the cell above; null means that the cell isn't merged.
    const merge = merged ? (merged.get('w:val') ?? 'continue') : null;
    const place = { cell, column, span, merge };
    column += span;
    return place;
  });
}

const CELL_HOLDERS = new Set(['w:sdt', 'w:sdtContent', 'w:customXml']);

/** A template's field may hold a whole cell. */
const cellsWithin = (holder: XmlElement): XmlElement[] =>
  holder.elements.flatMap((element) => {
    // Stops at the cell, so the cells of a table nested in it don't count as this row's.
    if (element.name === 'w:tc') return [element];
    return CELL_HOLDERS.has(element.name) ? cellsWithin(element) : [];
  });

/** Chromium fills these in as it prints; null for every other field, whose last result is shown. */
function pageCounter(code: string): string | null {
  // Just the first word decides, whatever its case: " page \* MERGEFORMAT " is looked up as PAGE.
  const name = PAGE_FIELDS[code.trim().split(/\s/)[0]?.toUpperCase() ?? ''];
  return name ? `<span class="${name}"></span>` : null;
}
