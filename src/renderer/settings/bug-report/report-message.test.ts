/*
 * Checks how reportMessage shares the 4000 characters between the failure's text and the person's.
 */
import { expect, test } from 'vitest';
import { reportMessage } from './report-message.ts';

test('a long failure text gives way to what the person wrote, and both fit into a report', () => {
  expect(reportMessage('Не удалось\n\nboom', ' Упало ')).toBe('Не удалось\n\nboom\n\nУпало');
  expect(reportMessage(' ', '')).toBeUndefined();
  expect(reportMessage('e'.repeat(5000), '')).toHaveLength(4000);
  const words = 'я'.repeat(3900);
  const both = reportMessage(`Не удалось ${'e'.repeat(5000)}`, words);
  // The words and the gap leave 4000 - 3902 = 98 characters: 97 of the failure and the ellipsis.
  expect(both).toHaveLength(4000);
  expect(both).toMatch(/^Не удалось e+…\n\nя+$/);
  expect(both?.endsWith(words)).toBe(true);
  // Here the room is 4000 - 4001 = -1, so the failure is dropped along with the gap.
  expect(reportMessage('boom', 'я'.repeat(3999))).toBe('я'.repeat(3999));
});
