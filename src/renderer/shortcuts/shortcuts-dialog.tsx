/*
 * Shows the list of chords in a dialog whose open state lives in a store outside the component, so
 * that other code can open it too. The chord registered here toggles that store, and the dialog's
 * own closing writes to it as well. The sections are rebuilt from the chord tables on each render
 * and drawn as definition lists, with a heading for each section.
 */
import { Fragment, useEffect, useId } from 'react';
import { BROWSER_SHORTCUT_KEYS } from '../../shared/browser-shortcuts.ts';
import { Dialog, DialogContent, DialogHeader, DialogTitle } from '../kit/dialog.tsx';
import { returnToComposer } from '../kit/focus-composer.ts';
import {
  CHORDS,
  type Chord,
  type ChordLabel,
  chordLabel,
  NTH_CHAT_CHORDS,
  nextChatChords,
  previousChatChords,
  rangeLabel,
} from './chords.ts';
import {
  closeShortcutsDialog,
  SHORTCUTS_DIALOG_MARK,
  toggleShortcutsDialog,
  useShortcutsDialog,
} from './shortcuts-dialog-state.ts';
import { useShortcut } from './use-shortcut.ts';

/** The list of all chords, which opens over whatever is shown. */
export function ShortcutsDialog() {
  const open = useShortcutsDialog();
  // The same chord has to close the dialog again, so it must work while this dialog is open. The
  // mark passed here is the attribute set on DialogContent below; the two must stay the same.
  useShortcut([CHORDS.shortcuts], toggleShortcutsDialog, { over: [SHORTCUTS_DIALOG_MARK] });
  // Nothing is closed on mount: the function is returned as the effect's cleanup. The store
  // outlives the component, so without this a list left open at unmount would be open again at the
  // next mount.
  useEffect(() => closeShortcutsDialog, []);
  // onOpenChange ignores the value it is given, so any change the dialog asks for closes it.
  // Opening goes through the store alone.
  return (
    <Dialog open={open} onOpenChange={closeShortcutsDialog}>
      <DialogContent
        aria-describedby={undefined}
        onOpenAutoFocus={focusWhole}
        onCloseAutoFocus={returnToComposer}
        {...{ [SHORTCUTS_DIALOG_MARK]: '' }}
      >
        <DialogHeader>
          <DialogTitle>Горячие клавиши</DialogTitle>
        </DialogHeader>
        <div
          // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it
          tabIndex={0}
          className="-mx-5 flex max-h-[70vh] flex-col gap-5 overflow-y-auto px-5 -outline-offset-2"
        >
          {shortcutSections().map((section) => (
            <Section key={section.title} {...section} />
          ))}
        </div>
      </DialogContent>
    </Dialog>
  );
}

/** There is nothing to press in it but the button that closes it, which would stand out more than the list. */
function focusWhole(event: Event): void {
  // Keeps the dialog from choosing the focused element itself; the next line then focuses the
  // content as a whole.
  event.preventDefault();
  // The type of currentTarget allows null and targets that can't be focused, hence the check.
  if (event.currentTarget instanceof HTMLElement) event.currentTarget.focus();
}

interface ShortcutSection {
  readonly title: string;
  readonly entries: readonly ShortcutEntry[];
}

interface ShortcutEntry {
  readonly title: string;
  /** Any of them does it. */
  readonly labels: readonly ChordLabel[];
}

/**
 * Titles serve as keys of the entries and hints as keys of the labels, so titles must differ
 * within a section and hints within an entry. Several labels are joined by "или": on macOS the
 * next chat reads ⌃Tab или ⇧⌘].
 */
function Section({ title, entries }: ShortcutSection) {
  // A generated id is unique in the page, so each section is named by its own heading even when
  // several are shown.
  const heading = useId();
  return (
    <section aria-labelledby={heading}>
      <h3 id={heading} className="mb-1 text-small font-semibold text-muted-foreground">
        {title}
      </h3>
      <dl className="text-small">
        {entries.map((entry) => (
          <div key={entry.title} className="flex items-center gap-4 py-1.5">
            <dt className="mr-auto">{entry.title}</dt>
            <dd className="flex shrink-0 items-center gap-1.5 text-muted-foreground">
              {entry.labels.map(({ hint, aria }, index) => (
                <Fragment key={hint}>
                  {index > 0 && 'или'}
                  <kbd
                    aria-keyshortcuts={aria}
                    className="rounded-[0.4em] border border-border bg-muted px-1.5 py-0.5 font-sans text-caption text-foreground"
                  >
                    {hint}
                  </kbd>
                </Fragment>
              ))}
            </dd>
          </div>
        ))}
      </dl>
    </section>
  );
}

/** What the list of shortcuts says. */
function shortcutSections(): readonly ShortcutSection[] {
  // Takes any number of chords, each of which gets a label of its own. The arrow function matters:
  // map would hand chordLabel the index as its second argument, where it expects the platform.
  const entry = (title: string, ...chords: readonly Chord[]) => ({
    title,
    chords,
    labels: chords.map((chord) => chordLabel(chord)),
  });
  // The numbered chats are written without the helper, since it would give nine labels where one
  // range, such as Ctrl+1…9, is wanted.
  return [
    {
      title: 'Чаты',
      entries: [
        entry('Новый чат', CHORDS.newChat),
        entry('Новый временный чат', CHORDS.newTemporaryChat),
        entry('Поиск по чатам', CHORDS.search),
        entry('Поиск в открытом чате', CHORDS.findInChat),
        entry('Следующий чат в панели', ...nextChatChords()),
        entry('Предыдущий чат в панели', ...previousChatChords()),
        { title: 'Чат по номеру в панели', chords: NTH_CHAT_CHORDS, labels: [rangeLabel(NTH_CHAT_CHORDS)] },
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
}
