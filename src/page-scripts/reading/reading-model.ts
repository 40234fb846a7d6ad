import { cleanText, shortText } from '../seeing/clean-text.ts';
import { isSecretField } from '../seeing/secret-fields.ts';
import { isEditable } from './element-kinds.ts';
import { shownText } from './element-names.ts';
import { refOf } from './element-numbers.ts';
import { blockName, toggleOf, toggleRef } from './hidden-blocks.ts';
import { type PageScan, type ScannedTable, scanPage } from './page-scan.ts';
import { cellsOf, isLaidOut, partsOf } from './table-rows.ts';
import { blockOf } from './text-blocks.ts';

/** What is read in one piece. */
export interface ReadingBlock {
  readonly kind: 'heading' | 'text' | 'list' | 'table';
  /** As the model reads it; lists and tables are shortened. */
  readonly text: string;
  /** All items of a list, all rows of a table. */
  readonly items: () => readonly ReadingItem[];
}

export interface ReadingItem {
  /** The whole text. */
  readonly text: string;
  /** As the model reads it. */
  readonly line: string;
}

export interface ReadingSection {
  readonly name: string;
  readonly blocks: readonly ReadingBlock[];
  /** In characters. */
  readonly size: number;
}

export interface ReadingModel {
  readonly title: string;
  readonly sections: readonly ReadingSection[];
  /** Only what stands in the dialog over the page was read. */
  readonly isDialog: boolean;
}

type NotedBlock = { block: ReadingBlock; level?: number } | { parts: string[] };

const HEADING_CHARS = 120;
const IMAGE_CHARS = 80;
const ITEM_CHARS = 160;
const CAPTION_CHARS = 60;
const SHOWN_ITEMS = 3;
const SHOWN_ROWS = 2;

/** The main part of the page, or the dialog over it, by its headings. */
export function readModel(): ReadingModel {
  const scan = scanPage({ texts: true, allText: true });
  const noted = noteBlocks(scan);
  const levels = noted.flatMap((each) => ('level' in each && each.level) || []);
  const sectionLevel = levels.includes(2) ? 2 : levels.includes(3) ? 3 : 9;
  let title = '';
  const sections: { name: string; blocks: ReadingBlock[] }[] = [{ name: 'начало', blocks: [] }];
  for (const each of noted) {
    const block = 'block' in each ? each.block : textBlock(cleanText(each.parts.join('')));
    const level = 'level' in each ? each.level : undefined;
    const heading = level === undefined ? '' : block.text.replace(/^#+ /, '');
    if (level === 1 && !title) {
      title = heading;
      continue;
    }
    if (level !== undefined && level <= sectionLevel) sections.push({ name: heading, blocks: [] });
    if (block.text) sections.at(-1)?.blocks.push(block);
  }
  return {
    title: title || document.title,
    sections: sections
      .filter(({ blocks }) => blocks.length > 0)
      .map(({ name, blocks }) => ({ name, blocks, size: sizeOf(blocks) })),
    isDialog: scan.dialogs.length > 0,
  };
}

/** With the line break behind each. */
export const sizeOf = (blocks: readonly ReadingBlock[]) => blocks.reduce((size, { text }) => size + text.length + 1, 0);

const textBlock = (text: string): ReadingBlock => ({ kind: 'text', text, items: () => [] });

function noteBlocks({ stream, dialogs, tables }: PageScan): NotedBlock[] {
  const dialog = dialogs.at(-1) ?? null;
  const tableOf = new Map<Element, ScannedTable>(tables.map((table) => [table.element, table]));
  const written = new Set<Element>();
  const noted: NotedBlock[] = [];
  let heading: Element | null = null;
  let paragraph = null as { around: Element | null; parts: string[] } | null;

  const note = (block: ReadingBlock, level?: number) => {
    noted.push(level === undefined ? { block } : { block, level });
    paragraph = null;
  };
  /** Once for all that stands in it. */
  const noteOnce = (element: Element, write: () => ReadingBlock) => {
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
      note({ kind: 'heading', text: `${'#'.repeat(Math.min(4, item.level))} ${text}`, items: () => [] }, item.level);
      continue;
    }
    const { hidden } = context;
    if (hidden) {
      const toggle = toggleOf(hidden);
      if (toggle) noteOnce(toggle, () => textBlock(`свёрнуто: «${blockName(hidden)}» → ${toggleRef(toggle)}`));
      continue;
    }
    if (item.type === 'image') {
      const name = cleanText(item.element.getAttribute('alt')) || cleanText(item.element.getAttribute('title'));
      if (name) note(textBlock(`[картинка: ${shortText(name, IMAGE_CHARS)}]`));
      continue;
    }
    const parent = item.node.parentElement;
    if (heading?.contains(item.node) || (context.inside && isSecretText(context.inside))) continue;
    const table = tableAround(parent, tableOf);
    const list = parent?.closest('li')?.parentElement;
    if (table) noteOnce(table.element, () => tableBlock(table));
    else if (list?.matches('ul, ol')) noteOnce(list, () => listBlock(list));
    else {
      const around = blockOf(item.node, true);
      if (paragraph?.around !== around) {
        paragraph = { around, parts: [] };
        noted.push(paragraph);
      }
      paragraph.parts.push(item.data);
    }
  }
  return noted;
}

const isSecretText = (element: Element) => isEditable(element) && isSecretField(element);

/** What only lays out a page is no table to a reader. */
function tableAround(element: Element | null, tables: ReadonlyMap<Element, ScannedTable>): ScannedTable | undefined {
  for (let at = element?.closest('table'); at; at = at.parentElement?.closest('table')) {
    const table = tables.get(at);
    if (table) return table;
  }
  return undefined;
}

function listBlock(list: Element): ReadingBlock {
  const items = Array.from(list.children)
    .filter((child) => child.localName === 'li' && isLaidOut(child))
    .map(shownText);
  const shown = items.slice(0, SHOWN_ITEMS).filter(Boolean);
  const rest = items.length - SHOWN_ITEMS;
  const lines = [...shown.map((text) => `• ${shortText(text, ITEM_CHARS)}`), ...(rest > 0 ? [`• … ещё ${rest}`] : [])];
  return { kind: 'list', text: lines.join('\n'), items: () => items.map((text) => ({ text, line: `• ${text}` })) };
}

function tableBlock({ element, rows, cols }: ScannedTable): ReadingBlock {
  const { head, body } = partsOf(element, true);
  const ref = refOf(element, 't');
  const caption = element.caption && ` «${shortText(shownText(element.caption), CAPTION_CHARS)}»`;
  const shown = body.filter(isLaidOut);
  const write = (row: HTMLTableRowElement) => cellsOf(row).join(' | ');
  const rest = shown.length - SHOWN_ROWS;
  const lines = [
    `[${ref} таблица ${rows}×${cols}${caption ?? ''}] ${head ? write(head) : ''}`,
    ...shown.slice(0, SHOWN_ROWS).map(write),
    ...(rest > 0 ? [`ещё ${rest} строк → table{n:"${ref}"}`] : []),
  ];
  const itemOf = (row: HTMLTableRowElement): ReadingItem => ({
    text: shownText(row),
    get line() {
      return write(row);
    },
  });
  return { kind: 'table', text: lines.join('\n'), items: () => shown.map(itemOf) };
}
