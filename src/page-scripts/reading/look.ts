/*
 * Writes what is on the screen as text within a limit of characters. One scan feeds the links,
 * closed blocks and grids; the stream of the scan is then turned into entries, and fitLines
 * shortens or drops them to fit the room that the lines around them leave. With a dialog open, its
 * content takes the place of the page, and what lies under it is only counted. References are
 * handed out while the entries are built, so the order of the steps decides the numbers.
 */
import { pageScroller } from '../../cursor/choreography/scrollers.ts';
import type { PageField } from '../commands/reading-commands.ts';
import { shortText } from '../seeing/clean-text.ts';
import { kindOf } from './element-kinds.ts';
import { nameOf, shownText, titleOf } from './element-names.ts';
import { refOf } from './element-numbers.ts';
import { fitLines, type LookBlock, type LookEntry, TokenMarks } from './fit-lines.ts';
import { blockName, closedBlocks, pressable, toggleRef } from './hidden-blocks.ts';
import { findGrids, type IconGrid } from './icon-grids.ts';
import { addressOf, isFootnote, isLink, listLinks } from './page-links.ts';
import { type ProfiledPage, profileOf } from './page-profile.ts';
import { type PageScan, scanPage } from './page-scan.ts';
import { selectionLine } from './page-selection.ts';
import { isBoxOnScreen, isOnScreen } from './shown-elements.ts';
import { cellsIn, pictureIn } from './table-rows.ts';
import { blockOf, cellAt, ROWS, TABLES } from './text-blocks.ts';

export interface LookOptions {
  readonly fields?: readonly PageField[];
  readonly max?: number;
}

const MAX_CHARS = 1500;
const HEADING_CHARS = 120;
const DIALOG_CHARS = 50;
const CLOSED_BLOCKS = 4;
/** What is said of lines that had to go. */
const NOTES_CHARS = 50;

/** What a person sees on the screen now: of the page, or of the dialog over it. */
export function look({ fields = [], max = 0 }: LookOptions): string {
  const scan = scanPage({ texts: 'screen', fields });
  const page: ProfiledPage = {
    scan,
    fields,
    links: listLinks(scan),
    closed: closedBlocks(scan),
    grids: findGrids(scan),
  };
  const dialog = scan.dialogs.at(-1) ?? null;
  const head = [
    `профиль: ${profileOf(page)}`,
    dialog ? `— окно «${shortText(titleOf(dialog) || nameOf(dialog), DIALOG_CHARS)}» (поверх страницы) —` : placeLine(),
  ];
  const selection = selectionLine();
  // Takes the way of naming a toggle as a parameter because the lines are made twice: with the
  // fixed text b000 to measure them, and with toggleRef after the entries have been numbered.
  const closed = (refOfToggle: (toggle: Element) => string) => (dialog ? [] : closedLines(page, refOfToggle));
  const rest = [...foreignLines(scan), dialog ? underDialog(page, dialog) : offScreen(page)];
  // The numbers follow the page from top to bottom: those below the text are given last.
  const around = [...head, ...selection, ...closed(() => 'b000'), ...rest].join('\n').length + NOTES_CHARS;
  // The same marks go into the entries and into fitLines, so they must not be made anew between
  // the two.
  const marks = new TokenMarks();
  // If the other lines take 400 characters, a max of 900 leaves 500. A very small max makes the
  // room negative, and fitLines has to cope with that.
  const room = (max > 0 ? max : MAX_CHARS) - around;
  const { lines, dropped, level } = fitLines(entriesOf(page, dialog, marks), marks, room);
  const shown = [...head, lines.join('\n'), ...selection];
  if (dropped > 0) shown.push(`… ещё ${dropped} строк на экране`);
  return [...shown, ...closed(toggleRef), ...rest].join('\n') + (level > 0 && !dialog ? ' (на экране ужато)' : '');
}

function placeLine(): string {
  const { scrollHeight, scrollTop, clientHeight } = pageScroller();
  const screen = clientHeight || innerHeight;
  // A page of 3300 pixels on a screen of 720 has 5 screens, as a part counts as one; scrolled by
  // 1440 it stands at screen 3. A page without height still has one.
  const screens = Math.max(1, Math.ceil(scrollHeight / screen));
  return `— экран ${Math.floor(scrollTop / screen) + 1} из ${screens} —`;
}

function entriesOf({ scan, grids }: ProfiledPage, dialog: Element | null, marks: TokenMarks): LookEntry[] {
  const entries: LookEntry[] = [];
  const tables = new Map(scan.tables.map((table) => [table.element as Element, table]));
  const gridOf = new Map(grids.flatMap((grid) => grid.cells.map(({ element }) => [element, grid] as const)));
  // Fields, grids and tables already told: each is met again through its other elements but
  // written once.
  const written = new Set<PageField | IconGrid | Element>();
  let heading: Element | null = null;
  // The entry is pushed when its block begins and filled afterwards through this reference, which
  // keeps the entries in page order.
  let block: { at: Element | null; cell: Element | null; entry: LookBlock } | null = null;

  // Has to run before another line or block starts and once after the loop; otherwise pictures in
  // the last cells of a table row would be lost.
  const endBlock = () => {
    if (block?.cell) block.entry.parts.push(...picturesAfter(block.cell));
    block = null;
  };
  const writeLine = (text: string) => {
    endBlock();
    entries.push({ kind: 'line', text });
  };
  const announceTable = (node: Node) => {
    if (tables.size === 0) return;
    let at = node.parentElement?.closest(TABLES);
    // A table that the scan does not list, such as one used for layout, is passed over in favour
    // of a listed one around it.
    while (at && !tables.has(at)) at = at.parentElement?.closest(TABLES);
    const table = at && tables.get(at);
    if (!table || written.has(table.element)) return;
    written.add(table.element);
    writeLine(`[${refOf(table.element, 't')} таблица ${table.rows}×${table.cols}]`);
  };

  for (const item of scan.stream) {
    if (item.type === 'image') continue;
    const { context } = item;
    if (context.hidden || (dialog && context.dialog !== dialog)) continue;
    const node = item.type === 'text' ? item.node : item.element;
    if (item.type === 'heading') {
      // Skipped before it is remembered: a heading off the screen must not swallow the items
      // inside it.
      if (!dialog && !isBoxOnScreen(context.box)) continue;
      heading = item.element;
      writeLine(`${'#'.repeat(Math.min(item.level, 3))} ${shortText(shownText(heading), HEADING_CHARS)}`);
      continue;
    }
    // The line of the heading already has this text, so links and words within it are not told
    // again.
    if (heading?.contains(node)) continue;
    // Texts are not tested here, because the scan was asked for those of the screen only.
    if (!dialog && item.type === 'element' && !isBoxOnScreen(context.box)) continue;

    let part: LookBlock['parts'][number];
    if (item.type === 'text') part = { kind: 'text', text: marks.plain(item.data) };
    else {
      if (item.field) {
        if (written.has(item.field)) continue;
        written.add(item.field);
      }
      const grid = gridOf.get(item.element);
      // The first cell met writes the line for the whole grid, and the others are passed over.
      if (grid) {
        if (!written.has(grid)) writeLine(gridLine(grid));
        written.add(grid);
        continue;
      }
      const name = item.field ? '' : nameOf(item.element);
      // Decided before mark is called, so links that are left out leave no token behind.
      if (isLink(item) && (isFootnote(item.element, name) || isContentsLink(item.element))) continue;
      part = { kind: 'token', text: marks.mark(item, name) };
    }
    // Comes before the block is opened, since the line of the table closes the block that is
    // current.
    announceTable(node);
    const at = blockOf(node);
    const cell = cellAt(node);
    if (!block || block.at !== at) {
      endBlock();
      // A row may begin with empty cells or come into view in the middle; the cells before this
      // one still get their separators.
      block = { at, cell, entry: { kind: 'block', parts: cell ? cellsPassed(null, cell) : [] } };
      entries.push(block.entry);
    } else if (block.cell !== cell) {
      block.entry.parts.push(...(cell ? cellsPassed(block.cell, cell) : []));
      block.cell = cell;
    }
    block.entry.parts.push(part);
  }
  endBlock();
  return entries;
}

const END_OF_CELL = { kind: 'cell', text: ' | ' } as const;

/** From one cell of a row, or its first, to another: what stands in its column must be found there. */
function cellsPassed(from: Element | null, to: Element): LookBlock['parts'] {
  const cells = drawnCells(to);
  // From A to D in a row A B C D this takes A, B and C. A was already told and gives only its
  // separator; B and C give a picture, if one stands alone there, and a separator each.
  const passed = cells.slice(from ? cells.indexOf(from) : 0, cells.indexOf(to));
  return passed.flatMap((cell) => (cell === from ? [END_OF_CELL] : [...pictureAlone(cell), END_OF_CELL]));
}

/** The pictures that stand alone in the cells behind the last one that was told. */
function picturesAfter(last: Element): LookBlock['parts'] {
  const cells = drawnCells(last);
  const parts = cells.slice(cells.indexOf(last) + 1).flatMap((cell) => [END_OF_CELL, ...pictureAlone(cell)]);
  // Cuts after the last picture, so empty cells at the end leave no separators. Without a picture
  // the index is -1 and nothing is returned.
  return parts.slice(0, parts.findLastIndex(({ kind }) => kind === 'text') + 1);
}

function drawnCells(cell: Element): Element[] {
  const row = cell.closest(ROWS);
  // The asked cell is kept even if it has no box, as the callers look up its position in this
  // list.
  return row ? cellsIn(row).filter((each) => each === cell || each.getClientRects().length > 0) : [];
}

function pictureAlone(cell: Element): LookBlock['parts'] {
  const text = shownText(cell) ? '' : pictureIn(cell);
  return text ? [{ kind: 'text', text }] : [];
}

/** It leads to a place in the page. Those that lead to a field say what is wrong with it. */
function isContentsLink(link: Element): boolean {
  const address = addressOf(link);
  if (address?.junk !== 'якорь') return false;
  const target = document.getElementById((link as HTMLAnchorElement).hash.slice(1));
  // A link whose target does not exist is left out as well.
  return !target || kindOf(target) !== 'f';
}

function gridLine({ host, rows, cols, cells, tag }: IconGrid): string {
  const ref = refOf(host, 't');
  return `[${ref} сетка ${rows}×${cols} (${cells.length} ${tag}) → table{n:"${ref}"}]`;
}

function closedLines({ closed }: ProfiledPage, refOfToggle: (toggle: Element) => string): string[] {
  // A block is told only if the thing to press is on the screen itself; the others are left to the
  // count in the profile.
  return closed
    .filter((block) => block.isWorthTelling && block.toggle && isOnScreen(pressable(block.toggle)))
    .slice(0, CLOSED_BLOCKS)
    .map(({ root, toggle, links, elements }) => {
      const what = links > 0 ? `${links} ссылок` : `${elements.length} элементов`;
      return `свёрнуто: «${blockName(root)}» ${what} → ${refOfToggle(toggle!)}`;
    });
}

function foreignLines({ foreign, canvas }: PageScan): string[] {
  return [
    ...foreign
      .filter(({ element }) => isOnScreen(element))
      .map(({ host }) => `фрейм с другого сайта (${host}) — не читается`),
    ...(canvas && isOnScreen(canvas.element)
      ? [`canvas ${canvas.width}×${canvas.height} — содержимое только картинкой`]
      : []),
  ];
}

function underDialog({ scan, fields }: ProfiledPage, dialog: Element): string {
  // Links are counted from the scan, but fields by the dlg flag that came with them from the
  // caller.
  const links = scan.elements.filter(
    (entry) => isLink(entry) && !entry.context.hidden && entry.context.dialog !== dialog,
  );
  return `под окном: ссылок ${links.length}, полей ${fields.filter(({ dlg }) => !dlg).length}`;
}

function offScreen({ links }: ProfiledPage): string {
  const away = links.own.filter(({ entry }) => !isBoxOnScreen(entry.context.box)).length;
  return `вне экрана: ссылок ${away}${away > 0 ? ' → links' : ''} · текст страницы ~${textLength()} симв.`;
}

function textLength(): number {
  const body = document.body ?? document.documentElement;
  const lengthOf = (element: Element) => element.textContent.length;
  const code = Array.from(body.querySelectorAll('script, style, noscript, template'), lengthOf);
  // textContent also includes code that nobody reads: a body of 5000 characters with scripts of
  // 1200 and 300 counts as 3500.
  return code.reduce((length, unread) => length - unread, lengthOf(body));
}
