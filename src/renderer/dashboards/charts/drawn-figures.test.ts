/*
 * Draws the shared cases that name a `drawn` text and looks for their figures in the tooltips.
 */
import { expect, test } from 'vitest';
import { FIGURES_CASES } from '../../../dashboard-spec/charts/true-figures.cases.ts';
import { sliceChartWithRules } from '../../../dashboard-spec/shown/slice-chart.ts';
import { drawn } from './test-chart.ts';

const DRAWN_CASES = FIGURES_CASES.filter((one) => typeof one.drawn === 'string');

test.each(DRAWN_CASES)('$name: its figures stand in the picture', ({ slice, result, chart, figures, absent = [] }) => {
  const said = drawn(sliceChartWithRules(chart, slice, result).chart)
    .tooltips()
    .map((text: string) => ` ${text} `);
  // The spaces around both texts make a figure match only as a whole word: 5 isn't found in 15.
  const isSaid = (figure: string) => said.some((text: string) => text.includes(` ${figure} `));
  expect(figures.filter((figure) => !isSaid(figure))).toEqual([]);
  expect(absent.filter(isSaid)).toEqual([]);
});
