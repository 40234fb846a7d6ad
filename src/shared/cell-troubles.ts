/** What the model reads before the output of a Python cell that hasn't ended well, by how it ended. */
export const CELL_TROUBLES = {
  error: 'The cell failed; the kernel and its variables are kept. Fix the cell and run it again.',
  timeout:
    'The cell ran out of time and the kernel was stopped; the next cell restores the variables by replaying the successful cells.',
  oom: 'The cell ran out of memory and the kernel was stopped; work in smaller pieces (select columns, filter rows, use orvanta.sql).',
  lost: 'The sandbox worker did not finish this cell; the next cell restores the kernel.',
};
export type CellTrouble = keyof typeof CELL_TROUBLES;

/** Only what has become of the kernel may be told before it. */
export function cellTroubleIn(output: string): CellTrouble | null {
  const head = output.split('\n', 2);
  const troubles = Object.keys(CELL_TROUBLES) as CellTrouble[];
  return troubles.find((trouble) => head.includes(CELL_TROUBLES[trouble])) ?? null;
}
