/*
 * Checks which formulas, written without their "=", `isReadable` accepts and which it refuses.
 */
import { expect, test } from 'vitest';
import { isReadable } from './formula-syntax.ts';

test.each([
  "SUM('Продажи за март'!C2:C6)*(1+Ставка)",
  'IF(A1>=10%,"да ""нет""",-B2^2)',
  'IF(A1,,5)',
  'TODAY()',
  'SUM($1:$1,B:B,Sheet1!$C$3)',
  'SUM(Таблица1[[#All],[Сумма]])',
  'INDEX({1,2;3,4},1,2)',
  'A1:B9 B2:C3',
  '_xlfn.XLOOKUP(1,A1#,@B1:B9)',
  'LAMBDA(x,x+1)(2)',
  '#REF!+1.5E-3',
  'SUM((A1:A2,B1))',
])('Excel reads =%s', (formula) => expect(isReadable(formula)).toBe(true));

// A comma counts only inside a bracket, so "1,2" fails; a semicolon is known only within the
// braces of an array.
test.each([
  'SUM(',
  'SUM(A1',
  'A1)',
  '1+',
  '*2',
  'SUM(1;2)',
  '"да',
  '1 2',
  '1,2',
  'A1 5',
  '(1,)',
  'A1==2',
  "'Март'",
  'Март!',
  '{1',
  '',
])("Excel can't read =%s", (formula) => expect(isReadable(formula)).toBe(false));
