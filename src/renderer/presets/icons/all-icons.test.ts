/*
 * Checks icon names against the real package: conversion from component names, older names that
 * still resolve, and search by words.
 */
import { icons } from 'lucide-react';
import { expect, test } from 'vitest';
import { BY_NAME, PRESET_ICON_NAMES, presetIconKnown, presetIconOf, searchPresetIcons } from './all-icons.ts';

test('an icon goes by the name that presets store, whatever the package calls its file', () => {
  // A hyphen goes in before a capital that follows a small letter or digit, and before a digit
  // that follows a letter: `Grid2x2` becomes `grid-2x-2`.
  expect(['sparkles', 'folder', 'grid-2x-2'].map((name) => BY_NAME.get(name))).toEqual([
    icons.Sparkles,
    icons.Folder,
    icons.Grid2x2,
  ]);
});

test('a name that the set has replaced is still drawn, but offered no more', () => {
  expect(presetIconOf('bar-chart-2')).toBe(presetIconOf('chart-no-axes-column'));
  expect(presetIconKnown('bar-chart-2')).toBe(true);
  expect(PRESET_ICON_NAMES).not.toContain('bar-chart-2');
  // The first two are exports of the package too, but not drawings.
  expect(['create-lucide-icon', 'icons', 'нет такой', ''].filter(presetIconKnown)).toEqual([]);
});

test('icons are found by all the words of a search', () => {
  expect(searchPresetIcons('  Cart shopping ', 60)).toEqual(searchPresetIcons('cart-shopping', 60));
  expect(searchPresetIcons('cart', 60)).toContain('shopping-cart');
  expect(searchPresetIcons(' ', 60)).toEqual(PRESET_ICON_NAMES.slice(0, 60));
  expect(searchPresetIcons('шишка', 60)).toEqual([]);
});
