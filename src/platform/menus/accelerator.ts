import type { KeyCombination, KeyPress } from '../page.ts';

type Modifier = 'control' | 'alt' | 'shift' | 'meta';

/** How a system names its modifier keys. */
export interface KeyNames {
  /** The one that "CommandOrControl" stands for. */
  readonly command: 'control' | 'meta';
  /** In the order in which they are written. */
  readonly modifiers: Readonly<Record<Modifier, string>>;
  readonly joint: string;
}

export interface Accelerator {
  readonly combination: KeyCombination;
  /** As it stands in a menu. */
  readonly written: string;
}

const MODIFIERS: Record<string, Modifier | 'command'> = {
  CommandOrControl: 'command',
  CmdOrCtrl: 'command',
  Control: 'control',
  Ctrl: 'control',
  Command: 'meta',
  Cmd: 'meta',
  Super: 'meta',
  Alt: 'alt',
  Option: 'alt',
  Shift: 'shift',
};

/** Places on the keyboard, so that a chord is the same key in the Latin and in the Cyrillic layout. */
const CODES: Record<string, string> = {
  ',': 'Comma',
  '.': 'Period',
  '/': 'Slash',
  ';': 'Semicolon',
  '=': 'Equal',
  '-': 'Minus',
  '[': 'BracketLeft',
  ']': 'BracketRight',
  '\\': 'Backslash',
  '`': 'Backquote',
  Up: 'ArrowUp',
  Down: 'ArrowDown',
  Left: 'ArrowLeft',
  Right: 'ArrowRight',
  Plus: 'Equal',
  numadd: 'NumpadAdd',
  numsub: 'NumpadSubtract',
};

function codeOf(key: string): string {
  if (/^[A-Z]$/.test(key)) return `Key${key}`;
  if (/^\d$/.test(key)) return `Digit${key}`;
  if (/^num\d$/.test(key)) return `Numpad${key.slice(3)}`;
  return CODES[key] ?? key;
}

/** Reads texts such as "CommandOrControl+Shift+O". */
export function readAccelerator(text: string, names: KeyNames): Accelerator {
  const parts = text.split('+');
  const key = parts.pop() ?? '';
  const pressed = new Set(
    parts.map((part) => {
      const modifier = MODIFIERS[part];
      if (!modifier) throw new Error(`Unknown modifier "${part}" in the accelerator "${text}"`);
      return modifier === 'command' ? names.command : modifier;
    }),
  );
  const modifiers = Object.keys(names.modifiers) as Modifier[];
  const written = modifiers.filter((modifier) => pressed.has(modifier)).map((modifier) => names.modifiers[modifier]);
  // "+" is typed with Shift, but people call it by its sign alone.
  if (key === 'Plus') pressed.add('shift');
  return {
    combination: { code: codeOf(key), ...Object.fromEntries([...pressed].map((modifier) => [modifier, true])) },
    written: [...written, key === 'Plus' ? '+' : key].join(names.joint),
  };
}

export function isPressed(combination: KeyCombination, press: KeyPress): boolean {
  return (
    press.code === combination.code &&
    press.control === (combination.control ?? false) &&
    press.alt === (combination.alt ?? false) &&
    press.shift === (combination.shift ?? false) &&
    press.meta === (combination.meta ?? false)
  );
}
