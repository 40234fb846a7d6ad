import { isTotalLabel } from '../../../src/dashboard-spec/charts/chart-labels.ts';

const FIGURE = /^[\d\s.,%+−–-]*$/;
const MAYBE_TOTAL = /итог|всего|total/i;
const OTHER_TOTAL =
  /^(?:(?:общий|промежуточный) итог|итог|всего (?:по|за|к|на|в)|sub-?total|total (?:for|by))(?![\p{L}])/iu;
/** Excel closes each group with «Москва Итог», and the last one with this. */
const LAST_OF_GROUPS = /^(?:общий итог|grand total)$/i;
const GROUP_TOTAL = /\s(?:Итог|Total)$/;

/** The words with which a row begins. */
function labelsOf(row: readonly string[]): readonly string[] {
  const start = row.findIndex((cell) => !FIGURE.test(cell));
  const end = start < 0 ? 0 : row.findIndex((cell, place) => place > start && cell !== '' && FIGURE.test(cell));
  return start < 0 ? [] : row.slice(start, end < 0 ? undefined : end);
}

export function isTotal(row: readonly string[], hasGroups = false): boolean {
  return labelsOf(row).some((written) => {
    const label = written.trim();
    if (!MAYBE_TOTAL.test(label)) return false;
    return isTotalLabel(label) || OTHER_TOTAL.test(label) || (hasGroups && GROUP_TOTAL.test(label));
  });
}

export const endsGroups = (row: readonly string[]) => labelsOf(row).some((label) => LAST_OF_GROUPS.test(label.trim()));

const MOST_SUMS_ABOVE = 3;

/** The row that names the columns: titles fill one cell above it, and some people write their sums there. */
export function placeOfNames(rows: readonly (readonly string[])[]): number {
  const filled = (place: number) => (rows[place] ?? []).filter((cell) => cell !== '');
  const first = rows.findIndex((_, place) => filled(place).length > 1);
  for (let place = Math.max(first, 0); place <= first + MOST_SUMS_ABOVE; place += 1) {
    const cells = filled(place);
    if (cells.length > 1 && !cells.some((cell) => FIGURE.test(cell))) return place;
    if (labelsOf(cells).length > 0 && !isTotal(cells)) break;
  }
  return Math.max(first, 0);
}
