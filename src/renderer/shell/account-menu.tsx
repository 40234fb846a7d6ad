/*
 * Draws the button with the person's name, the menu under it and the button for reporting a
 * problem. The menu keeps no state of the dialogs: its items call functions that open the
 * settings, the shortcuts or the report, and those are drawn elsewhere. Signing out has no item
 * here. It hangs on the 'sign-out' menu command, which this component listens for while it is
 * mounted.
 */
import ChevronDown from 'lucide-react/icons/chevron-down';
import Info from 'lucide-react/icons/info';
import Keyboard from 'lucide-react/icons/keyboard';
import MessageSquareWarning from 'lucide-react/icons/message-square-warning';
import Settings from 'lucide-react/icons/settings';
import User from 'lucide-react/icons/user';
import { useState } from 'react';
import { Button } from '../kit/button.tsx';
import { DropdownMenu, DropdownMenuContent, DropdownMenuItem, DropdownMenuTrigger } from '../kit/dropdown-menu.tsx';
import { toast } from '../kit/toast-store.ts';
import { Hint } from '../kit/tooltip.tsx';
import { lastKnownPerson, resolveUserLabel, usePerson, userInitials } from '../organisation/person.ts';
import { bridge } from '../page-bridge.ts';
import { openBugReport } from '../settings/bug-report/bug-report-opening.ts';
import { openSettings } from '../settings/settings-opening.ts';
import { CHORDS, type ChordLabel, chordLabel } from '../shortcuts/chords.ts';
import { openShortcutsDialog } from '../shortcuts/shortcuts-dialog-state.ts';
import { useMenuCommand } from '../shortcuts/use-shortcut.ts';

/**
 * Worked out once, when the module loads. Each label has two forms: `hint` is drawn in the item,
 * `aria` goes into its aria-keyshortcuts.
 */
const SETTINGS_SHORTCUT = chordLabel(CHORDS.settings);
const SHORTCUTS_SHORTCUT = chordLabel(CHORDS.shortcuts);

interface AccountMenuProps {
  /**
   * Also goes into the identity from which the button's label is made.
   */
  readonly serverOrigin: string;
  /** A release came out that the person hasn't read of yet. */
  readonly hasNews: boolean;
}

/** Under the person's name, or the server's address until that is known. */
export function AccountMenu({ serverOrigin, hasNews }: AccountMenuProps) {
  // The function stands at module level, so it is the same one on each render.
  useMenuCommand('sign-out', signOut);
  const person = usePerson();
  // Read once, at the first render, and used until `usePerson` has an answer. If it has a name,
  // the button shows it at once and skips the late fade-in.
  const [before] = useState(lastKnownPerson);
  // The current person takes the place of the remembered one as a whole; the two are not mixed.
  // The origin is written last, so it is the one from the props whatever the person brings.
  const identity = { ...(person ?? before), origin: serverOrigin };
  const label = resolveUserLabel(identity);
  return (
    <div className="flex items-center gap-1">
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <Button
            size="small"
            title={label}
            // The name comes in a moment; what stands for it must not flash before.
            className={`min-w-0 flex-1 justify-start px-1.5 text-muted-foreground hover:bg-border/50 data-[state=open]:bg-border/50 ${person || before.name ? '' : 'animate-late'}`}
          >
            <span
              aria-hidden="true"
              className="flex size-6 shrink-0 items-center justify-center rounded-full bg-border text-caption text-foreground"
            >
              {userInitials(identity) || <User size={14} />}
            </span>
            <span className="flex-1 truncate text-left">{label}</span>
            <ChevronDown aria-hidden="true" size={14} className="shrink-0" />
          </Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent side="top" align="start">
          <DropdownMenuItem aria-keyshortcuts={SETTINGS_SHORTCUT.aria} onSelect={() => openSettings()}>
            <Settings />
            Настройки
            <KeyHint shortcut={SETTINGS_SHORTCUT} />
          </DropdownMenuItem>
          <DropdownMenuItem aria-keyshortcuts={SHORTCUTS_SHORTCUT.aria} onSelect={openShortcutsDialog}>
            <Keyboard />
            Горячие клавиши
            <KeyHint shortcut={SHORTCUTS_SHORTCUT} />
          </DropdownMenuItem>
          <DropdownMenuItem onSelect={() => openSettings({ tab: 'about' })}>
            <Info />О программе
            {hasNews && (
              <span role="img" aria-label="Есть новое" className="ml-auto size-1.5 shrink-0 rounded-full bg-primary" />
            )}
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <Hint text={REPORT_LABEL}>
        <Button
          size="icon"
          aria-label={REPORT_LABEL}
          onClick={() => openBugReport()}
          className="text-muted-foreground hover:bg-border/50"
        >
          <MessageSquareWarning aria-hidden="true" size={16} />
        </Button>
      </Hint>
    </div>
  );
}

/**
 * Stands below the component that uses it, which works because it is read only at rendering, when
 * the module has been loaded to its end.
 */
const REPORT_LABEL = 'Сообщить о проблеме';

/**
 * Hidden from screen readers, since the item around it already names its keys in
 * aria-keyshortcuts.
 */
function KeyHint({ shortcut }: { readonly shortcut: ChordLabel }) {
  return (
    <span aria-hidden="true" className="ml-auto pl-4 text-caption text-muted-foreground">
      {shortcut.hint}
    </span>
  );
}

/** The main process pushes the new sign-in state, which takes the workspace away. */
export function signOut(): void {
  // Success needs no step here. Only a rejected request is told to the person, who stays signed in
  // on the page until a new state arrives.
  bridge()
    .auth.logout()
    .catch(() => toast({ variant: 'destructive', title: 'Выйти не удалось, попробуйте ещё раз' }));
}
