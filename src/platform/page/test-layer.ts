import { vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { Look } from '../drawing/window-look.ts';

const colours = {
  surface: 'white',
  text: 'black',
  quietText: 'gray',
  line: 'silver',
  highlight: 'whitesmoke',
  accent: 'red',
  textOnAccent: 'white',
};
export const testLook: Look = { font: 'sans-serif', light: colours, dark: colours };

/** Layers are closed to the page they are in; a test sees what `open` made. */
export function openForTest<Opened>(open: () => Opened): { opened: Opened; root: ShadowRoot } {
  const attaching = vi.spyOn(Element.prototype, 'attachShadow');
  const opened = open();
  const root = attaching.mock.results[0]?.value as ShadowRoot;
  attaching.mockRestore();
  return { opened, root };
}

/** The mouse goes by places, since selectors end at a closed root. */
const middleOf = (element: Element) => {
  const { left, top, width, height } = element.getBoundingClientRect();
  return { force: true, position: { x: left + width / 2, y: top + height / 2 } };
};
export const hoverOver = (element: Element) => userEvent.hover(document.documentElement, middleOf(element));
export const clickOn = (element: Element) => userEvent.click(document.documentElement, middleOf(element));
export const doubleClickOn = (element: Element) => userEvent.dblClick(document.documentElement, middleOf(element));

export const press = (...keys: string[]) => userEvent.keyboard(keys.map((key) => `{${key}}`).join(''));

/** A page whose person has selected the first word of a text. */
export function openTestPage(): { field: HTMLTextAreaElement; selected: () => string } {
  document.body.innerHTML = '<textarea>Привет, мир</textarea>';
  const field = document.querySelector('textarea')!;
  field.focus();
  field.setSelectionRange(0, 6);
  const selected = () =>
    document.activeElement === field ? field.value.slice(field.selectionStart, field.selectionEnd) : '(elsewhere)';
  return { field, selected };
}
