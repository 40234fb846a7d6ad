/*
 * Checks against a real temporary folder that a card is found only for a type that is both listed
 * and has a file.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../engine/test-engine.ts';
import { provisionedChartCards } from './provisioned-chart-cards.ts';

test('a chart type has a card if it is known and its file is there', () => {
  const skills = temporaryFolder();
  const cards = join(skills, 'dashboard/references/catalog/charts');
  mkdirSync(cards, { recursive: true });
  // Leaves 'bar' listed without a file and 'secret' with a file but unlisted.
  for (const type of ['line', 'secret']) writeFileSync(join(cards, `${type}.md`), '');
  const cardOf = provisionedChartCards(skills, ['line', 'bar']);
  expect(['line', 'bar', 'secret'].map(cardOf)).toEqual([join(cards, 'line.md'), null, null]);
});
