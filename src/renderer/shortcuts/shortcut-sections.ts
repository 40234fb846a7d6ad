/*
 * Puts together the titled sections of the shortcut list for one platform. The full list is
 * written out first, then entries whose chord is still in the set of those to come are dropped,
 * and with them the sections left empty. Making a chord work thus means taking it out of the set,
 * not editing the list.
 */
import { BROWSER_SHORTCUT_KEYS } from '../../shared/browser-shortcuts.ts';
import { type ChordLabel, chordLabel, rangeLabel } from './chord-label.ts';
import { CHORDS, type Chord, NTH_CHAT_CHORDS, nextChatChords, ON_MAC, previousChatChords } from './chords.ts';

export interface ShortcutSection {
  readonly title: string;
  readonly entries: readonly ShortcutEntry[];
}

interface ShortcutEntry {
  readonly title: string;
  /** Any of them does it. */
  readonly labels: readonly ChordLabel[];
}

/** Nothing in the window acts on these yet; each is listed as soon as it leaves this set. */
const TO_COME: ReadonlySet<Chord | undefined> = new Set<Chord>([
  CHORDS.search,
  CHORDS.findInChat,
  CHORDS.nextChat,
  CHORDS.previousChat,
  ...NTH_CHAT_CHORDS,
  CHORDS.archive,
  CHORDS.settings,
  ...Object.values(BROWSER_SHORTCUT_KEYS),
]);

/** What the list of shortcuts says. */
export function shortcutSections(mac = ON_MAC): readonly ShortcutSection[] {
  // Keeps the chords beside their labels, because the filter at the end needs the chord objects
  // themselves.
  const entry = (title: string, ...chords: readonly Chord[]) => ({
    title,
    chords,
    labels: chords.map((chord) => chordLabel(chord, mac)),
  });
  const sections = [
    {
      title: 'Чаты',
      entries: [
        entry('Новый чат', CHORDS.newChat),
        entry('Новый временный чат', CHORDS.newTemporaryChat),
        entry('Поиск по чатам', CHORDS.search),
        entry('Поиск в открытом чате', CHORDS.findInChat),
        entry('Следующий чат в панели', ...nextChatChords(mac)),
        entry('Предыдущий чат в панели', ...previousChatChords(mac)),
        { title: 'Чат по номеру в панели', chords: NTH_CHAT_CHORDS, labels: [rangeLabel(NTH_CHAT_CHORDS, mac)] },
        entry('Архивировать открытый чат', CHORDS.archive),
      ],
    },
    {
      title: 'Окно',
      entries: [
        entry('Показать или скрыть боковую панель', CHORDS.sidebar),
        entry('Настройки', CHORDS.settings),
        entry('Горячие клавиши', CHORDS.shortcuts),
      ],
    },
    {
      title: 'Браузер',
      entries: [
        entry('Открыть или закрыть браузер', BROWSER_SHORTCUT_KEYS['toggle-panel']),
        entry('Адресная строка', BROWSER_SHORTCUT_KEYS.address),
        entry('Новая вкладка', BROWSER_SHORTCUT_KEYS['new-tab']),
        entry('Закрыть вкладку', BROWSER_SHORTCUT_KEYS['close-tab']),
        entry('Вернуть закрытую вкладку', BROWSER_SHORTCUT_KEYS['reopen-tab']),
      ],
    },
  ];
  // Chords are found by identity, so an entry must use the very objects from the tables, not equal
  // copies. Only the first chord decides: on macOS the next chat goes although its second chord
  // isn't in the set. Every browser entry is dropped at present, so that whole section disappears
  // in the second step.
  return sections
    .map(({ title, entries }) => ({ title, entries: entries.filter(({ chords }) => !TO_COME.has(chords[0])) }))
    .filter(({ entries }) => entries.length > 0);
}
