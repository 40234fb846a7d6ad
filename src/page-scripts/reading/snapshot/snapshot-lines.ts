/*
 * Turns the items of a walk into indented outline lines, and cuts a window of whole lines out of
 * the finished text. Writing is recursive: a node writes its own line and hands its children back
 * to the writer of items, two blanks further in. Runs of text are gathered until a break or a node
 * ends them.
 */
import { scrubCards } from '../../../shared/card-numbers.ts';
import { cutText } from '../../../shared/cut-text.ts';
import { shortText } from '../../seeing/clean-text.ts';
import { plain, TEXT_CHARS } from './snapshot-text.ts';
import { BREAK, type SnapshotItem, type SnapshotNode } from './snapshot-walk.ts';

export interface WrittenLines {
  readonly text: string;
  /** How many texts were shortened. */
  readonly cut: number;
}

const isNode = (item: SnapshotItem): item is SnapshotNode => typeof item === 'object' && 'line' in item;

/** Breaks and what nobody sees tell nothing. */
export const isSilent = (item: SnapshotItem) => typeof item !== 'string' && !isNode(item);

export function writeLines(items: readonly SnapshotItem[], redacted: string): WrittenLines {
  let cut = 0;
  const run = (texts: readonly SnapshotItem[]) => {
    // Cards go before the text is shortened, or a cut through a number would leave part of it. 290
    // letters, a blank and a card of 19 characters make 310; with an eight-letter mark they are
    // 299 and fit into 300.
    const text = scrubCards(texts.filter((item) => typeof item === 'string').join(' '), redacted);
    if (text.length > TEXT_CHARS) cut += 1;
    return plain(shortText(text, TEXT_CHARS));
  };

  const writeNode = ({ line, value, children }: SnapshotNode, indent: string): string[] => {
    const told = children.filter((item) => !isSilent(item));
    // A value takes the place after the colon, so texts among the children get lines of their own
    // below.
    if (value !== null) return [`${indent}- ${line}: ${plain(value)}`, ...writeItems(children, `${indent}  `)];
    if (told.length === 0) return [`${indent}- ${line}`];
    // With texts alone the node stays on one line: `- paragraph: Чай и кофе`.
    if (!told.some(isNode)) return [`${indent}- ${line}: ${run(told)}`];
    return [`${indent}- ${line}:`, ...writeItems(children, `${indent}  `)];
  };

  const writeItems = (list: readonly SnapshotItem[], indent: string): string[] => {
    const lines: string[] = [];
    let texts: string[] = [];
    const endRun = () => {
      if (texts.length > 0) lines.push(`${indent}- text: ${run(texts)}`);
      texts = [];
    };
    for (const item of list)
      if (typeof item === 'string') texts.push(item);
      else if (item === BREAK) endRun();
      else if (isNode(item)) {
        // Text before a node must be written before it, or the order of the page is lost.
        endRun();
        lines.push(...writeNode(item, indent));
      }
    // The last run has nothing after it to end it.
    endRun();
    return lines;
  };
  return { text: writeItems(items, '').join('\n'), cut };
}

/** Whole lines of a text from a place on, and where to go on. */
export function windowOf(
  text: string,
  offset: number,
  maxChars: number,
): { readonly text: string; readonly truncated: boolean } {
  const asked = Math.min(Math.max(0, Math.floor(offset)), text.length);
  const lineEnd = text.indexOf('\n', asked);
  // A place within a line moves on to the next line: with lines of 16 characters, 20 becomes 34.
  // Within the last line nothing is left to show.
  const start = asked === 0 || text[asked - 1] === '\n' ? asked : lineEnd < 0 ? text.length : lineEnd + 1;
  const rest = text.slice(start);
  if (rest.length > maxChars) {
    // The search includes the place maxChars itself, so lines that fill the limit exactly are
    // kept. With a limit of 20 the break at 16 is found, 0–16 is shown, and the next offset is 17,
    // past the break.
    const lastEnd = rest.lastIndexOf('\n', maxChars);
    const shown = lastEnd > 0 ? rest.slice(0, lastEnd) : cutText(rest, maxChars);
    const end = start + shown.length;
    const next = lastEnd > 0 ? end + 1 : end;
    return {
      text: `${shown}\n[truncated: showed characters ${start}–${end} of ${text.length}; continue with offset=${next}]`,
      truncated: true,
    };
  }
  const note = start > 0 ? `\n[end of snapshot: showed characters ${start}–${text.length} of ${text.length}]` : '';
  return { text: rest + note, truncated: false };
}
