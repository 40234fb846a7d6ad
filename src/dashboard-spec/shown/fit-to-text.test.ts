import { expect, test } from 'vitest';
import type { Semantic } from '../spec-fields.ts';
import { fitToText } from './fit-to-text.ts';

const money = (currency: string): Semantic => ({ t: 'money', currency });
const PIECES: Semantic = { t: 'count', unit: 'шт.' };
const TONNES: Semantic = { t: 'number', unit: 'т' };
const PERCENT: Semantic = { t: 'percent' };

test.each<[semantic: Semantic, after: string, fitted: string]>([
  [PERCENT, '\u00a0% от плана', ' от плана'],
  [PERCENT, '** % от плана', '** от плана'],
  [{ t: 'pp' }, ' п.п. за год', ' за год'],
  [money('RUB'), ' ₽ за год', ' за год'],
  [money('RUB'), '** ₽ за год', '** за год'],
  [money('RUB'), ' руб. за год', ' за год'],
  [money('RUB'), ' руб. Это рекорд', '. Это рекорд'],
  [money('RUB'), ' рублей, ', ', '],
  [money('RUB'), ' рублёвых счетов', ' рублёвых счетов'],
  [money('USD'), ' долларов США.', '.'],
  [money('USD'), ' долл. за тонну', ' за тонну'],
  [money('USD'), ' USD-счёт', ' USD-счёт'],
  [money('GBP'), ' фунта стерлингов', ''],
  [money('EUR'), ' $', ' $'],
  [money('CNY'), ' CNY в год', ' в год'],
  [{ t: 'money' }, ' ₽', ' ₽'],
  [PIECES, ' шт.', ''],
  [PIECES, ' шт за день', ' за день'],
  [PIECES, '. Всего', ' Всего'],
  [PIECES, '...', '...'],
  [PIECES, ' или больше', ' или больше'],
  [TONNES, ' т.', '.'],
  [{ t: 'date', grain: 'year' }, ' %', ' %'],
])('a number as %j before «%s» leaves «%s»', (semantic, after, fitted) => {
  expect(fitToText(semantic, after)).toEqual({ semantic, after: fitted });
});

test('a text that says itself what is counted takes the place of the unit', () => {
  expect(fitToText(PIECES, ' заказов')).toEqual({ semantic: { t: 'count' }, after: ' заказов' });
  expect(fitToText(TONNES, ' товара')).toEqual({ semantic: { t: 'number' }, after: ' товара' });
});
