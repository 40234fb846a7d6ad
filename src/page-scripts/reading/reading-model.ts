/*
 * Builds the reading model of a page in two passes over one scan. First the scanned stream is
 * walked in page order, and headings, paragraphs, lists, tables, images and folded blocks are
 * noted, each table, list or toggle once however many texts stand in it. Then the notes are
 * grouped into sections at the headings, and only there are paragraphs cut into pieces and lists
 * shortened, because a shortened list points to its rest by section name and block position. The
 * order of the notes is therefore the order of the result.
 */
import { pageWords } from '../../shared/page-words.ts';
import { cleanText, normalText, shortText } from '../seeing/clean-text.ts';
import { isSecretField } from '../seeing/secret-fields.ts';
import { styleOf } from '../seeing/seen-element.ts';
import { isEditable } from './element-kinds.ts';
import { shownText } from './element-names.ts';
import { refOf } from './element-numbers.ts';
import { blockName, toggleOf, toggleRef } from './hidden-blocks.ts';
import { LINE_BREAK, type PageScan, type ScannedTable, type ScannedText, scanPage } from './page-scan.ts';
import { ReadLists } from './read-lists.ts';
import { cellsOf, holdsLongText, isLaidOut, partsOf } from './table-rows.ts';
import { blockOf, TABLES } from './text-blocks.ts';
import { packLines, piecesOf } from './text-pieces.ts';

/** What is read in one piece. */
export interface ReadingBlock {
  readonly kind: 'heading' | 'text' | 'list' | 'table';
  /** As the model reads it; lists and tables are shortened. */
  readonly text: string;
  /** All items of a list, all rows of a table. */
  readonly items: () => readonly ReadingItem[];
  /** The rest of a shortened list: told only to who asks for it. */
  readonly isRest?: boolean;
}

export interface ReadingItem {
  /** The whole text. */
  readonly text: string;
  /** As the model reads it. */
  readonly line: string;
}

export interface ReadingSection {
  /** No other section has it. */
  readonly name: string;
  /**
   * The rest of a shortened list follows it directly, and the list's text names that position, so
   * blocks can't be reordered or dropped here.
   */
  readonly blocks: readonly ReadingBlock[];
  /** In characters, without the rests of lists. */
  readonly size: number;
}

export interface ReadingModel {
  /**
   * The first level 1 heading that has text, otherwise the document's own title.
   */
  readonly title: string;
  readonly sections: readonly ReadingSection[];
  /** Only what stands in the dialog over the page was read. */
  readonly isDialog: boolean;
}

/**
 * A finished block, with `level` only for headings; the texts of a paragraph that may still grow;
 * or a list's items, which wait until their section's name and their place in it are known.
 */
type NotedBlock = { block: ReadingBlock; level?: number } | { parts: string[] } | { items: readonly string[] };

const HEADING_CHARS = 120;
const IMAGE_CHARS = 80;
const CAPTION_CHARS = 60;
const SHOWN_ITEMS = 3;
const SHOWN_ROWS = 2;

/** The main part of the page, or the dialog over it, by its headings. */
export function readModel(): ReadingModel {
  const scan = scanPage({ texts: true, allText: true });
  const noted = noteBlocks(scan);
  const levels = noted.flatMap((each) => ('level' in each && each.level) || []);
  // Levels 1, 2, 3 give 2, so a level 3 heading stays a block inside its section. Levels 1, 3, 4
  // give 3. With neither 2 nor 3 it is 9, and every heading but the title opens a section.
  const sectionLevel = levels.includes(2) ? 2 : levels.includes(3) ? 3 : 9;
  let title = '';
  let section = { name: 'начало', blocks: [] as ReadingBlock[] };
  const sections = [section];
  // The opening section's name counts as taken, so a heading with the same name gets a number.
  const names = new Map([[section.name, 1]]);
  for (const each of noted) {
    if ('parts' in each)
      section.blocks.push(...piecesOf(each.parts.join('')).map((text) => textBlock(pageWords(text))));
    else if ('items' in each) section.blocks.push(...listBlocks(each.items, section.name, section.blocks.length));
    else {
      const { block, level } = each;
      // Takes the signs off again: `## Prices` becomes `Prices`. Other blocks have no level and
      // never reach the code that uses this.
      const heading = level === undefined ? '' : block.text.replace(/^#+ ?/, '');
      if (level === 1 && !title) {
        title = heading;
        continue;
      }
      // A heading that opens a section is also its first block, as the push below still runs for
      // it.
      if (level !== undefined && level <= sectionLevel) {
        section = { name: ownName(heading || 'без названия', names), blocks: [] };
        sections.push(section);
      }
      if (block.text) section.blocks.push(block);
    }
  }
  return {
    title: title || document.title,
    sections: sections
      .filter(({ blocks }) => blocks.length > 0)
      .map(({ name, blocks }) => ({ name, blocks, size: sizeOf(withoutRests(blocks)) })),
    isDialog: scan.dialogs.length > 0,
  };
}

/** Repeated names get a number. */
function ownName(name: string, names: Map<string, number>): string {
  const key = normalText(name);
  const count = (names.get(key) ?? 0) + 1;
  names.set(key, count);
  // The numbered name is checked too: a second `Цены` becomes `Цены (2)`, and if the page already
  // had a heading called that, `Цены (2) (2)`.
  return count === 1 ? name : ownName(`${name} (${count})`, names);
}

/** With the line break behind each. */
export const sizeOf = (blocks: readonly ReadingBlock[]) => blocks.reduce((size, { text }) => size + text.length + 1, 0);

/**
 * For measuring only: the rests stay in the section itself, where they can be read by position.
 */
export const withoutRests = (blocks: readonly ReadingBlock[]) => blocks.filter(({ isRest }) => !isRest);

const textBlock = (text: string): ReadingBlock => ({ kind: 'text', text, items: () => [] });

function noteBlocks({ stream, dialogs, tables }: PageScan): NotedBlock[] {
  // With several dialogs the last one scanned counts. Then only items of that dialog are read;
  // without one, only items outside of dialogs in the main area.
  const dialog = dialogs.at(-1) ?? null;
  // Tables with long text are left out, so what stands in them is read as ordinary paragraphs and
  // lists.
  const tableOf = new Map<Element, ScannedTable>(
    tables.filter(({ element }) => !holdsLongText(element)).map((table) => [table.element, table]),
  );
  const lists = new ReadLists();
  const written = new Set<Element>();
  const noted: NotedBlock[] = [];
  let heading: Element | null = null;
  // The same object lies in `noted`, so texts pushed to its `parts` later still reach the noted
  // paragraph.
  let paragraph = null as { around: Element | null; parts: string[] } | null;

  // Closes the open paragraph: text behind an image begins a new one even if both stand in the
  // same block.
  const note = (block: NotedBlock) => {
    noted.push(block);
    paragraph = null;
  };
  /** Once for all that stands in it. */
  const noteOnce = (element: Element, write: () => NotedBlock) => {
    // Returns without touching the open paragraph, since nothing was put between its texts.
    if (written.has(element)) return;
    written.add(element);
    note(write());
  };

  for (const item of stream) {
    const { context } = item;
    if (item.type === 'element' || context.dialog !== dialog || (!dialog && context.area.kind !== 'main')) continue;
    if (item.type === 'heading') {
      heading = item.element;
      const text = shortText(shownText(heading), HEADING_CHARS);
      const block = {
        kind: 'heading',
        text: `${'#'.repeat(Math.min(4, item.level))} ${text}`,
        items: () => [],
      } as const;
      // The text has four signs at most, so the true level goes along for choosing sections.
      note({ block, level: item.level });
      continue;
    }
    const { hidden } = context;
    if (hidden) {
      // Hidden text is replaced by one line per toggle that opens it; without a toggle nothing is
      // told.
      const toggle = toggleOf(hidden);
      if (toggle)
        noteOnce(toggle, () => ({ block: textBlock(`свёрнуто: «${blockName(hidden)}» → ${toggleRef(toggle)}`) }));
      continue;
    }
    if (item.type === 'image') {
      // An image without either text is skipped and doesn't split the paragraph around it.
      const name = cleanText(item.element.getAttribute('alt')) || cleanText(item.element.getAttribute('title'));
      if (name) note({ block: textBlock(`[картинка: ${shortText(name, IMAGE_CHARS)}]`) });
      continue;
    }
    const parent = item.node.parentElement;
    // A heading's texts were already written with the heading, and what stands in a secret field
    // is never read.
    if (heading?.contains(item.node) || (context.inside && isSecretText(context.inside))) continue;
    // A table goes before a list, so a short list inside of a table cell is told as part of that
    // table.
    const table = tableAround(parent, tableOf);
    const list = lists.shortAround(parent);
    if (table) noteOnce(table.element, () => ({ block: tableBlock(table) }));
    else if (list) noteOnce(list, () => ({ items: lists.itemsOf(list) }));
    else {
      const around = blockOf(item.node, true);
      if (paragraph?.around !== around) {
        paragraph = { around, parts: [] };
        noted.push(paragraph);
      }
      const text = withDrawnLines(item);
      // Blank texts get no list sign, as it would stand before nothing.
      const sign = parent && /\S/.test(text) ? lists.signBefore(parent) : '';
      // Puts the sign behind leading white space, directly before the first word.
      paragraph.parts.push(sign ? text.replace(/^\s*/, `$&${sign}`) : text);
    }
  }
  return noted;
}

const isSecretText = (element: Element) => isEditable(element) && isSecretField(element);

/** What only lays out a page is no table to a reader. */
function tableAround(element: Element | null, tables: ReadonlyMap<Element, ScannedTable>): ScannedTable | undefined {
  // Climbs past tables missing from the map, so a layout table inside of a data table still leads
  // to the outer one.
  for (let at = element?.closest(TABLES); at; at = at.parentElement?.closest(TABLES)) {
    const table = tables.get(at);
    if (table) return table;
  }
  return undefined;
}

/** Where the page's source breaks a line, the page mostly doesn't. */
function withDrawnLines({ data, node: { parentElement } }: ScannedText): string {
  // The style is asked for only if there is a line break at all; `pre`, `pre-wrap`, `pre-line` and
  // `break-spaces` keep it.
  const isDrawn = data.includes('\n') && parentElement && /^(?:pre|break)/.test(styleOf(parentElement).whiteSpace);
  return isDrawn ? data.replaceAll('\n', LINE_BREAK) : data;
}

/** A short list: its first items, and behind them the rest. */
function listBlocks(items: readonly string[], section: string, place: number): ReadingBlock[] {
  // Empty items stay as empty strings until after the cut, so places match those in `items`.
  const lines = items.map((text) => text && `• ${text}`);
  // One more takes no more room than a word about it.
  const most = items.length === SHOWN_ITEMS + 1 ? items.length : SHOWN_ITEMS;
  // Four items are shown in full; of five, three are shown and the line below tells of 2 more.
  const shown = lines.slice(0, most).filter(Boolean);
  const rest = packLines(lines.slice(most).filter(Boolean));
  // `place` is the index the list itself gets in the section: for a list at 4 the rest begins at
  // 5.
  if (rest.length > 0)
    shown.push(`• … ещё ${items.length - SHOWN_ITEMS} → read_text{section:"${section}", from:${place + 1}}`);
  const all = () => items.map((text) => ({ text, line: `• ${text}` }));
  return [
    { kind: 'list', text: shown.join('\n'), items: all },
    ...rest.map((text) => ({ ...textBlock(text), isRest: true })),
  ];
}

function tableBlock({ element, rows, cols }: ScannedTable): ReadingBlock {
  const { head, body } = partsOf(element, true);
  const ref = refOf(element, 't');
  const { caption } = element as Partial<HTMLTableElement>;
  const title = caption ? ` «${shortText(shownText(caption), CAPTION_CHARS)}»` : '';
  const shown = body.filter(isLaidOut);
  const write = (row: Element) => pageWords(cellsOf(row).join(' | '));
  // Counts laid out rows only: 5 of them give two lines and a word about 3 more; with 2 or fewer
  // this isn't above zero and no such line is added.
  const rest = shown.length - SHOWN_ROWS;
  const lines = [
    `[${ref} таблица ${rows}×${cols}${title}] ${head ? write(head) : ''}`,
    ...shown.slice(0, SHOWN_ROWS).map(write),
    ...(rest > 0 ? [`ещё ${rest} строк → table{n:"${ref}"}`] : []),
  ];
  const itemOf = (row: Element): ReadingItem => ({
    text: shownText(row),
    // Written only when asked for, so listing the rows of a long table doesn't write each one.
    get line() {
      return write(row);
    },
  });
  return { kind: 'table', text: lines.join('\n'), items: () => shown.map(itemOf) };
}
