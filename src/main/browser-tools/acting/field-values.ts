import { bestNamed } from '../../../shared/best-named.ts';
import type { DescribedItem } from '../reading/accessible-items.ts';

/** What the model gives for a field. */
export type FieldValue = string | number | boolean | readonly string[];

const YES = /^(?:да|true|1|yes|on|\+)$/i;
const NO = /^(?:нет|false|0|no|off|-|−)$/i;
/** With either sign for minus. */
const NUMBER = /^[-−–]?\d{1,9}(?:[.,]\d+)?$/;

/** As a person would write it. */
export function valueText(value: FieldValue): string {
  if (typeof value === 'boolean') return value ? 'да' : 'нет';
  return Array.isArray(value) ? value.join(', ') : String(value);
}

/** Null: neither yes nor no. */
export function yesOrNo(value: FieldValue): boolean | null {
  const text = valueText(value).trim();
  return YES.test(text) ? true : NO.test(text) ? false : null;
}

export const normalText = (text: string) => text.replace(/\s+/g, ' ').trim().toLowerCase().replaceAll('ё', 'е');

/** Without what sites add or leave out when they put a value in shape. */
const bareText = (text: string) => normalText(text).replace(/[^a-zа-я\d]+/g, '');

/** Whether a field that shows this has taken the value. */
export function showsValue(shown: string, value: string): boolean {
  const [shownNumber, number] = [numberOf(shown), numberOf(value)];
  if (shownNumber !== null && number !== null) return shownNumber === number;
  const bare = bareText(value);
  return bare === '' ? normalText(shown).includes(normalText(value)) : bareText(shown).includes(bare);
}

function numberOf(text: string): number | null {
  const written = text.replace(/\s+/g, '');
  return NUMBER.test(written) ? Number(written.replace(/^[−–]/, '-').replace(',', '.')) : null;
}

export const bestOption = (options: readonly DescribedItem[], value: string) =>
  bestNamed(options, ({ name, page }) => name || page.text, value);

/** A phone number without what stands before the code of its region; null for anything else. */
export function regionalNumber(value: string): string | null {
  const digits = /^[+\d\s()-]+$/.test(value) ? value.replace(/\D+/g, '') : '';
  return /^[78]\d{10}$/.test(digits) ? digits.slice(1) : null;
}
