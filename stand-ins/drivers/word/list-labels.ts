/*
 * Works out the number or bullet that stands before a list item. The function that countListItems
 * returns keeps running counts between calls, so a skipped, repeated or reordered paragraph shifts
 * the numbers after it. A label is the level's text pattern with its placeholders filled from
 * those counts.
 */
import type { XmlElement } from '../files/xml-tree.ts';
import { listLevel } from './lists.ts';
import { numberingOf } from './look-css.ts';
import type { StyleSheet } from './styles.ts';
import type { WordPackage } from './word-package.ts';

export interface ListLabel {
  /** Such as "2.1." or "•". */
  readonly text: string;
  /** From 0. */
  readonly depth: number;
  /** How the list looks there. */
  readonly level: XmlElement;
}

/** Counts the items of a document's lists: to be asked for each paragraph once, in their order. */
export function countListItems(document: WordPackage, styles: StyleSheet) {
  /** How far each list has counted, by level. */
  const counted = new Map<string, number[]>();
  const begun = new Set<string>();
  return (paragraph: XmlElement): ListLabel | null => {
    const numbering = numberingOf(styles, paragraph);
    const level = numbering && listLevel(document, numbering);
    if (!level) return null;
    const depth = Number(numbering.child('w:ilvl')?.get('w:val') ?? 0);
    const list = numbering.child('w:numId')?.get('w:val') ?? '';
    // Lists of one kind go on with each other's numbers, unless they say where they start.
    const kind = level.parent?.get('w:abstractNumId') ?? '';
    // Cutting off the deeper levels makes them start afresh: after counts of [2, 3], an item at
    // depth 0 leaves [3], and the next one at depth 1 is 1 again.
    const counts = (counted.get(kind) ?? []).slice(0, depth + 1);
    // A list's own start counts once per depth, at its first item there; later items go on from
    // it.
    const start = begun.has(`${list} ${depth}`) ? null : ownStart(document, list, depth);
    begun.add(`${list} ${depth}`);
    // An own start of 5 is taken as it is. Without one the last count goes up by 1, and a level
    // not yet counted gives (1 - 1) + 1 = 1.
    counts[depth] = start ?? (counts[depth] ?? numberIn(level.child('w:start'), 1) - 1) + 1;
    counted.set(kind, counts);
    const format = formatOf(level);
    const written = level.child('w:lvlText')?.get('w:val') ?? '';
    const text =
      format === 'bullet'
        ? written.replace(/\p{Co}/gu, '•')
        : written.replace(/%(\d)/g, (_, place) => {
            // Each placeholder is written in the format of the level it names: "%1.%2." with
            // counts [2, 1] in decimals gives "2.1.".
            const above = level.parent?.elements.find((one) => one.get('w:ilvl') === String(place - 1));
            return numeral(counts[place - 1] ?? 1, above ? formatOf(above) : format);
          });
    // Items without a visible label have been counted by now all the same.
    return format === 'none' || text === '' ? null : { text, depth, level };
  };
}

const numberIn = (property: XmlElement | null | undefined, standard: number) =>
  Number(property?.get('w:val') ?? standard);
const formatOf = (level: XmlElement) => level.child('w:numFmt')?.get('w:val') ?? 'decimal';

function ownStart(document: WordPackage, list: string, depth: number): number | null {
  const number = document.related('numbering')?.elements.find((one) => one.get('w:numId') === list);
  const own = number?.elements.find((one) => one.name === 'w:lvlOverride' && one.get('w:ilvl') === String(depth));
  const start = own?.child('w:startOverride');
  return start ? numberIn(start, 1) : null;
}

/**
 * Must run from large to small, as numeral takes the first worth that fits: 14 gives x, then iv.
 */
const ROMAN = { m: 1000, cm: 900, d: 500, cd: 400, c: 100, xc: 90, l: 50, xl: 40, x: 10, ix: 9, v: 5, iv: 4, i: 1 };

function numeral(count: number, format: string): string {
  let text = String(count);
  // Letters repeat after z: 26 is z, 27 is aa, 28 is bb.
  if (/Letter$/.test(format)) text = String.fromCharCode(97 + ((count - 1) % 26)).repeat(Math.ceil(count / 26));
  if (/Roman$/.test(format)) {
    text = '';
    let rest = count;
    for (const [letters, worth] of Object.entries(ROMAN)) {
      while (rest >= worth) {
        text += letters;
        rest -= worth;
      }
    }
  }
  return format.startsWith('upper') ? text.toUpperCase() : text;
}
