export interface FenceMarker {
  readonly char: string;
  readonly length: number;
}

/** Quote marks and list markers before a line's own text. */
const CONTAINERS = '[ \\t>]*(?:(?:[-*+]|\\d{1,9}[.)])[ \\t]+)*';
const OPENING_RUN = '(?:(`{3,}(?=[^`]*$)|~{3,})|([$]{2,})[ \\t]*\\r?$)';
const OPENING = new RegExp(`^${CONTAINERS}${OPENING_RUN}`);
const TOP_LEVEL_OPENING = new RegExp(`^ {0,3}${OPENING_RUN}`);
const CLOSING = /^[ \t>]*(`{3,}|~{3,}|\${2,})[ \t]*\r?$/;

/** The fence of code or of a formula that a line opens, also inside quotes and lists. */
export function opensFence(line: string): FenceMarker | null {
  return markerOf(OPENING.exec(line));
}

/** The same for a line that stands in no quote and no list. */
export function topLevelFence(line: string): FenceMarker | null {
  return markerOf(TOP_LEVEL_OPENING.exec(line));
}

export function closesFence(line: string, fence: FenceMarker): boolean {
  const run = CLOSING.exec(line)?.[1];
  return run ? run.startsWith(fence.char) && run.length >= fence.length : false;
}

export function closesTopLevelFence(line: string, fence: FenceMarker): boolean {
  return /^ {0,3}[`~$]/.test(line) && closesFence(line, fence);
}

function markerOf(match: RegExpExecArray | null): FenceMarker | null {
  const run = match?.[1] ?? match?.[2];
  return run ? { char: run.charAt(0), length: run.length } : null;
}

interface FencedCode {
  readonly info: string;
  readonly code: string;
  /** Its end is still to come. */
  readonly open: boolean;
}

/** The code of a block that is one fence and nothing else, told without looking at each of its lines. */
export function fencedCode(block: string, growing: boolean): FencedCode | null {
  const firstBreak = block.indexOf('\n');
  const firstLine = block.slice(0, Math.max(0, firstBreak));
  const fence = topLevelFence(firstLine);
  if (!fence || fence.char === '$' || firstLine.startsWith(' ')) return null;
  const info = firstLine.slice(fence.length).trim();
  const body = block.slice(firstBreak + 1).trimEnd();
  const lastLine = body.lastIndexOf('\n') + 1;
  if (closesTopLevelFence(body.slice(lastLine), fence)) return { info, code: body.slice(0, lastLine), open: false };
  const code = block.slice(firstBreak + 1);
  return { info, code: growing ? withoutClosingRun(code, fence) : code, open: growing };
}

/** Without a last line that is about to close the code. */
export function withoutClosingRun(code: string, { char }: FenceMarker): string {
  const lastLine = code.lastIndexOf('\n') + 1;
  return /^[ \t>]*(`+|~+)$/.exec(code.slice(lastLine))?.[1]?.startsWith(char) ? code.slice(0, lastLine) : code;
}
