/*
 * Answers where one can go from the page as lines of text. A single scan feeds both the list of
 * links and the closed blocks, and the answer then narrows: an open dialog comes before
 * everything, a named area before a goal, and without either the links are told by areas. Closed
 * blocks and external links are added at the end of the last two kinds of answer. Areas are
 * shortened to counts when their lines outgrow a budget of characters.
 */
import { groupBy } from '../../shared/group-by.ts';
import { normalText, shortText } from '../seeing/clean-text.ts';
import { firstHeading, nameOf } from './element-names.ts';
import { tokenOf } from './element-token.ts';
import { stemsOf, wordScore } from './goal-words.ts';
import { blockName, closedBlocks, toggleOf, toggleRef } from './hidden-blocks.ts';
import { isLink, type ListedLink, listLinks, type PageLinks } from './page-links.ts';
import { type PageScan, scanPage } from './page-scan.ts';
import { isOnScreen } from './shown-elements.ts';

export interface LinkOptions {
  readonly area?: string;
  readonly goal?: string;
}

const DIALOG_CHARS = 40;
const AREA_LINKS = 200;
/**
 * An area with more links than this is told by its count alone, however much room is left.
 */
const FULL_AREA_LINKS = 40;
const LINE_CHARS = 110;
const GOAL_HITS = 40;
const CLOSED_NAMES = 5;
const CLOSED_BLOCKS = 20;
const BUDGET_CHARS = 4500;
/**
 * The hits of a goal stand above the areas and take room, so the areas get less beside them.
 */
const BUDGET_BESIDE_HITS = 2500;

/** Where one can go from this page: one area in full, what suits a goal, or all by areas. */
export function linkOverview({ area, goal }: LinkOptions): string {
  const scan = scanPage();
  const links = listLinks(scan);
  const dialog = scan.dialogs.at(-1);
  // With a dialog open, area and goal are not looked at.
  if (dialog) return dialogLinks(links, dialog).join('\n');
  const closed = closedBlocks(scan).filter((block) => block.links > 0);
  const inClosed = closed.reduce((sum, block) => sum + block.links, 0);
  const lines = [
    `ссылок ${links.own.length} в ${areasOf(links.own).size} обл. · внешних ${links.external.length} · свёрнуто ${inClosed} в ${closed.length} бл. · мусор (якоря, сноски, повторы, картинки) ${links.junk}`,
  ];
  if (area) return [...lines, ...linksOfArea(links, area)].join('\n');
  lines.push(...(goal ? linksForGoal(scan, links, goal) : areaLines(links.own, BUDGET_CHARS)));
  for (const { root, toggle, links: count } of closed.slice(0, CLOSED_BLOCKS))
    lines.push(`свёрнуто: «${blockName(root)}» ${count} ссылок → ${toggle ? toggleRef(toggle) : 'кнопки нет'}`);
  // Each row of a table may have a menu of its own.
  if (closed.length > CLOSED_BLOCKS) lines.push(`ещё свёрнутых блоков ${closed.length - CLOSED_BLOCKS}`);
  if (links.external.length > 0) lines.push(`внешних: ${links.external.length} → links{area:"внешние"}`);
  return lines.join('\n');
}

const tokenOfLink = ({ entry }: ListedLink) => tokenOf(entry);

const areasOf = (links: readonly ListedLink[]) => groupBy(links, ({ label }) => label);

/**
 * The sign is taken off both the asked name and the labels, so «§ Доставка» and «Доставка» find
 * the same area.
 */
const withoutSign = (label: string) => label.replace(/^§ ?/, '');

const isMain = ({ entry }: ListedLink) => entry.context.area.kind === 'main';

function dialogLinks({ own }: PageLinks, dialog: Element): string[] {
  const inside = own.filter(({ entry }) => dialog.contains(entry.element));
  const name = shortText(firstHeading(dialog) || nameOf(dialog), DIALOG_CHARS);
  return [
    `окно «${name}» поверх страницы: ${inside.map(tokenOfLink).join(' ') || 'ссылок нет'}`,
    `под окном: ссылок ${own.length - inside.length}`,
  ];
}

function linksOfArea({ own, external }: PageLinks, area: string): string[] {
  const wanted = withoutSign(normalText(area));
  const labelled = own.map((link) => ({ link, label: withoutSign(normalText(link.label)) }));
  const beginning = labelled.filter(({ label }) => label.startsWith(wanted));
  // Labels that merely contain the words count only when none begins with them: «меню» picks «Меню
  // сайта» and leaves «Подменю» out.
  const found = beginning.length > 0 ? beginning : labelled.filter(({ label }) => label.includes(wanted));
  // A word beginning with «внешн» means the external links, even if an area of the page has such a
  // label.
  const picked = wanted.startsWith('внешн') ? external : found.map(({ link }) => link);
  const [first] = picked;
  if (!first) return [`области «${area}» нет; области: ${[...areasOf(own).keys()].join(' · ')}`];

  const lines = [`${first.label}${picked.at(-1)?.label === first.label ? '' : ' и др.'} (${picked.length}):`];
  let line = '';
  for (const token of picked.slice(0, AREA_LINKS).map(tokenOfLink)) {
    // The joining space is not counted: a line of 100 and a token of 10 still go together and make
    // 111. A token longer than the limit gets a line to itself, since an empty line is never
    // closed.
    if (line && line.length + token.length > LINE_CHARS) {
      lines.push(line);
      line = '';
    }
    line += line ? ` ${token}` : token;
  }
  lines.push(line);
  if (picked.length > AREA_LINKS) lines.push(`ещё ${picked.length - AREA_LINKS}`);
  return lines;
}

function linksForGoal(scan: PageScan, { own }: PageLinks, goal: string): string[] {
  const stems = stemsOf(goal);
  const scoreOf = (element: Element, name: string) =>
    wordScore(`${name} ${element.getAttribute('title') ?? ''}`, stems);
  // The best score comes first, and among equals the links of the main area. The sort is stable,
  // so what is still equal keeps the order of the list.
  const hits = own
    .map((link) => ({ link, score: scoreOf(link.entry.element, nameOf(link.entry.element)) }))
    .filter(({ score }) => score > 0)
    .toSorted((one, other) => other.score - one.score || Number(isMain(other.link)) - Number(isMain(one.link)))
    .map(({ link }) => link);
  const closed = scan.elements.flatMap((entry) => {
    const { element, context } = entry;
    const name = context.hidden && isLink(entry) ? nameOf(element, true) : '';
    // The title may give the score, but a hidden link is told by its name, so one without a name
    // is left out.
    return context.hidden && scoreOf(element, name) > 0 && name ? [{ root: context.hidden, name }] : [];
  });

  const shown = hits.slice(0, GOAL_HITS);
  const lines = [
    `цель «${goal}»: совпало ${hits.length}${closed.length > 0 ? ` (+${closed.length} в свёрнутом)` : ''}`,
    ...shown.map((link) => `${tokenOfLink(link)} · ${link.label}${isOnScreen(link.entry.element) ? ' · видно' : ''}`),
  ];
  if (hits.length > GOAL_HITS) lines.push(`ещё совпадений ${hits.length - GOAL_HITS}`);
  // Grouped as in closedBlocks, so links behind one button share a line and the reference that
  // opens them.
  for (const group of groupBy(closed, ({ root }) => toggleOf(root) ?? root).values()) {
    const { root } = group[0]!;
    const toggle = toggleOf(root);
    const names = group.slice(0, CLOSED_NAMES).map(({ name }) => `«${name}»`);
    lines.push(
      `в свёрнутом «${blockName(root)}»: ${names.join(', ')}${group.length > CLOSED_NAMES ? ' …' : ''}${toggle ? ` → раскрыть ${toggleRef(toggle)}` : ' → кнопки нет'}`,
    );
  }
  // Only the hits that were printed are taken out: with 50 hits, the last 10 are still counted in
  // their areas below.
  const rest = own.filter((link) => !shown.includes(link));
  return [
    ...lines,
    '— остальные по областям:',
    ...areaLines(rest, hits.length > 0 ? BUDGET_BESIDE_HITS : BUDGET_CHARS),
  ];
}

/** Small areas in full, as long as there is room; of the others how many links they have. */
function areaLines(links: readonly ListedLink[], budget: number): string[] {
  const areas = Array.from(areasOf(links), ([label, inside]) => {
    const count = `${label}: ${inside.length} → links{area:"${withoutSign(label)}"}`;
    const full =
      inside.length > FULL_AREA_LINKS ? null : `${label} (${inside.length}): ${inside.map(tokenOfLink).join(' ')}`;
    return { count, size: inside.length, line: full ?? count, isFull: full !== null };
  });
  // Each line is counted with its line break, less one for the last: three lines of 100 make 302.
  let length = areas.reduce((sum, { line }) => sum + line.length + 1, -1);
  const largestFirst = areas.filter(({ isFull }) => isFull).toSorted((one, other) => other.size - one.size);
  // The areas with most links shrink first. At a budget of 4500 and a length of 4700, turning a
  // line of 600 into a count of 60 gives 4160, and the rest stay full. Once all are counts nothing
  // more is cut, even above the budget.
  for (const area of largestFirst) {
    if (length <= budget) break;
    length += area.count.length - area.line.length;
    // Both lists hold the same objects, so this changes the line returned below while the areas
    // keep their order.
    area.line = area.count;
  }
  return areas.map(({ line }) => line);
}
