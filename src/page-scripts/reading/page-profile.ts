/*
 * Condenses one scan, with the links, closed blocks, grids and fields handed in beside it, into a
 * single line of Russian phrases joined by " · ". It scans nothing itself, and calls refOf only
 * for the longest table and the first grid, so that the line can point to them. A missing grid,
 * search field, window or canvas is told as "нет", while lists are told by their length, zero
 * included.
 */
import type { PageField } from '../commands/reading-commands.ts';
import { shortText } from '../seeing/clean-text.ts';
import { nameOf, titleOf } from './element-names.ts';
import { refOf } from './element-numbers.ts';
import type { ClosedBlock } from './hidden-blocks.ts';
import type { IconGrid } from './icon-grids.ts';
import type { PageLinks } from './page-links.ts';
import type { PageScan } from './page-scan.ts';

const WINDOW_NAME_CHARS = 40;

export interface ProfiledPage {
  readonly scan: PageScan;
  readonly links: PageLinks;
  readonly closed: readonly ClosedBlock[];
  readonly grids: readonly IconGrid[];
  readonly fields: readonly PageField[];
}

/** What a page consists of, in a line. */
export function profileOf({ scan, links, closed, grids, fields }: ProfiledPage): string {
  const { own } = links;
  // On a tie the earlier table stays: rows of 5, 9 and 9 give the second one. Without tables it is
  // null and the brackets drop out.
  const table = scan.tables.reduce<PageScan['tables'][number] | null>(
    (longest, each) => (longest && longest.rows >= each.rows ? longest : each),
    null,
  );
  const [grid] = grids;
  const search = fields.find(({ tag, search }) => search || /поиск|search|искать|найти/i.test(tag));
  // Counts the pressable things inside headers and menus, not the menus: one header with five
  // links gives 5.
  const menus = scan.elements.filter(({ context }) => !context.hidden && /^(?:шапка|меню)$/.test(context.area.kind));
  // The scan lists an outer window before one nested in it, so the last is the innermost of those.
  const dialog = scan.dialogs.at(-1);
  const { canvas } = scan;
  return [
    `ссылок ${own.length} в ${new Set(own.map(({ label }) => label)).size} обл.`,
    `полей ${fields.length}`,
    `таблиц ${scan.tables.length}${table ? ` (${refOf(table.element, 't')} ${table.rows} стр.)` : ''}`,
    grid ? `сетка ${grid.rows}×${grid.cols} (${refOf(grid.host, 't')})` : 'сетка нет',
    search ? `поиск ${search.id}` : 'поиск нет',
    `меню ${menus.length}`,
    dialog ? `окно «${shortText(titleOf(dialog) || nameOf(dialog), WINDOW_NAME_CHARS)}»` : 'окно нет',
    `свёрнуто ${closed.filter((block) => block.isWorthTelling).length}`,
    `чужих фреймов ${scan.foreign.length}`,
    canvas ? `canvas ${canvas.width}×${canvas.height}` : 'canvas нет',
  ].join(' · ');
}
