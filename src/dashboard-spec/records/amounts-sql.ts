import type { z } from 'zod';
import type { amountProfileSchema } from '../slices/slice-results.ts';
import { ANY_MARK, BLANKS, DOT_END, MONEY_MARK, NUMBER, PERCENT_MARK, SCALES, SPACES } from '../tables/amounts.ts';

// Amounts as DuckDB reads them. Each column is given as a quoted identifier.

export const sqlLiteral = (text: string) => `'${text.replaceAll("'", "''")}'`;

const matches = (text: string, pattern: string) => `regexp_matches(${text}, ${sqlLiteral(pattern)})`;
const without = (text: string, pattern: string) => `regexp_replace(${text}, ${sqlLiteral(pattern)}, '')`;
const numberPart = (text: string, group: 1 | 2) => `regexp_extract(${text}, ${sqlLiteral(NUMBER)}, ${group})`;

export const squeezedSql = (column: string) =>
  `regexp_replace(lower(CAST(${column} AS VARCHAR)), ${sqlLiteral(SPACES)}, '', 'g')`;

export const numberTextSql = (column: string) =>
  `replace(${without(without(squeezedSql(column), ANY_MARK), DOT_END)}, ',', '.')`;

/** NULL where the text is no amount. */
export function amountValueSql(column: string): string {
  const text = numberTextSql(column);
  const scales = [...SCALES].map(([word, factor]) => `WHEN ${sqlLiteral(word)} THEN ${factor}`).join(' ');
  const factor = `CASE ${numberPart(text, 2)} ${scales} ELSE 1 END`;
  const number = `TRY_CAST(replace(${numberPart(text, 1)}, '−', '-') AS DOUBLE)`;
  return `(CASE WHEN regexp_full_match(${text}, ${sqlLiteral(NUMBER)}) THEN ${number} * ${factor} END)`;
}

export const blankAmountSql = (column: string) =>
  `(${column} IS NULL OR ${squeezedSql(column)} IN (${BLANKS.map(sqlLiteral).join(', ')}))`;

export type AmountProfile = z.infer<typeof amountProfileSchema>;

/** As many cells tell of a column. */
export const PROBE_CELLS = 4;

/** Counted over a column, they make up its profile. */
export function amountProbeSql(column: string): readonly string[] {
  const squeezed = squeezedSql(column);
  const some = (condition: string) => `coalesce(bool_or(${condition}), false)`;
  return [
    `min(CAST(${column} AS VARCHAR)) FILTER (WHERE NOT ${blankAmountSql(column)} AND ${amountValueSql(column)} IS NULL)`,
    some(matches(squeezed, MONEY_MARK)),
    some(matches(squeezed, PERCENT_MARK)),
    some(`${matches(squeezed, ANY_MARK)} OR ${numberPart(numberTextSql(column), 2)} <> ''`),
  ];
}

export function readAmountProfile([bad, ...flags]: readonly unknown[]): AmountProfile {
  // The page's engine hands booleans over as text.
  const [money = false, percent = false, marked = false] = flags.map((flag) => flag === true || flag === 'true');
  return { bad: typeof bad === 'string' ? bad : null, money, percent, marked };
}

/** Whether a column of texts is to be read as numbers: each is one, and a sign or a scale word shows it. */
export const holdsAmounts = ({ bad, marked }: AmountProfile) => bad === null && marked;

/** Sorts by value; texts without one come last. */
export const amountOrderSql = (column: string, direction: 'ASC' | 'DESC') =>
  `${amountValueSql(column)} ${direction} NULLS LAST, ${column} ${direction} NULLS LAST`;
