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
