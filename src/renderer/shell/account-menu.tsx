import { useQuery } from '@tanstack/react-query';
import ChevronDown from 'lucide-react/icons/chevron-down';
import Keyboard from 'lucide-react/icons/keyboard';
import LogOut from 'lucide-react/icons/log-out';
import User from 'lucide-react/icons/user';
import { Button } from '../kit/button.tsx';
import { DropdownMenu, DropdownMenuContent, DropdownMenuItem, DropdownMenuTrigger } from '../kit/dropdown-menu.tsx';
import { toast } from '../kit/toast-store.ts';
import { bridge } from '../page-bridge.ts';
import { CHORDS, chordLabel } from '../shortcuts/chords.ts';
import { openShortcutsDialog } from '../shortcuts/shortcuts-dialog-state.ts';
import { useMenuCommand } from '../shortcuts/use-shortcut.ts';
import { readIdentity, resolveUserLabel, userInitials } from './person-label.ts';

const SHORTCUTS_SHORTCUT = chordLabel(CHORDS.shortcuts);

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
          className={`w-full min-w-0 justify-start px-1.5 text-muted-foreground hover:bg-border/50 data-[state=open]:bg-border/50 ${known ? '' : 'animate-late'}`}
        >
          <span
            aria-hidden="true"
            className="flex size-6 shrink-0 items-center justify-center rounded-full bg-border text-caption text-foreground"
          >
            {initials || <User size={14} />}
          </span>
          <span className="flex-1 truncate text-left">{label}</span>
          <ChevronDown aria-hidden="true" size={14} className="shrink-0" />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent side="top" align="start">
        <DropdownMenuItem aria-keyshortcuts={SHORTCUTS_SHORTCUT.aria} onSelect={openShortcutsDialog}>
          <Keyboard />
          Горячие клавиши
          <span aria-hidden="true" className="ml-auto pl-4 text-caption text-muted-foreground">
            {SHORTCUTS_SHORTCUT.hint}
          </span>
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

interface Person {
  readonly label: string;
  readonly initials: string;
  /** The server has told it. */
  readonly known: boolean;
}

const ASK_AGAIN_MS = 30_000;

/** What the signed-in person is called; the server's address until it has told. */
function usePerson(serverOrigin: string): Person {
  const { data: body } = useQuery({
    queryKey: ['person', serverOrigin],
    async queryFn() {
      const reply = await bridge().api.request('me');
      if (reply.outcome !== 'response' || reply.status !== 200) throw new Error('The server did not tell who this is');
      return reply.body ?? null;
    },
    staleTime: Number.POSITIVE_INFINITY,
    refetchInterval: ({ state }) => (state.data === undefined ? ASK_AGAIN_MS : false),
  });
  const identity = readIdentity(body, serverOrigin);
  return { label: resolveUserLabel(identity), initials: userInitials(identity), known: body !== undefined };
}
