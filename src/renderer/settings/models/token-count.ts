/** «128 000» */
export const tokens = (count: number): string => count.toLocaleString('ru-RU');

/** Null for an empty field. Takes what `tokens` writes. */
export function parseTokenCount(text: string): number | null | 'invalid' {
  const digits = text.replace(/\s/g, '');
  if (digits === '') return null;
  const count = /^\d+$/.test(digits) ? Number(digits) : 0;
  return count > 0 && Number.isSafeInteger(count) ? count : 'invalid';
}
