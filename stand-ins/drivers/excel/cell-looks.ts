/*
 * Keeps the looks of cells in the lists of the workbook's style sheet. A cell carries only a
 * number, its `s` attribute, which is a position in `cellXfs`; the entry there points on to fonts,
 * fills and number formats. Reading follows these numbers down to a format code or a lock.
 * Changing a look clones the entry, adjusts the clone and appends it, so other cells that share
 * the old number keep their look. Since positions serve as numbers, entries are only ever added at
 * the end of a list.
 */
import { format } from 'numfmt';
import type { SpreadsheetOperation } from '../../../src/contract/spreadsheet-driver.ts';
import { XmlElement, xml } from '../files/xml-tree.ts';
import type { CellValue } from './sheet-cells.ts';

/**
 * The order that the file format sets for the children of the style sheet. It decides where a list
 * goes that the workbook didn't have yet.
 */
const ORDER = [
  'numFmts',
  'fonts',
  'fills',
  'borders',
  'cellStyleXfs',
  'cellXfs',
  'cellStyles',
  'dxfs',
  'tableStyles',
  'colors',
  'extLst',
];
/**
 * Smaller numbers belong to built-in formats, so numbering of own ones starts here.
 */
const FIRST_OWN_FORMAT = 164;
const GENERAL = 'General';

/** Those that every Excel knows by their numbers, as it shows them in Russian. */
const KNOWN_FORMATS: Readonly<Record<string, string>> = {
  0: GENERAL,
  1: '0',
  2: '0.00',
  3: '#,##0',
  4: '#,##0.00',
  9: '0%',
  10: '0.00%',
  11: '0.00E+00',
  12: '# ?/?',
  13: '# ??/??',
  14: 'dd.mm.yyyy',
  15: 'dd.mmm.yy',
  16: 'dd.mmm',
  17: 'mmm.yy',
  18: 'h:mm AM/PM',
  19: 'h:mm:ss AM/PM',
  20: 'h:mm',
  21: 'h:mm:ss',
  22: 'dd.mm.yyyy h:mm',
  37: '#,##0;-#,##0',
  38: '#,##0;[Red]-#,##0',
  39: '#,##0.00;-#,##0.00',
  40: '#,##0.00;[Red]-#,##0.00',
  45: 'mm:ss',
  46: '[h]:mm:ss',
  47: 'mm:ss.0',
  48: '##0.0E+0',
  49: '@',
};

type Format = Extract<SpreadsheetOperation, { op: 'format' }>;
export type CellLook = Partial<Omit<Format, 'op' | 'sheet' | 'range'>>;

/** The looks that the cells of a workbook refer to by number. */
export class CellLooks {
  readonly #root: XmlElement;
  /** The new look for an old one with a change. */
  readonly #changed = new Map<string, number>();

  constructor(root: XmlElement) {
    this.#root = root;
  }

  /**
   * Creates the list if it is missing, so even looking up a cell's entry can add an empty
   * `cellXfs`.
   */
  #list(name: string): XmlElement {
    return this.#root.child(name) ?? this.#root.appendInOrder(new XmlElement(name), ORDER);
  }

  /** Answers with its number. */
  #add(list: string, entry: XmlElement): number {
    const holder = this.#list(list);
    // The count before appending is the position of the new entry: in a list of three, the fourth
    // gets number 3 and `count` becomes 4.
    const count = holder.elements.length;
    holder.append(entry).set('count', count + 1);
    return count;
  }

  /**
   * A cell without `s` uses entry 0. A number past the end of the list gives null, which callers
   * treat as default formatting.
   */
  #of(cell: XmlElement): XmlElement | null {
    return this.#list('cellXfs').elements[Number(cell.get('s') ?? 0)] ?? null;
  }

  formatOf(cell: XmlElement): string {
    const id = this.#of(cell)?.get('numFmtId') ?? '0';
    // The workbook's own definition wins over the built-in one with the same number; a number
    // found in neither counts as General.
    const own = this.#root.child('numFmts')?.elements.find((one) => one.get('numFmtId') === id);
    return own?.get('formatCode') ?? KNOWN_FORMATS[id] ?? GENERAL;
  }

  /** What the person sees, where that isn't the value itself. */
  shownText(cell: XmlElement, value: CellValue): string | null {
    const code = this.formatOf(cell);
    if (typeof value !== 'number' || code === GENERAL || code === '@') return null;
    try {
      // With the format 0%, 0.5 becomes 50% and is returned; 5 with the format 0 stays 5, so the
      // answer is null and the caller uses the value.
      const text = format(code, value, { locale: 'ru' });
      return text === String(value) ? null : text;
    } catch {
      // A code that the formatter rejects counts as having no special text.
      return null;
    }
  }

  isLocked(cell: XmlElement | null): boolean {
    // Cells are locked unless their entry says otherwise, so a missing cell, entry, `protection`
    // or attribute all mean locked.
    const locked = cell && this.#of(cell)?.child('protection')?.get('locked');
    return locked !== '0' && locked !== 'false';
  }

  change(cell: XmlElement, look: CellLook): void {
    // The old number and the wanted change together determine the result. Giving a thousand cells
    // of one look the same fill thus adds one entry instead of a thousand.
    const key = `${cell.get('s') ?? 0} ${JSON.stringify(look)}`;
    const known = this.#changed.get(key) ?? this.#addChanged(cell, look);
    this.#changed.set(key, known);
    cell.set('s', known);
  }

  #addChanged(cell: XmlElement, { numberFormat, fillColor, align, ...letters }: CellLook): number {
    // Starting from a clone keeps whatever the change doesn't mention, such as borders or
    // protection.
    const entry = this.#of(cell)?.clone() ?? xml('<xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0"/>');
    if (numberFormat !== undefined) entry.set('numFmtId', this.#formatId(numberFormat)).set('applyNumberFormat', 1);
    // Only font properties should be left here. Keys that are present but undefined don't count,
    // or a font would be copied for nothing.
    if (Object.values(letters).some((value) => value !== undefined)) {
      const font = this.#list('fonts').elements[Number(entry.get('fontId') ?? 0)]?.clone() ?? new XmlElement('font');
      setLetters(font, letters);
      entry.set('fontId', this.#add('fonts', font)).set('applyFont', 1);
    }
    if (fillColor !== undefined) {
      const fill = xml('<fill><patternFill patternType="solid"><fgColor/><bgColor indexed="64"/></patternFill></fill>');
      fill.descendants('fgColor').next().value?.set('rgb', argb(fillColor));
      entry.set('fillId', this.#add('fills', fill)).set('applyFill', 1);
    }
    if (align !== undefined) {
      // An existing alignment is reused, so its other attributes survive. It goes first because
      // the format wants it before `protection`.
      const alignment = entry.child('alignment') ?? new XmlElement('alignment');
      entry.prepend(alignment.set('horizontal', align)).set('applyAlignment', 1);
    }
    return this.#add('cellXfs', entry);
  }

  #formatId(code: string): number {
    // The key is text, so even General, found under '0', passes the check below.
    const known = Object.entries(KNOWN_FORMATS).find(([, format]) => format === code)?.[0];
    if (known) return Number(known);
    const own = this.#root.child('numFmts')?.elements ?? [];
    const same = own.find((one) => one.get('formatCode') === code);
    if (same) return Number(same.get('numFmtId'));
    // One more than the highest number in use: 164 and 170 lead to 171, and an empty list to 164.
    const id = Math.max(FIRST_OWN_FORMAT - 1, ...own.map((one) => Number(one.get('numFmtId')))) + 1;
    // Formats are referred to by `numFmtId`, not by position, so the position that this call
    // answers with is ignored.
    this.#add('numFmts', new XmlElement('numFmt').set('numFmtId', id).set('formatCode', code));
    return id;
  }

  /** A look that a rule puts over others; answers with its number. */
  addOverlay({ fillColor, ...letters }: CellLook): number {
    const overlay = new XmlElement('dxf');
    const font = new XmlElement('font');
    setLetters(font, letters);
    if (font.elements.length > 0) overlay.append(font);
    if (fillColor) {
      const fill = xml('<fill><patternFill patternType="solid"><fgColor/><bgColor/></patternFill></fill>');
      // Both colors are set because overlays take a solid fill from the background color, unlike
      // the fills of cells.
      for (const color of fill.descendants('fgColor', 'bgColor')) color.set('rgb', argb(fillColor));
      overlay.append(fill);
    }
    return this.#add('dxfs', overlay);
  }
}

/**
 * Drops the leading sign and puts full opacity in front: #1a2b3c becomes FF1A2B3C.
 */
const argb = (color: string) => `FF${color.slice(1).toUpperCase()}`;

/**
 * Undefined leaves a property as it is, while false removes it. Each element is put in front of
 * the earlier ones, so with all three set the font begins with `b`, `i`, `color`.
 */
function setLetters(font: XmlElement, { bold, italic, fontColor }: CellLook): void {
  if (fontColor !== undefined) {
    font.child('color')?.remove();
    font.prepend(new XmlElement('color').set('rgb', argb(fontColor)));
  }
  for (const [name, isOn] of [
    ['i', italic],
    ['b', bold],
  ] as const) {
    if (isOn === undefined) continue;
    font.child(name)?.remove();
    if (isOn) font.prepend(new XmlElement(name));
  }
}
