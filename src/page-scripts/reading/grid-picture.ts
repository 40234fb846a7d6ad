/*
 * Turns a grid of small cells into text, either as a picture with a legend or as rows of numbered
 * cells. Both ways place the cells by their coordinates, reduce each one to a look and take a sign
 * for that look. Signs that a cell doesn't bring along come from the legend kept with the page's
 * element numbers, so equal looks have equal signs in both and in later drawings, until the
 * numbers start anew.
 */
import { cleanText, renderedText, shortText } from '../seeing/clean-text.ts';
import { styleOf } from '../seeing/seen-element.ts';
import { elementNumbers, refOf } from './element-numbers.ts';
import { type GridCell, type IconGrid, SIGN_CHARS } from './icon-grids.ts';

/** How a cell looks. */
interface CellLook {
  /** Equal for equal looks. */
  readonly key: string;
  /** What it is drawn as, if it says so itself. */
  readonly sign?: string;
  readonly description: string;
}

const SVG_SIGN_CHARS = 2;
const TEXT_CHARS = 12;

/**
 * Takes the first that applies: a short text, the image, the background, the classes. The classes
 * are part of the key in all but the cases that bring their own sign, so one picture under two
 * classes gives two looks.
 */
export function lookOf(cell: Element): CellLook {
  const text =
    renderedText(cell) ||
    cleanText(cell.textContent) ||
    ['aria-label', 'alt', 'title'].map((name) => cleanText(cell.getAttribute(name))).find(Boolean) ||
    '';
  if (text && text.length <= SIGN_CHARS) return { key: `т:${text}`, sign: text, description: `текст «${text}»` };
  const image = cell.localName === 'img' ? cell : cell.querySelector('img');
  const source = image?.getAttribute('src') ?? '';
  // On SVG elements `className` is an object, not a string.
  const classes = typeof cell.className === 'string' ? cell.className : '';
  const background = source ? 'none' : styleOf(cell).backgroundImage;
  let description: string;
  if (/^data:image\/svg/i.test(source)) {
    const sign = svgTexts(source);
    description = `svg${sign && ` «${sign}»`} #${shortHash(source)}`;
    if (sign && sign.length <= SVG_SIGN_CHARS) return { key: description, sign, description };
  } else if (source.startsWith('data:')) description = `картинка #${shortHash(source)}`;
  else if (source) description = `картинка «${source.split(/[?#]/, 1)[0]?.split('/').at(-1)}»`;
  else if (background && background !== 'none') description = `фон #${shortHash(background)}`;
  else description = `класс «${cleanText(classes)}»${text && ` ${shortText(text, TEXT_CHARS)}`}`;
  const names = source && cleanText(classes);
  return {
    key: `${description}|${classes}`,
    description: names ? `${description} .${names.replaceAll(' ', '.')}` : description,
  };
}

function svgTexts(source: string): string {
  const comma = source.indexOf(',');
  const data = source.slice(comma + 1);
  try {
    // `atob` gives one character per byte, so the bytes must still be decoded as UTF-8, or
    // Cyrillic would come out garbled.
    const svg = /;base64,/i.test(source)
      ? new TextDecoder().decode(Uint8Array.from(atob(data), (sign) => sign.charCodeAt(0)))
      : decodeURIComponent(data);
    const texts = Array.from(svg.matchAll(/<text\b[^>]*>(.*?)<\/text>/gis), ([, text = '']) => text);
    return cleanText(texts.join(' ').replace(/<[^>]*>/g, ''));
  } catch {
    // Broken base64 or percent signs throw; the picture is then known by its hash alone.
    return '';
  }
}

/** Enough to tell the pictures of a page apart: five signs. */
function shortHash(text: string): string {
  let hash = 5381;
  for (let index = 0; index < text.length; index += 1) hash = (Math.imul(hash, 33) + text.charCodeAt(index)) | 0;
  // The shift makes the number unsigned, so no minus sign takes up one of the five places.
  return (hash >>> 0).toString(36).slice(0, 5);
}

/** Without those that look like digits. */
const SIGNS = 'ABCDEFGHJKLMNPQRSTUVWXYZ';

/** A look keeps its sign as long as the page keeps its numbers. */
function signOf({ key, sign }: CellLook): string {
  if (sign) return sign;
  const { legend } = elementNumbers();
  const known = legend.get(key);
  if (known) return known;
  // There are 24 letters: the first look gets A, the 24th Z, the 25th A1 and the 26th B1. Looks
  // with their own sign aren't counted.
  const round = Math.floor(legend.size / SIGNS.length);
  const next = `${SIGNS[legend.size % SIGNS.length]}${round || ''}`;
  legend.set(key, next);
  return next;
}

type PlacedCell = Element | undefined;

/**
 * Each distinct x makes a column and each distinct y a row, so cells line up only if their
 * coordinates are exactly equal. A place without a cell stays undefined; of two cells in one place
 * the later one counts.
 */
function placeCells(cells: readonly GridCell[]): PlacedCell[][] {
  const linesOf = (positions: readonly number[]) => [...new Set(positions)].sort((one, other) => one - other);
  const cols = linesOf(cells.map(({ x }) => x));
  const placed = new Map(cells.map(({ element, x, y }) => [`${x} ${y}`, element]));
  return linesOf(cells.map(({ y }) => y)).map((y) => cols.map((x) => placed.get(`${x} ${y}`)));
}

/** Draws a grid with a sign for each cell, and tells what the signs mean; numbers the cells. */
export function drawGrid({ host, cells, tag }: IconGrid): string[] {
  const rows = placeCells(cells);
  const cols = rows[0]?.length ?? 0;
  // Cells are numbered row by row, before anything else is written, so a grid seen for the first
  // time gets consecutive numbers. Gaps, or cells numbered earlier in another order, break the
  // sequence.
  const refs = rows.flat().map((cell) => cell && refOf(cell, 'c'));
  const first = Number(refs[0]?.slice(1));
  // Only then the place of a cell tells its number.
  const isCounted = refs.every((ref, index) => ref === `c${first + index}`);
  // With 3 columns and c5 as the first cell the formula reads 4+(строка−1)×3+столбец, so row 2,
  // column 1 is c8.
  const numbers = isCounted
    ? `c${first}–c${first + refs.length - 1} по строкам: номер = c${first === 1 ? '' : `${first - 1}+`}(строка−1)×${cols}+столбец`
    : 'см. table{n, as:"rows"}';

  // Counts the signs of this drawing alone, unlike the legend of the page, which outlives it.
  const legend: Record<string, { description: string; count: number }> = {};
  const pictures = rows.map((row, index) => {
    const signs = row.map((cell) => {
      if (!cell) return ' ';
      const look = lookOf(cell);
      const sign = signOf(look);
      legend[sign] = { description: look.description, count: (legend[sign]?.count ?? 0) + 1 };
      return sign;
    });
    // Three places and a space, as wide as the indent of the line with the column numbers.
    return `${String(index + 1).padStart(3)} ${signs.join(' ')}`;
  });
  const width = String(cols).length;
  const meanings = Object.entries(legend).map(([sign, { description, count }]) => `${sign} = ${description} ×${count}`);
  return [
    `[${refOf(host, 't')} сетка ${rows.length}×${cols} (${cells.length} ${tag})] клетки ${numbers}`,
    `    ${Array.from({ length: cols }, (_, index) => String(index + 1).padStart(width)).join(' ')}`,
    ...pictures,
    `легенда: ${meanings.join(' · ')}`,
  ];
}

/** Each row with the numbers of its cells. */
export function listGrid({ cells }: IconGrid): string[] {
  // Writes the number beside each sign, so it also serves grids whose numbers don't follow from
  // the place. Cells that were drawn before keep their numbers.
  return placeCells(cells).map((row, index) => {
    const tokens = row.map((cell) => (cell ? `[${refOf(cell, 'c')} ${signOf(lookOf(cell))}]` : '·'));
    return `строка ${index + 1}: ${tokens.join(' ')}`;
  });
}
