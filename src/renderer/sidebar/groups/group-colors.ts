/*
 * Gives each group color its Russian label and its dot. The dot is built with createElement
 * because a .ts file can't hold JSX.
 */
import { createElement } from 'react';
import type { ThreadGroupColor } from '../../../contract/thread-limits.ts';

export const GROUP_COLOR_LABEL: Readonly<Record<ThreadGroupColor, string>> = {
  gray: 'Серый',
  red: 'Красный',
  orange: 'Оранжевый',
  green: 'Зелёный',
  blue: 'Синий',
  purple: 'Фиолетовый',
};

/**
 * Class names are written out whole, since Tailwind finds them by scanning the source and would
 * miss ones put together at run time.
 */
const GROUP_COLOR_CLASS: Readonly<Record<ThreadGroupColor, string>> = {
  gray: 'bg-group-gray',
  red: 'bg-group-red',
  orange: 'bg-group-orange',
  green: 'bg-group-green',
  blue: 'bg-group-blue',
  purple: 'bg-group-purple',
};

/** The dot that marks a group wherever it is named. */
export function ColorSwatch({ color }: { readonly color: ThreadGroupColor }) {
  const className = `size-2.5 shrink-0 rounded-full ${GROUP_COLOR_CLASS[color]}`;
  return createElement('span', { 'aria-hidden': true, className });
}
