import ChevronDown from 'lucide-react/icons/chevron-down';
import Keyboard from 'lucide-react/icons/keyboard';
import LogOut from 'lucide-react/icons/log-out';
import User from 'lucide-react/icons/user';
import { bridge } from '../bridge.ts';
import { returnToComposer } from '../composer/focus-composer.ts';
import { Button } from '../kit/button.tsx';
import { DropdownMenu, DropdownMenuContent, DropdownMenuItem, DropdownMenuTrigger } from '../kit/dropdown-menu.tsx';
import { toast } from '../kit/toasts/toast-store.ts';
import { openShortcutsDialog } from '../shortcuts/shortcuts-dialog-state.ts';
import { useMenuCommand } from '../shortcuts/use-menu-command.ts';
import { usePerson } from './person/use-person.ts';

/** Under the person's name, or the server's address until that is known. */
export function AccountMenu({ serverOrigin }: { serverOrigin: string }) {
  useMenuCommand('sign-out', signOut);
  const { label, initials, known } = usePerson(serverOrigin);
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button
          size="small"
          title={label}
          // The name comes in a moment; what stands for it must not flash before.
          className={`max-w-full min-w-0 px-1.5 text-muted-foreground hover:bg-border/50 data-[state=open]:bg-border/50 ${known ? '' : 'animate-late'}`}
        >
          <span
            aria-hidden="true"
            className="flex size-6 shrink-0 items-center justify-center rounded-full bg-border text-caption text-foreground"
          >
            {initials || <User size={14} />}
          </span>
          <span className="truncate">{label}</span>
          <ChevronDown aria-hidden="true" size={14} className="shrink-0" />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="start" onCloseAutoFocus={returnToComposer}>
        <DropdownMenuItem onSelect={openShortcutsDialog}>
          <Keyboard />
          Горячие клавиши
        </DropdownMenuItem>
        <DropdownMenuItem onSelect={signOut}>
          <LogOut />
          Выйти из аккаунта
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

/** The main process pushes the new sign-in state, which takes the workspace away. */
function signOut(): void {
  bridge()
    .auth.logout()
    .catch(() => toast({ variant: 'destructive', title: 'Выйти не удалось, попробуйте ещё раз' }));
}
