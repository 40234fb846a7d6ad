/*
 * Checks that what orvantaMetadata plants in a chat is read back by the three readers, and that
 * metadata of another shape gives their fallback values instead of an error.
 */
import { expect, test } from 'vitest';
import { orvantaMetadata, plantedPreset, plantedTemporary, plantedWorkingDirectory } from './chat-metadata.ts';

const preset = { id: 'pre', sites: ['https://example.com/a'] };

test('what is planted in a chat is read back', () => {
  const metadata = orvantaMetadata('/home/anna/Отчёты', true, preset);
  expect(JSON.stringify(metadata)).toBe(
    `{"orvanta":{"workingDirectory":"/home/anna/Отчёты","temporary":true,"preset":${JSON.stringify(preset)}}}`,
  );
  expect(plantedWorkingDirectory(metadata)).toEqual({ planted: true, value: '/home/anna/Отчёты' });
  expect(plantedTemporary(metadata)).toBe(true);
  expect(plantedPreset(metadata)).toEqual(preset);
  // toStrictEqual also tells a missing key from an undefined one, so this proves that the unset
  // flag and preset are left out altogether.
  expect(orvantaMetadata(null)).toStrictEqual({ orvanta: { workingDirectory: null } });
});

// Once the "orvanta" key is present, the folder counts as planted even if its value is unusable. A
// preset is taken whole or not at all: too many sites give null, not a shortened list.
test.each([
  [null, { planted: false }],
  [[], { planted: false }],
  [{ other: {} }, { planted: false }],
  [{ orvanta: [] }, { planted: true, value: null }],
  [{ orvanta: { workingDirectory: 7, temporary: 'true', preset: { id: 'p' } } }, { planted: true, value: null }],
  [
    { orvanta: { preset: { id: 'p', sites: Array.from({ length: 9 }, (_, i) => `https://s${i}.example`) } } },
    { planted: true, value: null },
  ],
])('metadata of a wrong shape never fails: %j', (metadata, folder) => {
  expect(plantedWorkingDirectory(metadata)).toEqual(folder);
  expect(plantedTemporary(metadata)).toBe(false);
  expect(plantedPreset(metadata)).toBeNull();
});
