import ChevronDown from 'lucide-react/icons/chevron-down';
import LogOut from 'lucide-react/icons/log-out';
import { useId, useRef, useState } from 'react';
import { bridge } from '../bridge.ts';
import { Button } from '../kit/button.tsx';
import { hostOf } from './host-of.ts';
import { useMenuCommand } from './shortcuts/use-menu-command.ts';

export function AccountMenu({ serverOrigin }: { serverOrigin: string }) {
  const id = useId();
  const opener = useRef<HTMLButtonElement>(null);
  const menu = useRef<HTMLDivElement>(null);
  const [failed, setFailed] = useState(false);
  const signOut = () => {
    setFailed(false);
    // The main process pushes the new sign-in state, which takes this screen away.
    bridge()
      .auth.logout()
      .catch(() => {
        setFailed(true);
        // The application menu signs out too, and has no place for the failure.
        if (opener.current) menu.current?.showPopover({ source: opener.current });
      });
  };
  useMenuCommand('sign-out', signOut);
  return (
    <>
      <Button ref={opener} popoverTarget={id} size="small" className="text-muted-foreground">
        {hostOf(serverOrigin)}
        <ChevronDown size={14} />
      </Button>
      <div
        ref={menu}
        id={id}
        popover="auto"
        className="m-0 mt-1 rounded-card border border-border bg-card p-1 text-foreground shadow-floating [inset:auto] [position-area:bottom_span-left]"
      >
        <Button onClick={signOut} className="w-full justify-start">
          <LogOut size={16} className="text-muted-foreground" />
          Выйти из аккаунта
        </Button>
        {failed && (
          <p role="alert" className="px-3 py-2 text-small text-destructive">
            Выйти не удалось, попробуйте ещё раз
          </p>
        )}
      </div>
    </>
  );
}
