/*
 * Turns a chord into two texts: a short one for the eye and one for `aria-keyshortcuts`. Both are
 * built from the same key name, but only the visible one uses macOS symbols.
 */
import { type Chord, ON_MAC } from './chords.ts';

export interface ChordLabel {
  /** What the person reads. */
  readonly hint: string;
  /** For `aria-keyshortcuts`. */
  readonly aria: string;
}

const KEY_NAMES: Readonly<Record<string, string>> = { Comma: ',', Slash: '/', BracketLeft: '[', BracketRight: ']' };
const MAC_KEYS: Readonly<Record<string, string>> = { Backspace: '⌫' };

/** Names the Latin key, whatever the keyboard writes with it. */
export function chordLabel({ code, modifier, shift }: Chord, mac = ON_MAC): ChordLabel {
  const key = keyName(code);
  const keys = shift ? ['Shift', key] : [key];
  const command = mac && modifier !== 'control';
  // The order is ⌃, ⇧, ⌘, key: Backspace with shift gives ⇧⌘⌫, while its aria text stays
  // Meta+Shift+Backspace.
  const macHint = [command ? '' : '⌃', shift ? '⇧' : '', command ? '⌘' : '', MAC_KEYS[key] ?? key].join('');
  return {
    hint: mac ? macHint : ['Ctrl', ...keys].join('+'),
    aria: [command ? 'Meta' : 'Control', ...keys].join('+'),
  };
}

/** One label for a run of chords. */
export function rangeLabel(chords: readonly Chord[], mac = ON_MAC): ChordLabel {
  const [first] = chords;
  const last = chords.at(-1);
  return {
    hint: first && last ? `${chordLabel(first, mac).hint}…${keyName(last.code)}` : '',
    aria: chords.map((chord) => chordLabel(chord, mac).aria).join(' '),
  };
}

function keyName(code: string): string {
  // KeyN becomes N and Digit1 becomes 1; a code such as Tab stays as it is.
  return KEY_NAMES[code] ?? code.replace(/^(Key|Digit)/, '');
}
