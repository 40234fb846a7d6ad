/*
 * Checks which key presses match a chord and how chords are written, on macOS and elsewhere. The
 * platform is passed in explicitly, so the results don't depend on the machine that runs the
 * tests. Presses are written as strings, modifiers first and the key's code last.
 */
import { expect, test } from 'vitest';
import { BROWSER_SHORTCUT_KEYS, browserShortcutOf } from '../../shared/browser-shortcuts.ts';
import { CHORDS, chordLabel, matchesChord, NTH_CHAT_CHORDS, nextChatChords, rangeLabel } from './chords.ts';

/** Pressed together, as a key press tells it. */
function press(keys: string) {
  // Searches the whole string, so a code that contains a modifier's name, such as AltLeft, would
  // count as that modifier held.
  const held = (key: string) => keys.includes(key);
  return {
    code: keys.split(' ').at(-1) ?? '',
    ctrlKey: held('Ctrl'),
    metaKey: held('Meta'),
    shiftKey: held('Shift'),
    altKey: held('Alt'),
  };
}

// The Ctrl Meta row shows that a primary chord refuses the other system's modifier, while the
// sidebar takes either one.
test.each([
  ['newChat', 'Ctrl KeyN', true, false],
  ['newChat', 'Meta KeyN', false, true],
  ['newChat', 'Ctrl Meta KeyN', false, false],
  ['newChat', 'Ctrl Alt KeyN', false, false],
  ['newChat', 'Ctrl Shift KeyN', false, false],
  ['newTemporaryChat', 'Ctrl Shift KeyN', true, false],
  ['sidebar', 'Ctrl KeyB', true, true],
  ['sidebar', 'Meta KeyB', true, true],
  ['nextChat', 'Ctrl Tab', true, true],
  ['nextChat', 'Meta Tab', false, false],
] as const)('%s by %s: %s, on macOS %s', (name, keys, elsewhere, mac) => {
  // False comes first to fit the order of the columns: elsewhere, then macOS.
  const matches = [false, true].map((onMac) => matchesChord(press(keys), CHORDS[name], onMac));
  expect(matches).toEqual([elsewhere, mac]);
});

test.each([
  ['Ctrl Shift KeyB', false, 'toggle-panel'],
  ['Ctrl KeyT', false, 'new-tab'],
  ['Ctrl Shift KeyT', false, 'reopen-tab'],
  ['Meta KeyL', true, 'address'],
  ['Ctrl KeyB', false, null],
  ['Ctrl Meta KeyT', false, null],
  ['Ctrl Alt KeyT', false, null],
  ['Ctrl KeyT', true, null],
])('%s (macOS: %s) means %s to the browser', (keys, mac, shortcut) => {
  // The browser's function takes the modifiers under shorter names than a DOM event has.
  const { code, ctrlKey: control, metaKey: meta, shiftKey: shift, altKey: alt } = press(keys);
  expect(browserShortcutOf({ code, control, meta, shift, alt }, mac)).toBe(shortcut);
});

test.each([
  [CHORDS.newTemporaryChat, 'Ctrl+Shift+N', '⇧⌘N', 'Meta+Shift+N'],
  [CHORDS.settings, 'Ctrl+,', '⌘,', 'Meta+,'],
  [CHORDS.archive, 'Ctrl+Shift+Backspace', '⇧⌘⌫', 'Meta+Shift+Backspace'],
  [CHORDS.previousChat, 'Ctrl+Shift+Tab', '⌃⇧Tab', 'Control+Shift+Tab'],
  [BROWSER_SHORTCUT_KEYS['reopen-tab'], 'Ctrl+Shift+T', '⇧⌘T', 'Meta+Shift+T'],
])('%o reads %s, on macOS %s', (chord, elsewhere, mac, macAria) => {
  expect(chordLabel(chord, false).hint).toBe(elsewhere);
  // The previous chat keeps Control on macOS, in the hint and in the aria text alike.
  expect(chordLabel(chord, true)).toEqual({ hint: mac, aria: macAria });
});

test('a run of chords has one label, and names every chord to a screen reader', () => {
  expect(rangeLabel(NTH_CHAT_CHORDS, true).hint).toBe('⌘1…9');
  const { hint, aria } = rangeLabel(NTH_CHAT_CHORDS, false);
  expect(hint).toBe('Ctrl+1…9');
  // The hint shortens the run to its ends, but aria must spell out all nine, separated by spaces.
  expect(aria.split(' ')).toEqual(['1', '2', '3', '4', '5', '6', '7', '8', '9'].map((digit) => `Control+${digit}`));
});

test('on macOS two chords go to the next chat', () => {
  // The order matters: the chord common to all systems comes first, the macOS one second.
  expect(nextChatChords(true).map((chord) => chordLabel(chord, true).hint)).toEqual(['⌃Tab', '⇧⌘]']);
  expect(nextChatChords(false)).toHaveLength(1);
});
