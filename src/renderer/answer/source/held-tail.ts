/** List markers, rules, underlines, fences: what means nothing yet, or something else, before more has come. */
const ONLY_MARKS = /^(?:[\s>*+\-_=#`~|:]|\d{1,9}[.)]\s)*(?:\d{1,9}[.)]?\s*)?$/;
const HALF_DEFINITION = /^[\s>]*\[[^\]]+\]:\s*(?:\S+(?:\s+["'(].*)?)?$/;
const TABLE_ROW = /^[\s>:-]*\||\S \|(?: |$)/;
const DASHES = /^[\s>|:-]*$/;

/** From where on the end of a growing text would show in a wrong form for a moment; its length when nothing would. */
export function heldTailStart(run: string): number {
  const [beforeHead = '', head = '', last = ''] = ['', '', ...run.split('\n')].slice(-3);
  const lastLine = run.length - last.length;
  if (isRow(head) && !isRow(beforeHead) && DASHES.test(last)) {
    return isDashRow(last, head) ? run.length : lastLine - head.length - 1;
  }
  return (isRow(last) && !isRow(head)) || isHalfWritten(last) ? lastLine : run.length;
}

const isHalfWritten = (line: string) => ONLY_MARKS.test(line) || HALF_DEFINITION.test(line);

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
