import { Fragment, useEffect, useId } from 'react';
import { returnToComposer } from '../composer/focus-composer.ts';
import { Dialog, DialogContent, DialogHeader, DialogTitle } from '../kit/dialogs/dialog.tsx';
import { CHORDS } from './chords.ts';
import { type ShortcutSection, shortcutSections } from './shortcut-sections.ts';
import { closeShortcutsDialog, toggleShortcutsDialog, useShortcutsDialog } from './shortcuts-dialog-state.ts';
import { useShortcut } from './use-shortcut.ts';

export const SHORTCUTS_DIALOG_MARK = 'data-shortcuts-dialog';

/** The list of all chords, which opens over whatever is shown. */
export function ShortcutsDialog() {
  const open = useShortcutsDialog();
  useShortcut([CHORDS.shortcuts], toggleShortcutsDialog, { over: [SHORTCUTS_DIALOG_MARK] });
  useEffect(() => closeShortcutsDialog, []);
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
        <div className="-mx-5 flex max-h-[70vh] flex-col gap-5 overflow-y-auto px-5 -outline-offset-2">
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
  event.preventDefault();
  if (event.currentTarget instanceof HTMLElement) event.currentTarget.focus();
}

function Section({ title, entries }: ShortcutSection) {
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
