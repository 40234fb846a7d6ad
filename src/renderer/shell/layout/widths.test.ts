/*
 * Pins the layout arithmetic at its edges: remembered sidebar widths are rounded and held within
 * 200 to 400, and the context column changes its mode with the width of the chat.
 */
import { expect, test } from 'vitest';
import { chatInsets, columnMode } from './context-column.tsx';
import { clampWidth, defaultSidePanelWidth, sidebarWidth, sidePanelBounds } from './panel-widths.ts';

test.each([
  [null, 256],
  [150, 200],
  [300.4, 300],
  [500, 400],
])('a sidebar remembered as %s opens %d wide', (remembered, width) => {
  expect(sidebarWidth(remembered)).toBe(width);
});

// Half of what the sidebar leaves, (1440 − 256) / 2 = 592, as long as that isn't too little: 1000
// and 700 give more than half.
test.each([
  [1440, 256, 592],
  [1440, 0, 720],
  [1000, 256, 480],
  [700, 0, 380],
])('in a window of %d with a sidebar of %d the side panel opens %d wide', (window, sidebar, width) => {
  expect(defaultSidePanelWidth(window, sidebar)).toBe(width);
});

test('a side panel always leaves room for the chat', () => {
  expect(clampWidth(2000, sidePanelBounds(1200))).toBe(840);
});

test.each([
  [900, 'sheet', 0, 0],
  [920, 'squeeze', 0, 300],
  [1243, 'squeeze', 0, 300],
  [1400, 'beside', 156, 300],
  [1600, 'beside', 300, 300],
])('in a chat of %d the context column stands as %s, with insets of %d and %d', (width, mode, left, right) => {
  expect([columnMode(width), chatInsets(width)]).toEqual([mode, { left, right }]);
});
