import ChevronDown from 'lucide-react/icons/chevron-down';
import LogOut from 'lucide-react/icons/log-out';
import { bridge } from '../bridge.ts';
import { Button } from '../kit/button.tsx';
import { DropdownMenu, DropdownMenuContent, DropdownMenuItem, DropdownMenuTrigger } from '../kit/dropdown-menu.tsx';
import { toast } from '../kit/toasts/toast-store.ts';
import { hostOf } from './host-of.ts';
import { useMenuCommand } from './shortcuts/use-menu-command.ts';

export function AccountMenu({ serverOrigin }: { serverOrigin: string }) {
  useMenuCommand('sign-out', signOut);
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button size="small" className="text-muted-foreground">
          {hostOf(serverOrigin)}
          <ChevronDown size={14} />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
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
