/*
 * Tests menus from the person's side: which keys a window takes, and what follows a key press or a
 * choice with the mouse. The window is a small object that keeps key listeners and swallowed
 * combinations in sets, so a test can send presses and see what is still bound. Choices go into an
 * array and quitting into a mock, which shows where each one ended up.
 */
import { expect, test, vi } from 'vitest';
import type { KeyCombination, KeyPress, Page } from '../page.ts';
import { createLinux } from '../system/linux.ts';
import type { Window } from '../window.ts';
import { createMenus } from './create-menus.ts';
import type { MenuChoice, MenuItem } from './menus.ts';

/** A window whose person presses keys, and chooses from a drawn menu by its label. */
function openTestWindow() {
  // Holds the arrays themselves, so a release removes exactly the combinations that its own call
  // added.
  const swallowed = new Set<readonly KeyCombination[]>();
  const keyListeners = new Set<(press: KeyPress) => void>();
  let wanted = '';
  const page: Partial<Page> = {
    swallowKeys(combinations) {
      swallowed.add(combinations);
      return () => swallowed.delete(combinations);
    },
    onKey(listener) {
      keyListeners.add(listener);
      return () => keyListeners.delete(listener);
    },
    // Does not run the script but searches its text for the wanted label and answers with the
    // number before it. This relies on `number` standing directly before `label` in the serialised
    // item. A label that is not there gives NaN.
    evaluate: async (expression) =>
      Number(new RegExp(`"number":(\\d+),"label":"${wanted}"`).exec(expression)?.[1] ?? Number.NaN),
    edit: vi.fn(),
  };
  // The cast hides that only `page` and `onClosed` exist; menus that use more of the window need
  // it added here.
  return {
    window: { page, onClosed: () => () => {} } as unknown as Window,
    page,
    swallowedCodes: () => [...swallowed].flat().map(({ code }) => code),
    press(code: string, modifiers: Partial<KeyPress> = {}) {
      // Modifiers are up unless a test says otherwise, and `key` is empty, so a match can only
      // come from `code`.
      const up = { alt: false, control: false, meta: false, shift: false, repeat: false };
      for (const listener of keyListeners) listener({ type: 'down', key: '', code, ...up, ...modifiers });
    },
    willChoose(label: string) {
      wanted = label;
    },
  };
}

/**
 * The items differ in what decides whether a key is bound. Those shown only, disabled or with the
 * role "redo" are expected to stay unbound; the hidden one and "quit" are expected to be bound.
 */
const items: MenuItem[] = [
  {
    kind: 'submenu',
    label: 'Файл',
    items: [
      { id: 'new', label: 'Новый', accelerator: 'CommandOrControl+N', acceleratorShownOnly: true },
      { id: 'open', label: 'Открыть', accelerator: 'CommandOrControl+O' },
      { id: 'away', label: 'Нельзя', accelerator: 'CommandOrControl+D', disabled: true },
      { id: 'zoom', label: 'Крупнее', accelerator: 'CommandOrControl+numadd', hidden: true },
      { label: 'Повторить', role: 'redo', accelerator: 'CommandOrControl+Y' },
      { label: 'Выход', role: 'quit', accelerator: 'CommandOrControl+Q' },
    ],
  },
];

function open() {
  const quit = vi.fn();
  const { keyNames } = createLinux();
  const look = { font: '', light: {}, dark: {} } as Parameters<typeof createMenus>[0]['look'];
  const menus = createMenus({ application: { quit }, keyNames, look });
  const choices: Pick<MenuChoice, 'id' | 'byAccelerator'>[] = [];
  const take = ({ id, byAccelerator }: MenuChoice) => choices.push({ id, byAccelerator });
  const person = openTestWindow();
  return { menus, quit, choices, take, person };
}

test('binds the keys that are the menu’s own, in windows of before and after, until the menu changes', () => {
  const { menus, quit, choices, take, person } = open();
  // Attached before there is a menu, while the second window comes after it; both must end up with
  // the same keys.
  menus.attach(person.window);
  menus.setApplicationMenu(items, take);
  const later = openTestWindow();
  menus.attach(later.window);
  expect(person.swallowedCodes()).toEqual(['KeyO', 'NumpadAdd', 'KeyQ']);

  for (const code of ['KeyN', 'KeyO', 'KeyD', 'KeyY', 'KeyQ']) person.press(code, { control: true });
  // Shift is one modifier too many for Ctrl+O, so this press must not add a second "open".
  person.press('KeyO', { control: true, shift: true });
  later.press('NumpadAdd', { control: true });
  // Quitting is missing here because its role is carried out by the application and not passed to
  // `take`.
  expect(choices).toEqual([
    { id: 'open', byAccelerator: true },
    { id: 'zoom', byAccelerator: true },
  ]);
  expect(quit).toHaveBeenCalledTimes(1);

  // An empty menu must release the keys in both windows: the press that follows adds no third
  // choice.
  menus.setApplicationMenu([], take);
  person.press('KeyO', { control: true });
  expect(choices).toHaveLength(2);
  expect(later.swallowedCodes()).toEqual([]);
});

test('tells what was chosen with the mouse, and does by itself what has a role', async () => {
  const { menus, choices, take, person } = open();
  menus.setApplicationMenu(items, take);
  // The last label belongs to the hidden item, which must not be found in the drawn menu although
  // its key works.
  for (const label of ['Новый', 'Повторить', 'Крупнее']) {
    person.willChoose(label);
    menus.popUpApplicationMenu(person.window, { x: 0, y: 0 });
    // `popUpApplicationMenu` is not awaited, so a timer turn lets its promises settle before the
    // next label is set.
    await new Promise((settle) => setTimeout(settle));
  }
  expect(choices).toEqual([{ id: 'new', byAccelerator: false }]);
  expect(person.page.edit).toHaveBeenCalledExactlyOnceWith('redo');
});
