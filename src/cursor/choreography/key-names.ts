/** Bits of the modifiers, as the browser counts them. */
const MODIFIERS = [
  { bit: 2, label: 'Ctrl', words: ['ctrl', 'control'] },
  { bit: 1, label: 'Alt', words: ['alt', 'option'] },
  { bit: 8, label: 'Shift', words: ['shift'] },
  { bit: 4, label: 'Meta', words: ['meta', 'cmd', 'command', 'win', 'super'] },
] as const;
const SHIFT = 8;
export const CTRL = 2;

/**
 * Looked up in lower case with the spaces taken out, so "Page Down" finds its entry too; new
 * entries must be written that way.
 */
const ALIASES = new Map([
  ['del', 'Delete'],
  ['delete', 'Delete'],
  ['esc', 'Escape'],
  ['escape', 'Escape'],
  ['ins', 'Insert'],
  ['insert', 'Insert'],
  ['enter', 'Enter'],
  ['return', 'Enter'],
  ['tab', 'Tab'],
  ['space', ' '],
  ['spacebar', ' '],
  ['backspace', 'Backspace'],
  ['home', 'Home'],
  ['end', 'End'],
  ['pageup', 'PageUp'],
  ['pgup', 'PageUp'],
  ['pagedown', 'PageDown'],
  ['pgdn', 'PageDown'],
  ['up', 'ArrowUp'],
  ['arrowup', 'ArrowUp'],
  ['down', 'ArrowDown'],
  ['arrowdown', 'ArrowDown'],
  ['left', 'ArrowLeft'],
  ['arrowleft', 'ArrowLeft'],
  ['right', 'ArrowRight'],
  ['arrowright', 'ArrowRight'],
]);

/**
 * For the label alone: events get the key itself.
 */
const LABELS = new Map([
  ['Delete', 'Del'],
  ['Escape', 'Esc'],
  ['Insert', 'Ins'],
  ['ArrowUp', '↑'],
  ['ArrowDown', '↓'],
  ['ArrowLeft', '←'],
  ['ArrowRight', '→'],
  ['PageUp', 'PgUp'],
  ['PageDown', 'PgDn'],
  [' ', 'Space'],
  ['Enter', '⏎'],
]);

export interface KeyPress {
  readonly key: string;
  readonly mod: number;
  /** As a person reads it. */
  readonly label: string;
}

/** "Ctrl+Shift+a", "PgDn": people and models write keys in many ways. */
export function parseKey(text: string): KeyPress {
  let rest = text;
  let mod = 0;
  // Each turn takes one modifier off the front. "Ctrl+Shift+a" goes from 0 to 2 to 2 | 8 = 10 and
  // leaves "a", which becomes the key "A" with the label "Ctrl+Shift+A".
  for (;;) {
    // Something must follow the plus, so "Ctrl++" gives Ctrl with the key "+", and a lone "+"
    // stays a key. Without a match the word is empty, which fits no modifier and ends the loop.
    const [, word = '', after = ''] = /^([a-z]+)\+(.+)$/is.exec(rest) ?? [];
    const modifier = MODIFIERS.find(({ words }) => (words as readonly string[]).includes(word.toLowerCase()));
    if (!modifier) break;
    mod |= modifier.bit;
    rest = after;
  }
  const key = keyNamed(rest, mod);
  const shown = LABELS.get(key) ?? ([...key].length === 1 ? key.toUpperCase() : key);
  // In the order of the table, however it was written: "shift+ctrl+a" also reads "Ctrl+Shift+A".
  const held = MODIFIERS.filter(({ bit }) => mod & bit).map(({ label }) => label);
  return { key, mod, label: [...held, shown].join('+') };
}

function keyNamed(text: string, mod: number): string {
  // A single character isn't trimmed, or a space would be lost as a key.
  const name = text.length > 1 ? text.trim() : text;
  // Shift alone decides the case: "A" without it becomes "a".
  if (/^[a-z]$/i.test(name)) return mod & SHIFT ? name.toUpperCase() : name.toLowerCase();
  if (/^f(?:[1-9]|1\d|2[0-4])$/i.test(name)) return name.toUpperCase();
  return ALIASES.get(name.toLowerCase().replace(/\s+/g, '')) ?? name;
}

/** Of the key on the keyboard, for events that a page makes itself. */
export function codeOf(key: string): string {
  if (key === ' ') return 'Space';
  if (/^[a-z]$/i.test(key)) return `Key${key.toUpperCase()}`;
  if (/^\d$/.test(key)) return `Digit${key}`;
  // Longer names such as "Enter" serve as their own code; other single characters get an empty
  // one.
  return key.length > 1 ? key : '';
}

export const modifierFlags = (mod: number) => ({
  altKey: (mod & 1) !== 0,
  ctrlKey: (mod & CTRL) !== 0,
  metaKey: (mod & 4) !== 0,
  shiftKey: (mod & SHIFT) !== 0,
});
