/*
 * Checks which Russian reasons a refusal text turns into.
 */
import { expect, test } from 'vitest';
import { personReasons } from './person-reasons.ts';

// In the first case two missing columns use up the limit, so «too large» is cut, and the
// unrecognised «?» gives way to them.
test.each([
  [
    'The spec was not accepted:\n- column "a" is not in the dataset\n- ?\n-  column "b" is not in the dataset \n- too large',
    'не нашёл в данных колонку «a»; не нашёл в данных колонку «b»',
  ],
  [
    'dataset "d" version 3 is not available',
    'данные файла недоступны — возможно, файл удалён или заменён новой версией',
  ],
  ['- ?\n- ?', 'модель собрала дашборд с ошибками и не смогла их исправить'],
])('the refusal %j is told as «%s»', (result, reasons) => {
  expect(personReasons(result)).toBe(reasons);
});
