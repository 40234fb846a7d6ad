import { closesFence, type FenceMarker, opensFence, withoutClosingRun } from './fences.ts';
import { lineStart } from './growing-text.ts';
import { unifyFormulas } from './unify-formulas.ts';

interface RepairedAnswer {
  readonly markdown: string;
  /** How much of the end isn't shown yet. */
  readonly heldChars: number;
  /** While the answer grows: it ends within a block of code. */
  readonly openFence?: true;
}

interface OpenFence extends FenceMarker {
  readonly start: number;
  /** What had been given out before it. */
  readonly before: string;
}

const INDENTED_CODE = 4;
const COMMENT = /^[ \t>]*<!--/;
const LIST_ITEM = /^[ \t>]*(?:[-*+]|\d{1,9}[.)])[ \t]/;

/**
 * An answer's Markdown as the parser takes it: formulas in one form, and while the answer grows, without an end that
 * would show its marks. Code passes through as it is.
 */
export function answerSource(raw: string, streaming: boolean): RepairedAnswer {
  let markdown = '';
  let pending = 0;
  let fence: OpenFence | null = null;
  let afterBlank = true;
  let inIndentedCode = false;
  let listIndent = 0;
  let commentEnd = 0;

  const giveOut = (start: number, end: number) => {
    markdown += unifyFormulas(raw.slice(pending, start), false).text + raw.slice(start, end);
    pending = end;
  };

  for (let start = 0, next = 0; start < raw.length; start = next) {
    const newline = raw.indexOf('\n', start);
    next = newline < 0 ? raw.length : newline + 1;
    const line = raw.slice(start, newline < 0 ? next : newline);
    const blank = !line.trim();
    if (fence) {
      giveOut(start, next);
      if (closesFence(line, fence)) fence = null;
    } else if (start < commentEnd) {
      // What looks like code there belongs to the comment.
    } else if (!blank && (afterBlank || inIndentedCode) && indentOf(line) >= listIndent + INDENTED_CODE) {
      giveOut(start, next);
      inIndentedCode = true;
    } else if (!blank) {
      inIndentedCode = false;
      if (COMMENT.test(line)) {
        const end = raw.indexOf('-->', start);
        commentEnd = end < 0 && streaming ? raw.length : end;
      }
      const opened = opensFence(line);
      if (opened) {
        giveOut(start, start);
        if (streaming && newline < 0 && mayBeDiagram(line, opened)) return { markdown, heldChars: raw.length - start };
        fence = { ...opened, start, before: markdown };
        giveOut(start, next);
      }
    }
    afterBlank = blank;
    listIndent = listIndentAfter(line, listIndent);
  }

  if (!fence) return withTail(markdown, raw.slice(pending), streaming);
  if (!streaming) return { markdown, heldChars: 0 };
  if (fence.char === '$') return { markdown: fence.before, heldChars: raw.length - fence.start };
  const shown = withoutClosingRun(markdown, fence);
  return { markdown: shown, heldChars: markdown.length - shown.length, openFence: true };
}

function withTail(markdown: string, tail: string, streaming: boolean): RepairedAnswer {
  const visible = streaming ? heldTailStart(tail) : tail.length;
  const { text, heldFrom } = unifyFormulas(tail.slice(0, visible), streaming);
  return { markdown: markdown + text, heldChars: tail.length - (heldFrom ?? visible) };
}

/** Whether the line of a fence, as far as it has come, may name a diagram. */
function mayBeDiagram(line: string, { char }: FenceMarker): boolean {
  return char !== '$' && 'mermaid'.startsWith(line.slice(line.lastIndexOf(char) + 1).trim());
}

function indentOf(line: string): number {
  const spaces = /^[ \t]*/.exec(line)?.[0] ?? '';
  return spaces.replaceAll('\t', '    ').length;
}

function listIndentAfter(line: string, listIndent: number): number {
  const item = LIST_ITEM.exec(line);
  if (item) return item[0].length;
  return /^ {0,3}\S/.test(line) ? 0 : listIndent;
}

/** List markers, rules, underlines, fences: what means nothing yet, or something else, before more has come. */
const ONLY_MARKS = /^(?:[\s>*+\-_=#`~|:!]|\d{1,9}[.)]\s)*(?:\d{1,9}[.)]?\s*)?$/;
const HALF_DEFINITION =
  /^[\s>]*\[[^\]]+\]:[\s>]*(?:(?:<[^<>\n]*>?|[^\s<]\S*)(?:[\s>]+(?:"[^"]*"?|'[^']*'?|\([^)]*\)?)?\s*)?)?$/;
const HALF_DETAILS = /^[\s>]*<(?:\/?d(?:e[^<>]*)?|\/?s(?:u[^<>]*)?|\/)?$/i;
/** Its title may still come. */
const UNNAMED_DETAILS = /^<details[^<>]*>[\s>]*(?:<(?:su[^<>]*>?\s*|s)?)?$/i;
/** It may still define a link or a footnote. */
const HALF_LABEL = /^[\s>]*\[[^\]]{0,80}\]?$/;
const TABLE_ROW = /^[\s>:-]*\||\S \|(?: |$)/;
const DASHES = /^[\s>|:-]*$/;

/** From where on the end of a growing text would show in a wrong form for a moment; its length when nothing would. */
function heldTailStart(run: string): number {
  const lastLine = lineStart(run, run.length);
  const headLine = lineStart(run, lastLine - 1);
  const beforeHead = run.slice(lineStart(run, headLine - 1), Math.max(0, headLine - 1));
  const head = run.slice(headLine, Math.max(0, lastLine - 1));
  const last = run.slice(lastLine);
  if (isRow(head) && !isRow(beforeHead) && DASHES.test(last)) {
    return isDashRow(last, head) ? run.length : headLine;
  }
  const definition = lineStart(run, run.lastIndexOf(']:'));
  const defines = run.slice(definition);
  if (HALF_DEFINITION.test(defines) && !/\n[ \t>]*\n/.test(defines)) return definition;
  const details = run.lastIndexOf('<details');
  if (details >= 0 && UNNAMED_DETAILS.test(run.slice(details))) return details;
  return (isRow(last) && !isRow(head)) || isHalfWritten(last) ? lastLine : run.length;
}

const isHalfWritten = (line: string) => ONLY_MARKS.test(line) || HALF_DETAILS.test(line) || HALF_LABEL.test(line);

/** Code may hold a bar anywhere. */
const isRow = (line: string) => TABLE_ROW.test(line.replace(/(`+)(?:.*?\1|.*$)/g, ''));

/** Whether the line under its head makes a table. */
function isDashRow(line: string, head: string): boolean {
  const columns = cellsOf(line);
  return columns.length >= cellsOf(head).length && columns.every((column) => column.includes('-'));
}

const cellsOf = (row: string) =>
  row
    .replace(/^[\s>]*\|?/, '')
    .replace(/\|?\s*$/, '')
    .split(/(?<!\\)\|/);
