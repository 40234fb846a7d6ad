/*
 * Checks that one accelerator text yields both the label for a menu and the combination to compare
 * with a key press, under Linux and macOS names.
 */
import { expect, test } from 'vitest';
import { createLinux } from '../system/linux.ts';
import { macos } from '../system/macos.ts';
import { readAccelerator } from './accelerator.ts';

const linux = createLinux().keyNames;

// Labels follow the system's order of modifiers, not the text's: Command comes first in the text
// but last in '⇧⌘O'. "Plus" gains Shift in the combination, while its label shows none.
test.each([
  ['CommandOrControl+Shift+O', linux, 'Ctrl+Shift+O', { code: 'KeyO', control: true, shift: true }],
  ['CommandOrControl+Shift+O', macos.keyNames, '⇧⌘O', { code: 'KeyO', meta: true, shift: true }],
  ['CommandOrControl+,', linux, 'Ctrl+,', { code: 'Comma', control: true }],
  ['CommandOrControl+Plus', linux, 'Ctrl++', { code: 'Equal', control: true, shift: true }],
  ['CommandOrControl+numadd', linux, 'Ctrl+numadd', { code: 'NumpadAdd', control: true }],
  ['CommandOrControl+num0', linux, 'Ctrl+num0', { code: 'Numpad0', control: true }],
  ['F11', linux, 'F11', { code: 'F11' }],
])('%s', (text, names, written, combination) => {
  expect(readAccelerator(text, names)).toEqual({ written, combination });
});
