/** In tests that run in Node there is no navigator. */
export const ON_MAC = globalThis.navigator?.userAgent.includes('Mac') ?? false;

export interface Chord {
  /** The physical key, so that a chord is the same under every keyboard layout. */
  readonly code: string;
  /** `primary`, unless said otherwise, is Cmd on macOS and Ctrl elsewhere. */
  readonly modifier?: keyof typeof MODIFIERS;
  readonly shift?: boolean;
}

type KeyPress = Pick<KeyboardEvent, 'code' | 'ctrlKey' | 'metaKey' | 'shiftKey' | 'altKey'>;

/** Every chord of the window, besides those of the built-in browser and of the numbered chats. */
export const CHORDS = {
  newChat: { code: 'KeyN' },
  newTemporaryChat: { code: 'KeyN', shift: true },
  search: { code: 'KeyK' },
  findInChat: { code: 'KeyF' },
  sidebar: { code: 'KeyB', modifier: 'either' },
  settings: { code: 'Comma', modifier: 'either' },
  shortcuts: { code: 'Slash' },
  archive: { code: 'Backspace', shift: true },
  nextChat: { code: 'Tab', modifier: 'control' },
  previousChat: { code: 'Tab', modifier: 'control', shift: true },
  nextChatMac: { code: 'BracketRight', shift: true },
  previousChatMac: { code: 'BracketLeft', shift: true },
} satisfies Readonly<Record<string, Chord>>;

/** The first opens the first chat of the sidebar, and so on. */
export const NTH_CHAT_CHORDS: readonly Chord[] = [...'123456789'].map((digit) => ({ code: `Digit${digit}` }));

export function nextChatChords(mac = ON_MAC): readonly Chord[] {
  return mac ? [CHORDS.nextChat, CHORDS.nextChatMac] : [CHORDS.nextChat];
}

export function previousChatChords(mac = ON_MAC): readonly Chord[] {
  return mac ? [CHORDS.previousChat, CHORDS.previousChatMac] : [CHORDS.previousChat];
}

const MODIFIERS = {
  primary: ({ ctrlKey, metaKey }: KeyPress, mac: boolean) => (mac ? metaKey && !ctrlKey : ctrlKey && !metaKey),
  control: ({ ctrlKey, metaKey }: KeyPress) => ctrlKey && !metaKey,
  either: ({ ctrlKey, metaKey }: KeyPress) => ctrlKey || metaKey,
};

export function matchesChord(press: KeyPress, chord: Chord, mac = ON_MAC): boolean {
  const { code, modifier = 'primary', shift = false } = chord;
  return press.code === code && !press.altKey && press.shiftKey === shift && MODIFIERS[modifier](press, mac);
}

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
  return KEY_NAMES[code] ?? code.replace(/^(Key|Digit)/, '');
}
