import { OperationFailure } from '../operation-failure.ts';
import { columnName, columnNumber, LAST_COLUMN, LAST_ROW } from './addresses.ts';
import { isReadable } from './formula-syntax.ts';

/** Texts, quoted sheet names and columns of tables stay as they are; behind them references, names and functions. */
const PARTS =
  /"(?:[^"]|"")*"|'(?:[^']|'')*'!?|(?<=[\p{L}\p{N}_.\\])\[(?:'.|[^[\]']|\[(?:'.|[^[\]'])*\])*\]|[\p{L}_\\$][\p{L}\p{N}_.$\\]*/gu;
const REFERENCE = /^(\$?)([A-Z]{1,3})(\$?)(\d{1,7})$/i;

/** Rewrites what is neither text nor a quoted name; `next` is the character behind it, `before` all that stands in front. */
export function rewrite(formula: string, change: (part: string, next: string, before: string) => string): string {
  return formula.replace(PARTS, (part, offset: number) =>
    /^["'[]/.test(part) ? part : change(part, formula[offset + part.length] ?? '', formula.slice(0, offset)),
  );
}

/** Before a reference: it names its sheet. */
const NAMED_SHEET = /!(?:\$?[A-Z]{1,3}\$?\d{1,7}:)?$/i;

/**
 * The formula as it reads in another cell: whatever isn't fixed by a "$" moves along.
 * @param isSorted Its row has moved, and other sheets have stayed as they were: so have the references that name one.
 */
export function movedFormula(formula: string, rows: number, columns: number, isSorted = false): string {
  return rewrite(formula, (part, next, before) => {
    if (isSorted && NAMED_SHEET.test(before)) return part;
    const [, fixedColumn, letters, fixedRow, digits] = REFERENCE.exec(part) ?? [];
    if (!letters || next === '(' || next === '!') return part;
    const column = columnNumber(letters) + (fixedColumn ? 0 : columns);
    const row = Number(digits) + (fixedRow ? 0 : rows);
    if (column < 1 || row < 1 || column > LAST_COLUMN || row > LAST_ROW) return '#REF!';
    return `${fixedColumn}${columnName(column)}${fixedRow}${row}`;
  });
}

/** Functions that fetch, send, start or load something. */
const REACHING_OUT =
  /(?:^|[^\p{L}\p{N}_.])(?:_xl\w+\.)*(?:WEBSERVICE|IMAGE|HYPERLINK|RTD|CALL|REGISTER(?:\.ID)?|DDE|SQL\.REQUEST|STOCKHISTORY|CUBE\w+|EXEC|EVALUATE|PY|RUN|COPILOT|TRANSLATE|DETECTLANGUAGE|EURO(?:CONVERT)?)\s*\(/iu;
/** Other workbooks, by their names in brackets, and other programs: `program|topic!item`. */
const OTHER_FILE = /\[[^\]]*\]\s*[^\s,;()*/+\-^&=<>]*!|'[^']*[[\]|\\/][^']*'\s*!|\|/;

/** Whether a formula could do more than calculate with the cells of its workbook. */
export function isRisky(formula: string): boolean {
  const withoutTexts = formula.replace(/"(?:[^"]|"")*"/g, '""');
  // Text can become the name of another file.
  const buildsPlaces = /INDIRECT\s*\(/i.test(withoutTexts) && /"[^"]*[[\]|\\/][^"]*"/.test(formula);
  return REACHING_OUT.test(withoutTexts) || OTHER_FILE.test(withoutTexts) || buildsPlaces;
}

/** Before it stands in the file. */
export function checkFormula(formula: string): void {
  if (isRisky(formula)) {
    throw new OperationFailure('risky_formula', 'This formula could reach outside the workbook.');
  }
  if (!isReadable(formula)) {
    throw new OperationFailure('excel_refused', `Excel can't read the formula =${formula}`);
  }
}
