import { nameOf } from './element-names.ts';
import { type RefLetter, refOf } from './element-numbers.ts';
import type { ScannedElement } from './page-scan.ts';

export const letterOf = (kind: ScannedElement['kind']): RefLetter => kind.toLowerCase() as RefLetter;

/** How the model reads a listed element; numbers it. */
export function tokenOf({ element, kind, field }: ScannedElement, name = nameOf(element)): string {
  if (field) return `[${field.tag}]`;
  return `[${refOf(element, letterOf(kind))} ${name}${roleNote(kind)}]`;
}

export const roleNote = (kind: ScannedElement['kind']) => (kind === 'L' || kind === 'B' ? ' (без роли)' : '');
