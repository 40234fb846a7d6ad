/*
 * Draws a folder's entries as a listbox and keeps track of the focused row and the selected ones.
 * Clicks and keys both end in `moveTo`, which updates the selection, moves the focus and reports
 * the selected entries through `onSelected`. Rows, selection, anchor and focus are all indexes
 * into the entries last shown, so `show` replaces or resets them together. The list doesn't listen
 * for keys itself: its owner passes them to `press` and learns from the result whether they were
 * used.
 */
import type { FolderEntry } from '../../drawing/file-browser.ts';
import { createTypeAhead } from '../type-ahead.ts';
import { element } from './element.ts';

interface EntryListOptions {
  readonly language: string;
  readonly many: boolean;
  readonly emptyText: string;
  /**
   * Called after every move or toggle, with the entries in the order of their rows; the list may
   * be empty after a toggle. `show` clears the selection without calling it.
   */
  readonly onSelected: (entries: readonly FolderEntry[]) => void;
  /** An entry was double-clicked. */
  readonly onOpened: (entry: FolderEntry) => void;
}

interface EntryList {
  readonly element: HTMLElement;
  show(entries: readonly FolderEntry[]): void;
  selected(): readonly FolderEntry[];
  focus(): void;
  /** Moves, selects and searches; false for keys that mean nothing here. */
  press(press: KeyboardEvent): boolean;
}

const ROWS_A_PAGE = 10;

/** The contents of a folder: one row has the focus, one or more are selected. */
export function createEntryList({ language, many, emptyText, onSelected, onOpened }: EntryListOptions): EntryList {
  const format = createEntryFormat(language);
  const list = element('div', { className: 'entries', role: 'listbox', tabIndex: 0 });
  list.ariaMultiSelectable = String(many);
  let entries: readonly FolderEntry[] = [];
  let rows: HTMLElement[] = [];
  const selection = new Set<number>();
  /** Where a range begins, and its other end, which has the focus. */
  let anchor = -1;
  let current = -1;
  let search = createTypeAhead([]);

  const mark = () => {
    for (const [index, row] of rows.entries()) row.ariaSelected = String(selection.has(index));
    // A set keeps the order of insertion, so rows toggled as 5, then 2 are sorted to 2, 5 before
    // they are reported.
    onSelected([...selection].sort((a, b) => a - b).map((index) => entries[index]!));
  };
  // Expects at least one entry; an index beyond either end stops at the last or first row. Where
  // only one may be selected, ranges and toggles act like a plain move.
  const moveTo = (index: number, how: 'alone' | 'range' | 'toggle') => {
    current = Math.max(0, Math.min(index, entries.length - 1));
    // The anchor stays put only while a range is stretched. From anchor 2, Shift+ArrowDown selects
    // 2 and 3; two Shift+ArrowUp then bring the focus to 1 and select 1 and 2.
    if (how !== 'range' || !many || anchor === -1) anchor = current;
    if (how === 'toggle' && many) {
      // `delete` tells whether the row was selected; if it wasn't, it gets added.
      if (!selection.delete(current)) selection.add(current);
    } else {
      selection.clear();
      for (let at = Math.min(anchor, current); at <= Math.max(anchor, current); at++) selection.add(at);
    }
    // Focusing would scroll in the browser's own way; the next line moves the list no further than
    // it takes to show the row.
    rows[current]?.focus({ preventScroll: true });
    rows[current]?.scrollIntoView({ block: 'nearest' });
    mark();
  };

  const drawRow = (entry: FolderEntry, index: number) => {
    const row = element('div', { role: 'option', tabIndex: -1, title: entry.name }, [
      entryIcon(entry.isFolder),
      element('span', { className: 'name', textContent: entry.name }),
      element('span', { className: 'quiet', textContent: entry.isFolder ? '' : format.size(entry.size) }),
      element('span', { className: 'quiet', textContent: format.time(entry.modified) }),
    ]);
    row.ariaLabel = entry.name;
    row.addEventListener('click', (click) =>
      moveTo(index, click.shiftKey ? 'range' : click.ctrlKey || click.metaKey ? 'toggle' : 'alone'),
    );
    row.addEventListener('dblclick', () => onOpened(entry));
    return row;
  };

  return {
    element: list,
    show(shown) {
      entries = shown;
      search = createTypeAhead(entries.map(({ name }) => name));
      selection.clear();
      // With -1 there is no current row: ArrowDown then leads to row 0, and `focus` falls back to
      // the list itself.
      anchor = current = -1;
      rows = entries.map(drawRow);
      list.replaceChildren(...(rows.length > 0 ? rows : [element('p', { textContent: emptyText })]));
      list.scrollTop = 0;
    },
    // In the order of selection, unlike what `onSelected` gets.
    selected: () => [...selection].map((index) => entries[index]!),
    focus: () => (rows[current] ?? list).focus(),
    press(press) {
      const how = press.shiftKey ? 'range' : 'alone';
      const moves: Record<string, number> = {
        ArrowDown: current + 1,
        ArrowUp: current - 1,
        PageDown: current + ROWS_A_PAGE,
        PageUp: current - ROWS_A_PAGE,
        Home: 0,
        End: entries.length - 1,
      };
      const target = moves[press.key];
      // In an empty folder the moving keys still count as used, so that the owner suppresses what
      // the browser would do with them.
      if (entries.length === 0) return target !== undefined;
      if (target !== undefined) moveTo(target, how);
      else if (many && press.code === 'KeyA' && (press.ctrlKey || press.metaKey)) {
        // The focus ends on the last row, and a following Shift+ArrowUp takes that row out of the
        // range again.
        anchor = 0;
        moveTo(entries.length - 1, 'range');
      } else if (press.key.length === 1 && !press.ctrlKey && !press.metaKey) {
        // A character without a match is used up all the same; the selection just stays as it is.
        const found = search(press, current);
        if (found !== undefined) moveTo(found, 'alone');
      } else return false;
      return true;
    },
  };
}

const UNITS = ['byte', 'kilobyte', 'megabyte', 'gigabyte', 'terabyte'] as const;

/** Writes sizes and times of files in the given language. */
function createEntryFormat(language: string) {
  const time = new Intl.DateTimeFormat(language, { dateStyle: 'medium', timeStyle: 'short' });
  const sizes = UNITS.map(
    (unit) =>
      new Intl.NumberFormat(language, { style: 'unit', unit, unitDisplay: 'short', maximumSignificantDigits: 3 }),
  );
  return {
    time: (milliseconds: number) => time.format(milliseconds),
    size(bytes: number) {
      // 1,500,000 bytes give step 2 and are shown as 1.5 megabytes. Below 1000 the step is 0, and
      // sizes past the last unit stay in terabytes.
      const step = Math.min(sizes.length - 1, Math.floor(Math.log(Math.max(1, bytes)) / Math.log(1000)));
      return sizes[step]!.format(bytes / 1000 ** step);
    },
  };
}

const SVG = 'http://www.w3.org/2000/svg';
const FOLDER = 'M3 18V6a1 1 0 0 1 1-1h5l2 2.5h9a1 1 0 0 1 1 1V18a1 1 0 0 1-1 1H4a1 1 0 0 1-1-1z';
const FILE = 'M14 3H7a1 1 0 0 0-1 1v16a1 1 0 0 0 1 1h10a1 1 0 0 0 1-1V7zM14 3v4h4';

function entryIcon(isFolder: boolean): SVGElement {
  const icon = document.createElementNS(SVG, 'svg');
  icon.setAttribute('viewBox', '0 0 24 24');
  icon.setAttribute('class', isFolder ? 'folder' : 'file');
  const outline = document.createElementNS(SVG, 'path');
  outline.setAttribute('d', isFolder ? FOLDER : FILE);
  icon.append(outline);
  return icon;
}
