import { escapeXml, XmlElement, xml } from '../files/xml-tree.ts';
import { areaAround, type CellArea, type CellPlace, cellName, parseArea, parseCell } from './addresses.ts';
import { movedFormula } from './formulas.ts';

export type CellValue = number | string | boolean | null;

interface Row {
  readonly element: XmlElement;
  readonly cells: Map<number, XmlElement>;
}

/** The cells of one sheet, as its part of the file holds them. */
export class SheetCells {
  readonly root: XmlElement;
  readonly #data: XmlElement;
  readonly #rows = new Map<number, Row>();
  #lastRow = 0;
  readonly #sharedFormulas = new Map<XmlElement, string>();
  readonly #sharedTexts: readonly string[];

  constructor(root: XmlElement, sharedTexts: readonly string[]) {
    this.root = root;
    this.#sharedTexts = sharedTexts;
    this.#data = root.child('sheetData') ?? new XmlElement('sheetData');
    for (const element of this.#data.elements) {
      const number = Number(element.get('r') ?? this.#lastRow + 1);
      this.#lastRow = Math.max(this.#lastRow, number);
      const cells = new Map<number, XmlElement>();
      let lastColumn = 0;
      for (const cell of element.elements) {
        lastColumn = parseCell(cell.get('r') ?? '')?.column ?? lastColumn + 1;
        cells.set(lastColumn, cell);
      }
      this.#rows.set(number, { element, cells });
    }
    this.#readSharedFormulas();
  }

  /** Formulas that are written once for several cells, as they read in each of them. */
  #readSharedFormulas(): void {
    const masters = new Map<string, { readonly text: string; readonly place: CellPlace }>();
    for (const [place, cell] of this.filled()) {
      const formula = cell.child('f');
      if (formula?.get('t') !== 'shared') continue;
      const id = formula.get('si') ?? '';
      if (formula.text) masters.set(id, { text: formula.text, place });
      const master = masters.get(id);
      if (!master) continue;
      const text = movedFormula(master.text, place.row - master.place.row, place.column - master.place.column);
      this.#sharedFormulas.set(cell, text);
    }
  }

  /** To be called before a change: a cell can't be changed while others rest on its formula. */
  giveOwnFormulas(): void {
    if (this.#sharedFormulas.size === 0) return;
    for (const [cell, text] of this.#sharedFormulas) {
      const formula = cell.child('f');
      if (formula?.get('t') !== 'shared') continue;
      formula.before(new XmlElement('f').append(escapeXml(text)));
      formula.remove();
    }
    this.#sharedFormulas.clear();
  }

  formula(cell: XmlElement | null): string | null {
    return (cell && this.#sharedFormulas.get(cell)) ?? (cell?.child('f')?.text || null);
  }

  hasFormulas(): boolean {
    for (const [, cell] of this.filled()) if (cell.child('f')) return true;
    return false;
  }

  /** Whether a formula has never been calculated: some programs leave that to Excel. */
  lacksResults(): boolean {
    for (const [, cell] of this.filled()) if (cell.child('f') && this.value(cell) === null) return true;
    return false;
  }

  /** Whether formulas have other results than zeros, which programs store that can't calculate. */
  hasTrueResults(): boolean {
    for (const [, cell] of this.filled()) if (cell.child('f') && this.value(cell)) return true;
    return false;
  }

  *hiddenRows(): Generator<number> {
    for (const [row, { element }] of this.#rows) if (isTrue(element.get('hidden'))) yield row;
  }

  cell({ row, column }: CellPlace): XmlElement | null {
    return this.#rows.get(row)?.cells.get(column) ?? null;
  }

  row(row: number): XmlElement | null {
    return this.#rows.get(row)?.element ?? null;
  }

  /** Row by row, those without a value included. */
  *filled(area?: CellArea): Generator<[CellPlace, XmlElement]> {
    if (!area) {
      for (const [row, { cells }] of this.#rows) for (const [column, cell] of cells) yield [{ row, column }, cell];
      return;
    }
    const bottom = Math.min(area.bottom, this.#lastRow);
    for (let row = area.top; row <= bottom; row += 1) {
      for (const [column, cell] of this.#rows.get(row)?.cells ?? []) {
        if (column >= area.left && column <= area.right) yield [{ row, column }, cell];
      }
    }
  }

  /** The area with everything that has a value or a formula. */
  used(): CellArea | null {
    return areaAround(this.#contents());
  }

  *#contents(): Generator<CellPlace> {
    for (const [place, cell] of this.filled()) if (hasContent(cell)) yield place;
  }

  ensure(place: CellPlace): XmlElement {
    const known = this.cell(place);
    if (known) return known;
    const row = this.#rows.get(place.row) ?? this.#addRow(place.row);
    const cell = new XmlElement('c').set('r', cellName(place));
    // A cell without a look of its own has that of its row, or of its column.
    const style = (row.element.get('customFormat') && row.element.get('s')) ?? this.#columnStyle(place.column);
    if (style) cell.set('s', style);
    this.#put(row, place.column, cell);
    return cell;
  }

  #columnStyle(column: number): string | null {
    const covers = (one: XmlElement) => Number(one.get('min')) <= column && column <= Number(one.get('max'));
    return this.root.child('cols')?.elements.find(covers)?.get('style') ?? null;
  }

  /** Gives a cell to a place, which then has no other; null empties it. */
  place(place: CellPlace, cell: XmlElement | null): void {
    this.cell(place)?.remove();
    this.#rows.get(place.row)?.cells.delete(place.column);
    if (!cell) return;
    this.#put(this.#rows.get(place.row) ?? this.#addRow(place.row), place.column, cell.set('r', cellName(place)));
  }

  #put({ element, cells }: Row, column: number, cell: XmlElement): void {
    const next = Math.min(...[...cells.keys()].filter((other) => other > column));
    const follower = cells.get(next);
    // Where the row begins and ends may be wrong now, and needn't be said.
    element.set('spans', null);
    if (follower) follower.before(cell);
    else element.append(cell);
    cells.set(column, cell);
    // They are read row by row.
    if (follower) {
      const sorted = [...cells].sort(([one], [other]) => one - other);
      cells.clear();
      for (const [key, value] of sorted) cells.set(key, value);
    }
  }

  #addRow(number: number): Row {
    const row: Row = { element: new XmlElement('row').set('r', number), cells: new Map() };
    this.#rows.set(number, row);
    if (number > this.#lastRow) {
      this.#lastRow = number;
      this.#data.append(row.element);
      return row;
    }
    const sorted = [...this.#rows].sort(([one], [other]) => one - other);
    sorted[sorted.findIndex(([key]) => key === number) + 1]?.[1].element.before(row.element);
    this.#rows.clear();
    for (const [key, value] of sorted) this.#rows.set(key, value);
    return row;
  }

  value(cell: XmlElement | null): CellValue {
    const written = cell?.child('v')?.text;
    const type = cell?.get('t') ?? 'n';
    if (type === 'inlineStr') return [...(cell?.child('is')?.descendants('t') ?? [])].map(({ text }) => text).join('');
    if (written === undefined || (written === '' && type !== 'str')) return null;
    if (type === 's') return this.#sharedTexts[Number(written)] ?? '';
    if (type === 'b') return isTrue(written);
    return type === 'n' ? Number(written) : written;
  }

  /** Areas that are shown as one cell each, with what their first one holds. */
  merged(): readonly CellArea[] {
    return this.root.child('mergeCells')?.elements.flatMap((one) => parseArea(one.get('ref') ?? '') ?? []) ?? [];
  }

  /** Array formulas that fill more than their own cell. */
  *arrays(): Generator<CellArea> {
    for (const [, cell] of this.filled()) {
      const formula = cell.child('f');
      const area = formula?.get('t') === 'array' ? parseArea(formula.get('ref') ?? '') : null;
      if (area && (area.bottom > area.top || area.right > area.left)) yield area;
    }
  }
}

export const isTrue = (written: string | null | undefined) => written === '1' || written === 'true';
export const isError = (cell: XmlElement) => cell.get('t') === 'e';
export const hasContent = (cell: XmlElement) =>
  cell.child('v') !== null || cell.child('is') !== null || cell.child('f') !== null;

/** Writes a value, and for a formula its result. Errors are texts such as "#DIV/0!". */
export function setValue(cell: XmlElement, value: CellValue, formula: string | null = null): void {
  const known = cell.child('f');
  const kept = formula !== null && known?.text === formula ? known : null;
  for (const part of cell.elements) if (part !== kept && part.name !== 'extLst') part.remove();
  cell.set('t', null);
  if (formula !== null && !kept) cell.prepend(new XmlElement('f').append(escapeXml(formula)));
  if (value === null) return;
  if (typeof value === 'string' && formula === null && !ERRORS.test(value)) {
    cell
      .set('t', 'inlineStr')
      .append(xml('<is/>').append(new XmlElement('t').set('xml:space', 'preserve').append(escapeXml(value))));
    return;
  }
  const type = typeof value === 'boolean' ? 'b' : typeof value === 'number' ? null : ERRORS.test(value) ? 'e' : 'str';
  const written = typeof value === 'boolean' ? Number(value) : value;
  cell.set('t', type).append(new XmlElement('v').append(escapeXml(String(written))));
}

export const ERRORS = /^#(?:NULL!|DIV\/0!|VALUE!|REF!|NAME\?|NUM!|N\/A|SPILL!|CALC!|GETTING_DATA)$/;
