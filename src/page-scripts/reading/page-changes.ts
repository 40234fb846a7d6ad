/*
 * Tells in short lines how the page differs from a remembered earlier state. A baseline is taken
 * first; a later request waits for the page to settle, reads its state again, compares the two and
 * usually makes the new state the next baseline. When nothing differs, the last aimed-at elements
 * and the signs of loading are used to explain why. The baseline is shared by the whole module and
 * holds only for the document it was read from, so it is checked both before and after the wait.
 */
import { pageWords } from '../../shared/page-words.ts';
import type { ArgumentsOf } from '../commands/page-commands.ts';
import type { PageChanges, PageKey } from '../commands/reading-commands.ts';
import { holds } from '../forms/marks.ts';
import { shortText } from '../seeing/clean-text.ts';
import { kindOf } from './element-kinds.ts';
import { labelOf, nameOf, shownText, titleOf } from './element-names.ts';
import { elementNumbers, peekRef } from './element-numbers.ts';
import { isOff, tokenOf } from './element-token.ts';
import { drawGrid } from './grid-picture.ts';
import { ancestorIn, isClock, newTexts } from './new-texts.ts';
import { addressOf, isFootnote } from './page-links.ts';
import type { ScannedElement } from './page-scan.ts';
import { isLoading, type PageState, readState, SECRET_VALUE } from './page-state.ts';
import { untilQuiet } from './page-stir.ts';
import { ownWindows } from './page-windows.ts';
import { itemToken } from './selected-items.ts';
import { lastAim } from './targets.ts';

/** What later changes are told against. */
let baseline: PageState | null = null;
/** Some pages show signs of loading for good. */
let wasLoading = false;

/**
 * Callers go through here because a remembered state may belong to a page that has since been
 * replaced; its elements would then mean nothing.
 */
export function currentBaseline(): PageState | null {
  return baseline?.doc === elementNumbers().doc ? baseline : null;
}

/**
 * The loading flag is set here and nowhere else. When listChanges moves the baseline on, the flag
 * stays, so newly begun loading is judged against the last explicit baseline.
 */
export function takeBaseline(): PageState {
  baseline = readState();
  wasLoading = isLoading();
  return baseline;
}

export function noteBaseline(): PageKey {
  const { doc, url } = takeBaseline();
  return { doc, url };
}

const QUIET_MS = 300;
const CAP_MS = 2000;
const MOST_LINES = 10;

/** What the page shows otherwise than at the baseline, once it has come to rest. */
export async function listChanges(options: ArgumentsOf<'changes'>): Promise<PageChanges> {
  const { wait = true, quiet = QUIET_MS, cap = CAP_MS, fields = [], skipValues = false, keep = false } = options;
  if (!currentBaseline()) return { lines: ['(нет исходного состояния — страница сменилась)'], page: true };
  const isBusy = wait && (await untilQuiet(quiet, cap));
  // The page may have changed during the wait, so the check above no longer holds.
  const before = currentBaseline();
  if (!before) return { lines: [], page: true };

  const now = readState();
  // One tag may stand for several marks, so it is spread out to one entry per mark.
  const tags = new Map(fields.flatMap(({ tag, paxes }) => paxes.map((mark) => [mark, tag] as const)));
  const { lines, needFields } = compare(before, now, tags, skipValues);
  const dropped = lines.length - MOST_LINES;
  const shown = dropped > 0 ? [...lines.slice(0, MOST_LINES), `ещё ${dropped}`] : lines;
  // With a tag still wanted, the old baseline stays, so that the caller can come back with tags
  // and get the same changes again, this time with the fields named.
  if (!keep && !needFields) baseline = now;
  const loads = isLoading();
  const told = { needFields, loads: loads && !wasLoading };
  // Any line at all is answer enough; the reasons below are for an action that seems to have done
  // nothing.
  if (lines.length > 0) return { lines: shown, why: '', ...told };
  const off = deadTarget();
  if (off) return { lines: shown, why: `«${nameOf(off)}» недоступна`, isFinal: true, ...told };
  return { lines: shown, why: whyNothing(loads, isBusy), ...told };
}

/** What was pressed and can't be. A button that has only been switched off by its press is at work. */
function deadTarget(): Element | undefined {
  const { elements, isOff: wasOff } = lastAim();
  const last = elements.at(-1);
  return wasOff && last && isOff(last) ? last : undefined;
}

/**
 * The order is the priority: loading hides a covered target, and both hide a page that didn't come
 * to rest, since only one reason is given.
 */
function whyNothing(loads: boolean, isBusy: boolean): string {
  if (loads) return 'страница ещё грузится';
  const { cover } = lastAim();
  if (cover) return `цель перекрыта «${cover}»`;
  return isBusy ? 'страница всё время меняется сама' : '';
}

/**
 * Builds the lines and, as a side effect of writing fields, finds out whether tags are missing.
 * needFields is therefore settled only once all the lines have been written.
 */
function compare(before: PageState, now: PageState, tags: ReadonlyMap<string, string>, skipValues: boolean) {
  let needFields = false;
  const tagOf = (element: Element) => {
    const tag = tags.get(element.getAttribute('data-pax') ?? '');
    return tag && `[${tag}]`;
  };
  const fieldToken = (entry: ScannedElement, otherwise: () => string) => {
    const tag = tagOf(entry.element);
    // Reached only for fields that get written: in a window with twelve elements the first eight
    // are, so an untagged field in ninth place doesn't ask for tags. Changed values look up tags
    // without asking for them either.
    if (!tag) needFields = true;
    return tag ?? otherwise();
  };

  const dialogToken = (entry: ScannedElement) =>
    entry.kind === 'f' ? fieldToken(entry, () => tokenOf(entry)) : tokenOf(entry);
  const addedToken = (entry: ScannedElement) =>
    entry.kind === 'f' || /^(?:input|select|textarea)$/.test(entry.element.localName)
      ? fieldToken(entry, () => `[поле «${shortText(nameOf(entry.element), 30)}»]`)
      : tokenOf(entry);

  const listed = now.scan.elements.filter(({ context }) => !context.hidden);
  const opened = now.dialogs.filter((dialog) => !before.dialogs.includes(dialog));
  const isInOpened = (element: Element) => opened.some((dialog) => holds(dialog, element));
  // A window inside another new one is dropped here, because the line of the outer one already
  // covers its elements.
  const openedLines = opened
    .filter((dialog) => !opened.some((other) => other !== dialog && holds(other, dialog)))
    .flatMap((dialog) => {
      const inside = listed.filter(({ element }) => holds(dialog, element));
      if (inside.length === 0 && !shownText(dialog)) return [];
      // That comes by itself, whatever the agent does meanwhile.
      if (!COOKIES.test(dialog.textContent)) ownWindows.add(dialog);
      return [`+ окно «${dialogTitle(dialog)}» ${firstOf(inside, 8, ' +', dialogToken)}`];
    });
  // What lies in a new window is told in that window's line, and would otherwise appear twice.
  const added = listed.filter(({ element }) => !before.shown.has(element) && !isInOpened(element) && !isJunk(element));
  // An element may still be in the document and count as gone, as long as it is no longer shown.
  // One without a reference is left out, since the reader has no name for it.
  const gone = Array.from(before.shown).filter(
    (element) => !now.shown.has(element) && peekRef(element) && !isJunk(element),
  );

  const texts = newTexts(before, now, (element) => isInOpened(element) || ancestorIn(now.notices, element) !== null);
  const renamed = listed.filter(({ element, kind }) => {
    // A switch is as much a value as what is ticked in a field.
    if (skipValues && stateOf(element) !== null) return false;
    // Fields are left to the value lines. An element without an earlier label is new and not
    // renamed, hence the check for undefined.
    const label = kind === 'f' ? undefined : before.labels.get(element);
    return texts.inside.has(element) || (label !== undefined && label !== now.labels.get(element));
  });
  const renamedToken = (entry: ScannedElement) => {
    const { element } = entry;
    const name = nameOf(element);
    const text = texts.inside.get(element) ?? '';
    const state = stateOf(element);
    return [
      tokenOf(entry, name),
      // Such as a number on a picture with a name of its own.
      ...(name.includes(text) ? [] : [`«${shortText(text, 40)}»`]),
      ...(state === null ? [] : [`= «${state === 'true' ? '✓' : '✗'}»`]),
    ].join(' ');
  };

  // The order decides what survives when the list is cut to its first ten lines: address, title,
  // windows and notices lead, while counters and the length of the text come last.
  const lines = [
    ...addressLine(before, now),
    ...(now.title === before.title ? [] : [`заголовок: «${shortText(now.title, 80)}»`]),
    ...openedLines,
    ...before.dialogs
      .filter((dialog) => !now.dialogs.includes(dialog))
      .map((dialog) => `− окно «${dialogTitle(dialog)}» закрыто`),
    ...Array.from(now.notices)
      .filter(([notice, text]) => before.notices.get(notice) !== text && !isInOpened(notice))
      .map(([, text]) => `уведомление: «${shortText(text, 120)}»`),
    ...(skipValues ? [] : valueLines(before, now, tagOf)),
    ...(renamed.length > 0 ? [`↺ ${firstOf(renamed, 8, ' и ещё ', renamedToken)}`] : []),
    ...texts.onScreen.map((text) => `+ «${shortText(text, 120)}»`),
    ...(added.length > 0 ? [`+ ${firstOf(added, 10, ' и ещё ', addedToken)}`] : []),
    ...selectionLines(before, now),
    ...gridLines(before, now),
    ...(gone.length > 0
      ? [`− ${firstOf(gone, 8, ' и ещё ', (element) => `[${peekRef(element)} ${goneName(before, element)}]`)}`]
      : []),
    ...counterLines(before, now),
    ...lengthLine(now.textLength - before.textLength),
  ];
  // New texts off the screen are a last resort, told when nothing else has changed.
  if (lines.length === 0) lines.push(...texts.elsewhere.map((text) => `+ «${shortText(text, 120)}»`));
  return { lines, needFields };
}

/**
 * Null means that the element is no switch; aria-pressed wins where both attributes are present.
 */
const stateOf = (element: Element) => element.getAttribute('aria-pressed') ?? element.getAttribute('aria-checked');

const COOKIES = /cookie|куки/i;

/**
 * Writes the first items and counts the rest: twelve items with a limit of 8 and " +" end in "
 * +4". The writer isn't called for the counted ones.
 */
function firstOf<Item>(items: readonly Item[], most: number, more: string, write: (item: Item) => string): string {
  const rest = items.length - most;
  return `${items.slice(0, most).map(write).join(' ')}${rest > 0 ? `${more}${rest}` : ''}`;
}

const dialogTitle = (dialog: Element) => shortText(titleOf(dialog) || nameOf(dialog), 50);

/** Once it has left the page, nothing of a field tells any more that its text is secret. */
function goneName({ values }: PageState, element: Element): string {
  return values.get(element) === SECRET_VALUE ? labelOf(element) || '…' : nameOf(element, true);
}

/** What comes and goes without telling anything: links to pictures and places in the page, footnotes. */
function isJunk(element: Element): boolean {
  if (kindOf(element) !== 'l') return false;
  if (addressOf(element)?.junk) return true;
  const name = nameOf(element, true);
  return isFootnote(element, name) || /^(?:файл|file|image|изображение):/i.test(name);
}

function addressLine(before: PageState, now: PageState): string[] {
  // Compares just what follows the first #, joined again so that "a#b#c" gives "b#c". A change in
  // the rest of the address gives no line here.
  const [was, is] = [before, now].map(({ url }) => url.split('#').slice(1).join('#'));
  return was === is ? [] : [`адрес: …#${is}`];
}

function valueLines(before: PageState, now: PageState, tagOf: (element: Element) => string | undefined): string[] {
  const touched = new Set(lastAim().elements);
  // A field without an earlier value falls back to its present one and so counts as unchanged.
  // Fields that were aimed at are left out, because their new value is the action's own doing.
  return Array.from(now.values)
    .filter(([field, value]) => (before.values.get(field) ?? value) !== value && !touched.has(field))
    .map(([field, value]) => `↺ ${tagOf(field) ?? `«${shortText(nameOf(field), 30)}»`} = «${shortText(value, 40)}»`);
}

function selectionLines(before: PageState, now: PageState): string[] {
  const lines: string[] = [];
  // Newly selected items take precedence. The line for a cleared selection needs all earlier items
  // to be gone; if one of two is still selected, nothing is said.
  const selected = now.selected.filter((item) => !before.selected.includes(item));
  if (selected.length > 0) lines.push(`выделено: ${selected.slice(0, 3).map(itemToken).join(' ')}`);
  else if (before.selected.length > 0 && !before.selected.some((item) => now.selected.includes(item)))
    lines.push('выделение снято');
  if (now.selection !== before.selection)
    lines.push(now.selection ? `выделен текст: «${shortText(now.selection, 80)}»` : 'выделение текста снято');
  return lines;
}

/**
 * A cell counts if it had a look before and has another now, so cells that have just appeared
 * don't. One changed cell is enough to draw the whole grid again.
 */
function gridLines(before: PageState, now: PageState): string[] {
  return now.grids.flatMap((grid) => {
    const changed = grid.cells.filter(({ element }) => {
      const look = before.looks.get(element);
      return look !== undefined && look !== now.looks.get(element);
    });
    return changed.length > 0 ? [`сетка изменилась (${changed.length} кл.):\n${drawGrid(grid).join('\n')}`] : [];
  });
}

function counterLines(before: PageState, now: PageState): string[] {
  const { elements: touched } = lastAim();
  return Array.from(now.counters).flatMap(([counter, text]) => {
    const old = before.counters.get(counter);
    if (old === undefined || old === text || isClock(text)) return [];
    // A counter around or inside something that was aimed at is skipped, in whichever direction
    // the two are nested.
    if (touched.some((element) => counter.contains(element) || element.contains(counter))) return [];
    return [pageWords(`${shortText(old, 40)} → ${shortText(text, 40)}`)];
  });
}

const TOLD_LENGTH = 200;

/**
 * Reports growth and shrinking alike, but only beyond 200 characters: a difference of −201 gives a
 * line, 200 gives none.
 */
function lengthLine(difference: number): string[] {
  const length = Math.abs(difference);
  return length > TOLD_LENGTH ? [`текст страницы: ${difference > 0 ? '+' : '−'}${length} симв.`] : [];
}
