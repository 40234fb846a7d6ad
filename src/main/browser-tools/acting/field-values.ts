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

/** The one whose name says it with the fewest other words. */
export function bestOption(options: readonly DescribedItem[], value: string): DescribedItem | null {
  const wanted = normalText(value);
  const nameOf = ({ name, page }: DescribedItem) => name || page.text;
  return options
    .filter((option) => normalText(nameOf(option)).includes(wanted))
    .reduce<DescribedItem | null>(
      (best, option) => (best && nameOf(best).length <= nameOf(option).length ? best : option),
      null,
    );
}
