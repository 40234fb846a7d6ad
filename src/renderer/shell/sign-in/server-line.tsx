import { useState } from 'react';
import { Button } from '../../kit/button.tsx';
import { Popover, PopoverContent, PopoverTrigger } from '../../kit/popover.tsx';
import { hostOf } from '../host-of.ts';
import { ServerPicker } from './server-picker.tsx';
import { StatusDot } from './status-dot.tsx';
import type { CheckedServer } from './use-server-check.ts';
import { useServerSwitch } from './use-server-switch.ts';

interface ServerLineProps {
  readonly origin: string;
  /** The address can't be changed here. */
  readonly locked: boolean;
  readonly server: CheckedServer;
  readonly signingIn: boolean;
}

/** Names the server, and lets the person choose another. */
export function ServerLine({ origin, locked, server, signingIn }: ServerLineProps) {
  const [open, setOpen] = useState(false);
  const [address, setAddress] = useState('');
  const switching = useServerSwitch(() => setOpen(false));

  if (locked) {
    return (
      <p className="flex h-8 items-center gap-2 text-small text-muted-foreground">
        <StatusDot status={server.status} />
        {hostOf(origin)}
        <span>· Адрес задан администратором</span>
      </p>
    );
  }

  const changeOpen = (opened: boolean) => {
    setOpen(opened);
    if (!opened) return;
    switching.clearNote();
    server.recheck();
  };
  return (
    <Popover open={open} onOpenChange={changeOpen}>
      <PopoverTrigger asChild>
        <Button size="small" disabled={signingIn} className="text-muted-foreground">
          <StatusDot status={server.status} />
          {hostOf(origin)}
        </Button>
      </PopoverTrigger>
      <PopoverContent side="top" aria-label="Сервер">
        <ServerPicker
          origin={origin}
          status={server.status}
          address={address}
          onAddress={setAddress}
          switching={switching}
          disabled={signingIn || switching.running}
          onClose={() => setOpen(false)}
        />
      </PopoverContent>
    </Popover>
  );
}
