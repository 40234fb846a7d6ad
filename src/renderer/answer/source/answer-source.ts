import { closesFence, type FenceMarker, opensFence } from './fences.ts';
import { heldTailStart } from './held-tail.ts';
import { scanText } from './scan-text.ts';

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

  const giveOut = (start: number, end: number) => {
    markdown += scanText(raw.slice(pending, start), false).text + raw.slice(start, end);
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
    } else if (!blank && (afterBlank || inIndentedCode) && indentOf(line) >= listIndent + INDENTED_CODE) {
      giveOut(start, next);
      inIndentedCode = true;
    } else if (!blank) {
      inIndentedCode = false;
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
  const { text, heldFrom } = scanText(tail.slice(0, visible), streaming);
  return { markdown: markdown + text, heldChars: tail.length - (heldFrom ?? visible) };
}

/** Whether the line of a fence, as far as it has come, may name a diagram. */
function mayBeDiagram(line: string, { char }: FenceMarker): boolean {
  return char !== '$' && 'mermaid'.startsWith(line.slice(line.lastIndexOf(char) + 1).trim());
}

/** Without a last line that is about to close the code. */
export function withoutClosingRun(code: string, { char }: FenceMarker): string {
  const lastLine = code.lastIndexOf('\n') + 1;
  return /^[ \t>]*(`+|~+)$/.exec(code.slice(lastLine))?.[1]?.startsWith(char) ? code.slice(0, lastLine) : code;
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
