/*
 * Checks which names a job's outputs may have and that a prepared file lists a sheet only once.
 */
import { expect, test } from 'vitest';
import { jobOutputNameSchema, prepareResultSchema } from './jobs.ts';

test('an output is one of the fixed ones or a numbered table or dataset', () => {
  const accepts = (name: string) => jobOutputNameSchema.safeParse(name).success;
  expect(['okf', 'snapshot', 'image', 'table-20', 'dataset-1'].filter((name) => !accepts(name))).toEqual([]);
  // The filter keeps the names that were accepted, so an empty list means that all were refused: 0
  // and 21 are out of range, and 05 has a leading zero.
  expect(['table-0', 'table-21', 'table-05', 'dataset-21', 'table-1\n', 'table'].filter(accepts)).toEqual([]);
});

test('a prepared file has one table a sheet', () => {
  const prepared = (...sheets: (string | null | undefined)[]) => {
    const columns = [{ name: 'Сумма', type: 'number' }];
    const tables = sheets.map((sheet) => ({ output: 'table-1', rows: 1, sheet, columns }));
    return prepareResultSchema.safeParse({ pipelineVer: '1', format: 'xlsx', okf: { output: 'okf' }, tables });
  };
  expect(prepared(undefined, 'Май', 'Июнь').data?.tables.map(({ sheet }) => sheet)).toEqual([null, 'Май', 'Июнь']);
  // A missing sheet becomes null by default, so null and undefined count as the same sheet.
  for (const twice of [prepared('Май', 'Май'), prepared(null, undefined)]) {
    expect(twice.error?.issues).toMatchObject([{ path: ['tables'], message: 'one table per sheet' }]);
  }
});
