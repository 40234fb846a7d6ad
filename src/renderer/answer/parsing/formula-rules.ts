/*
 * Two markdown-it rules turn what stands between double dollars into `formula` tokens that hold
 * the trimmed source. Both refuse a place without dollars and push nothing when silent; the block
 * rule then answers from the opening line alone, while the inline rule still moves on.
 */
import type { StateBlock, StateInline } from 'markdown-it';

const DOLLAR = 36;
const FENCE = /^ {0,3}\$\$\s*$/;

/** A formula on lines of its own, between two lines of double dollars. */
export function displayFormula(state: StateBlock, startLine: number, endLine: number, silent: boolean): boolean {
  const isFence = (line: number) => FENCE.test(state.getLines(line, line + 1, state.blkIndent, false));
  const isInside = (line: number) => state.isEmpty(line) || (state.sCount[line] ?? 0) >= state.blkIndent;
  if (!isFence(startLine)) return false;
  if (silent) return true;
  let end = startLine + 1;
  // A line indented less than the block, unless blank, ends the formula, so an unclosed one in a
  // list item can't swallow the text after the list.
  while (end < endLine && isInside(end) && !isFence(end)) end += 1;
  const formula = state.push('formula', 'div', 0);
  formula.content = state.getLines(startLine + 1, end, state.blkIndent, false).trim();
  state.line = end < endLine && isFence(end) ? end + 1 : end;
  return true;
}

/** A formula within a line, between two runs of as many dollars. */
export function formulaInText(state: StateInline, silent: boolean): boolean {
  if (state.src.charCodeAt(state.pos) !== DOLLAR) return false;
  const run = /^\$+/.exec(state.src.slice(state.pos, state.posMax))?.[0] ?? '';
  const start = state.pos + run.length;
  const end = run.length < 2 ? -1 : state.src.indexOf(run, start);
  const found = end > start && end < state.posMax;
  if (!silent && found) state.push('formula', 'span', 0).content = state.src.slice(start, end).trim();
  if (!silent && !found) state.pending += run;
  // Without a closer the whole run is passed over, or its rest would be tried as a shorter opener:
  // `$$$a$$` stays text.
  state.pos = found ? end + run.length : start;
  return true;
}
