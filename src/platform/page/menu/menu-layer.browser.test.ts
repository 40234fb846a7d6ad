/*
 * Drives a menu in the browser by keys and pointer and checks the number it settles with, or null.
 * `show` opens the shared items and stores the shadow root that `row` searches, so `row` works
 * only after `show`. Each test gets a newly opened test page, and the menu is closed after it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { cdp } from 'vitest/browser';
import type { DrawnItem } from '../../drawing/drawn-menu.ts';
import { clickOn, hoverOver, openForTest, openTestPage, press, testLook } from '../test-layer.ts';
import { closeMenu, showMenu } from './menu-layer.ts';

const item = (number: number, label: string, disabled = false): DrawnItem => ({
  kind: 'item',
  number,
  label,
  disabled,
  checked: false,
  keys: '',
});
/**
 * The arrow keys stop at the submenu, 4 and 5 only, since 3 is disabled.
 */
const items: DrawnItem[] = [
  { kind: 'submenu', label: 'Файл', disabled: false, items: [item(1, 'Новый разговор'), item(2, 'Открыть папку')] },
  item(3, 'Вырезать', true),
  { kind: 'separator' },
  item(4, 'Вставить'),
  item(5, 'Выделить всё'),
];

let root: ShadowRoot;
const show = (point = { x: 20, y: 20 }) => {
  const shown = openForTest(() => showMenu({ items, point, look: testLook }));
  root = shown.root;
  return shown.opened;
};
/**
 * The items have no `keys` text, so a row's whole text is its label. Rows of a submenu are found
 * only once it has been opened.
 */
const row = (label: string) =>
  [...root.querySelectorAll<HTMLElement>('[role^="menuitem"]')].find((element) => element.textContent === label)!;

let page: ReturnType<typeof openTestPage>;
beforeEach(() => {
  page = openTestPage();
});
// Where the test has closed the menu already, the layer's second close returns at once and the
// settled promise ignores the new value.
afterEach(closeMenu);

// In the fourth case End goes to 5, ArrowDown goes round to the submenu, the first Enter opens it
// with 1 focused and the second chooses it. In the last, one Escape closes the submenu and the
// next cancels the menu.
test.each([
  { keys: ['ArrowDown', 'ArrowRight', 'ArrowDown', 'Enter'], chosen: 2 },
  { keys: ['ArrowDown', 'ArrowDown', 'Enter'], chosen: 4 },
  { keys: ['ArrowDown', 'ArrowRight', 'ArrowLeft', 'ArrowUp', 'Enter'], chosen: 5 },
  { keys: ['End', 'ArrowDown', 'Enter', 'Enter'], chosen: 1 },
  { keys: ['ArrowDown', 'Enter', 'Escape', 'Escape'], chosen: null },
])('the keys $keys choose $chosen and leave the page as it was', async ({ keys, chosen }) => {
  const heard = vi.fn();
  document.addEventListener('keydown', heard, { capture: true });
  const choice = show();
  await press(...keys);
  expect(await choice).toBe(chosen);
  // The layer listens on the window, which comes before the document even in the capture phase.
  expect(heard).not.toHaveBeenCalled();
  expect(page.selected()).toBe('Привет');
  document.removeEventListener('keydown', heard, { capture: true });
});

test('typed letters find an item by its beginning', async () => {
  const choice = show();
  // The test's own keyboard has no Cyrillic keys.
  const keyboard = cdp() as unknown as { send(command: string, settings: object): Promise<unknown> };
  // The first letter alone also fits item 4. Both together fit 3 and 5, and 3 is disabled, which
  // leaves 5.
  for (const key of ['В', 'ы']) await keyboard.send('Input.dispatchKeyEvent', { type: 'keyDown', key, text: key });
  await press('Enter');
  expect(await choice).toBe(5);
});

test('acts on keys that were pressed before it was there', async () => {
  // These go straight to the menu's key handler; dispatched as events they would be ignored by the
  // layer, which acts on trusted presses only.
  const keys = ['ArrowDown', 'ArrowRight', 'ArrowDown', 'Enter'].map((key) => new KeyboardEvent('keydown', { key }));
  expect(await showMenu({ items, point: { x: 20, y: 20 }, look: testLook }, keys)).toBe(2);
});

test('works above a modal dialog of the page, which hears no click of it', async () => {
  const dialog = document.createElement('dialog');
  document.body.append(dialog);
  // Everything outside a modal dialog is inert, so the menu can be reached only because it is a
  // modal dialog opened later.
  dialog.showModal();
  const heard = vi.fn();
  document.addEventListener('pointerdown', heard);
  const choice = show();
  await hoverOver(row('Файл'));
  // The submenu opens only after the pointer has rested on its item for a moment.
  await vi.waitFor(() => expect(row('Открыть папку')).toBeDefined());
  await clickOn(row('Открыть папку'));
  expect(await choice).toBe(2);
  expect(heard).not.toHaveBeenCalled();
  document.removeEventListener('pointerdown', heard);
});

test('a click on a disabled item does nothing, one beside the menu cancels', async () => {
  const choice = show();
  await clickOn(row('Вырезать'));
  expect(row('Вырезать')).toBeDefined();
  await clickOn(root.querySelector('dialog')!);
  expect(await choice).toBeNull();
});

test('stays inside the window, submenus too', async () => {
  const choice = show({ x: innerWidth - 10, y: innerHeight - 10 });
  await press('ArrowDown', 'ArrowRight');
  const lists = [...root.querySelectorAll('[role="menu"]')].map((list) => list.getBoundingClientRect());
  // Makes sure the submenu is open, or the loop would check the menu alone.
  expect(lists).toHaveLength(2);
  for (const { left, top, right, bottom } of lists) {
    // The smallest of the four distances to the window's edges is negative as soon as one side
    // sticks out.
    expect(Math.min(left, top, innerWidth - right, innerHeight - bottom)).toBeGreaterThanOrEqual(0);
  }
  closeMenu();
  expect(await choice).toBeNull();
});
