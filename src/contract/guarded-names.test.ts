/*
 * Pins down which names count as the engine's own and how loosely letters are compared, across
 * case, accents and special letters.
 */
import { expect, test } from 'vitest';
import {
  hasGuardedSuffix,
  isEngineInstructionFile,
  isEngineRuleDirectory,
  isEngineRuleFile,
  sameGuardedName,
} from './guarded-names.ts';

test("the engine's own files are known in any case, and no others", () => {
  // The escaped letter is a long s, whose upper case is a plain S, so only the folds that go
  // through upper case match it.
  const names = ['OpenCode.JSON', 'opencode.j\u017fonc', 'AGENTS.MD', '.OPENCODE', 'opencode', 'opencode.json.bak'];
  expect(names.filter(isEngineRuleFile)).toEqual(names.slice(0, 2));
  expect(names.filter(isEngineInstructionFile)).toEqual(['AGENTS.MD']);
  expect(names.filter(isEngineRuleDirectory)).toEqual(['.OPENCODE']);
});

test('a name is the same however its letters are written', () => {
  expect(sameGuardedName('Cafe\u0301', 'CAF\u00c9')).toBe(true);
  // Upper case turns the sharp s into SS, which makes the two equal.
  expect(sameGuardedName('STRASSE', 'stra\u00dfe')).toBe(true);
  expect(sameGuardedName('e', '\u00e9')).toBe(false);
});

test('a suffix is found in any case, at the end only', () => {
  const suffixes = ['.key', '.pem'];
  expect(['Key.PEM', '.pem', 'pem', 'a.pem.txt'].map((name) => hasGuardedSuffix(name, suffixes))).toEqual([
    true,
    true,
    false,
    false,
  ]);
});
