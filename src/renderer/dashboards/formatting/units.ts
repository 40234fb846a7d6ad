import type { Semantic } from '../../../dashboard-spec/spec-fields.ts';
import { pluralRu, type RussianForms } from '../../../shared/plural-ru.ts';
import { formatNumber } from './numbers.ts';

const UNIT_FORMS: readonly RussianForms[] = [
  ['контракт', 'контракта', 'контрактов'],
  ['компания', 'компании', 'компаний'],
  ['деталь', 'детали', 'деталей'],
  ['кандидат', 'кандидата', 'кандидатов'],
  ['день', 'дня', 'дней'],
  ['человек', 'человека', 'человек'],
  ['заказ', 'заказа', 'заказов'],
  ['поставщик', 'поставщика', 'поставщиков'],
  ['заказчик', 'заказчика', 'заказчиков'],
  ['строка', 'строки', 'строк'],
  ['файл', 'файла', 'файлов'],
  ['выгрузка', 'выгрузки', 'выгрузок'],
  ['вакансия', 'вакансии', 'вакансий'],
  ['отклик', 'отклика', 'откликов'],
  ['найм', 'найма', 'наймов'],
  ['позиция', 'позиции', 'позиций'],
  ['год', 'года', 'лет'],
  ['клиент', 'клиента', 'клиентов'],
];

/** The unit as it stands after a number, or after a scale word; one that isn't known stays as it was written. */
function pluralUnit(unit: string, value: number, abbreviated: boolean): string {
  const lowerCase = unit.toLowerCase();
  const forms = UNIT_FORMS.find((known) => known.includes(lowerCase));
  if (!forms) return unit;
  if (abbreviated) return forms[2];
  return Number.isInteger(value) ? pluralRu(Math.abs(value), forms) : forms[1];
}

/** What follows a value; nothing where its kind has no unit. */
export function unitOf(semantic: Semantic, value: number, abbreviated: boolean): string {
  if (semantic.t === 'money') return currencySign(semantic.currency);
  return semantic.t === 'count' || semantic.t === 'number' ? pluralUnit(semantic.unit ?? '', value, abbreviated) : '';
}

export const unitForMany = (semantic: Semantic) => unitOf(semantic, 0, true);

/** A whole number of things, with their name. */
export const countOf = (count: number, forms: RussianForms) => `${formatNumber(count, 0)} ${pluralRu(count, forms)}`;

export const countRows = (rows: number) => countOf(rows, ['строка', 'строки', 'строк']);

const signs = new Map<string, string>();

/** Asking for the locale's sign costs far more than writing a number. */
export function currencySign(code?: string): string {
  if (!code) return '';
  const sign = signs.get(code) ?? localeSign(code);
  signs.set(code, sign);
  return sign;
}

function localeSign(currency: string): string {
  const parts = new Intl.NumberFormat('ru-RU', { style: 'currency', currency }).formatToParts(0);
  return parts.find(({ type }) => type === 'currency')?.value ?? currency;
}
