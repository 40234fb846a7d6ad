import { styleOf } from '../seeing/seen-element.ts';
import { nameOf } from './element-names.ts';
import { type RefLetter, refOf } from './element-numbers.ts';
import type { ScannedElement } from './page-scan.ts';

export const letterOf = (kind: ScannedElement['kind']): RefLetter => kind.toLowerCase() as RefLetter;

/** How the model reads a listed element; numbers it. */
export function tokenOf({ element, kind, field }: ScannedElement, name = nameOf(element)): string {
  if (field) return `[${field.tag}]`;
  return `[${refOf(element, letterOf(kind))} ${name}${roleNote(kind)}${isOff(element) ? OFF_NOTE : ''}]`;
}

export const roleNote = (kind: ScannedElement['kind']) => (kind === 'L' || kind === 'B' ? ' (без роли)' : '');

export const OFF_NOTE = ' (недоступна)';

/** A press does nothing there: a day that is taken, a button whose form isn't complete. */
export const isOff = (element: Element) =>
  element.matches(':disabled') ||
  element.closest('[aria-disabled="true"]') !== null ||
  styleOf(element).cursor === 'not-allowed';
