/*
 * Shows which server the sign-in goes to, with a dot for its state, and opens a popover for moving
 * to another one. ServerLine holds whether the popover is open, the address typed so far and the
 * switch in progress, and hands them to the picker inside. Both a row of the list and the address
 * form end in the same switchTo: success closes the popover, failure leaves it open with a note. A
 * locked address is drawn as plain text without any of this.
 */
import Check from 'lucide-react/icons/check';
import { type FormEvent, useEffect, useState } from 'react';
import { Button } from '../../kit/button.tsx';
import { Popover, PopoverContent, PopoverTrigger } from '../../kit/popover.tsx';
import { TextField } from '../../kit/text-field.tsx';
import { bridge } from '../../page-bridge.ts';
import { hostOf } from '../../wording/host-of.ts';
import type { CheckedServer, ServerState, ServerStatus } from './use-server-check.ts';

interface ServerLineProps {
  readonly origin: string;
  /** The address can't be changed here. */
  readonly locked: boolean;
  readonly server: CheckedServer;
  readonly signingIn: boolean;
}

/** Names the server, and lets the person choose another. */
export function ServerLine({ origin, locked, server, signingIn }: ServerLineProps) {
  // With no server known yet, the popover stands open from the first render, without a click.
  const [open, setOpen] = useState(origin === '');
  // Kept here and not in ServerPicker, so the typed text doesn't depend on the picker staying
  // mounted.
  const [address, setAddress] = useState('');
  // Called before the return for a locked address, because hooks have to run in the same order on
  // every render.
  const switching = useServerSwitch(() => setOpen(false));

  if (locked) {
    return (
      <p className="flex h-8 items-center gap-2 text-small text-muted-foreground">
        <StatusDot server={server} />
        {hostOf(origin)}
        <span>· Адрес задан администратором</span>
      </p>
    );
  }

  // Opening drops the note of an earlier failed switch and asks the server afresh, so the dot
  // isn't an old answer. An empty origin leaves nothing to ask. Closing changes nothing but the
  // open flag.
  const changeOpen = (opened: boolean) => {
    setOpen(opened);
    if (!opened) return;
    switching.clearNote();
    if (origin !== '') server.recheck();
  };
  return (
    <Popover open={open} onOpenChange={changeOpen}>
      <PopoverTrigger asChild>
        <Button size="small" disabled={signingIn} className="text-muted-foreground">
          {origin !== '' && <StatusDot server={server} />}
          {hostOf(origin) || 'Выбрать сервер'}
        </Button>
      </PopoverTrigger>
      <PopoverContent side="top" aria-label="Сервер">
        <ServerPicker
          origin={origin}
          server={server}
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

interface ServerPickerProps {
  readonly origin: string;
  readonly server: ServerState;
  /** As typed so far. */
  readonly address: string;
  readonly onAddress: (address: string) => void;
  readonly switching: ServerSwitching;
  readonly disabled: boolean;
  readonly onClose: () => void;
}

/**
 * Picking the current server only closes the popover; picking another starts a switch. Rows are
 * compared with origin as whole strings, while hostOf is just for display. The state text and the
 * tick belong to the row that equals origin.
 */
function ServerPicker(props: ServerPickerProps) {
  const { origin, server: current, address, onAddress, switching, disabled, onClose } = props;
  // Shows the current server until the recent ones arrive; their list then replaces this one as a
  // whole. An empty origin would make a row without a name, so it starts with none.
  const [servers, setServers] = useState<readonly string[]>(origin === '' ? [] : [origin]);
  useEffect(() => {
    bridge()
      .auth.recentServers()
      // The current one alone does as well.
      .then(setServers, () => {});
  }, []);

  const connect = (event: FormEvent) => {
    event.preventDefault();
    void switching.switchTo(address);
  };
  return (
    <>
      <p className="mb-1 font-semibold">Сервер</p>
      <ul aria-label="Недавние серверы" className="-mx-1.5 mb-3">
        {servers.map((server) => (
          <li key={server}>
            <Button
              size="small"
              disabled={disabled}
              onClick={() => (server === origin ? onClose() : void switching.switchTo(server))}
              className="w-full justify-start px-1.5 font-normal"
            >
              <span className="flex w-2 shrink-0">{server === origin && <StatusDot server={current} />}</span>
              <span className="truncate">{hostOf(server)}</span>
              {server === origin && (
                <>
                  <span className="text-muted-foreground">{statusText(current)}</span>
                  <Check aria-hidden="true" size={16} className="ml-auto shrink-0" />
                </>
              )}
            </Button>
          </li>
        ))}
      </ul>
      <form onSubmit={connect} className="flex flex-col gap-2">
        <TextField
          label="Другой сервер"
          inputMode="url"
          placeholder="https://"
          autoComplete="off"
          spellCheck={false}
          autoFocus
          value={address}
          onChange={({ target }) => {
            onAddress(target.value);
            // The note was about the address as it stood before this edit.
            switching.clearNote();
          }}
        />
        <Button type="submit" look="outline" size="small" disabled={disabled || address.trim() === ''}>
          Подключить
        </Button>
      </form>
      {switching.note !== null && (
        <p role="alert" className="mt-2 text-destructive">
          {switching.note}
        </p>
      )}
    </>
  );
}

/**
 * What the picker needs to know of a switch: whether one is running, why the last one failed, and
 * how to start the next.
 */
interface ServerSwitching {
  readonly running: boolean;
  /** Why the last one failed. */
  readonly note: string | null;
  readonly clearNote: () => void;
  readonly switchTo: (address: string) => Promise<void>;
}

const SWITCH_FAILED = 'Сменить сервер не удалось.';

/**
 * Runs a change of server and keeps its outcome. onSwitched is called on success only; a failure
 * leaves its message in note until the next attempt or clearNote.
 */
function useServerSwitch(onSwitched: () => void): ServerSwitching {
  const [running, setRunning] = useState(false);
  const [note, setNote] = useState<string | null>(null);
  return {
    running,
    note,
    clearNote: () => setNote(null),
    async switchTo(address) {
      setRunning(true);
      setNote(null);
      // A rejected call gets the same shape as a refusal, so running is always reset and callers
      // may drop the promise with void.
      const result = await bridge()
        .auth.setServerAddress(address)
        .catch(() => ({ ok: false, message: SWITCH_FAILED }) as const);
      setRunning(false);
      if (result.ok) onSwitched();
      else setNote(result.message);
    },
  };
}

const STATUS_TEXT: Readonly<Record<ServerStatus, string>> = {
  checking: 'проверяем…',
  ok: 'отвечает',
  down: 'не отвечает',
};

const STATUS_COLOUR: Readonly<Record<ServerStatus, string>> = {
  checking: 'bg-muted-foreground animate-breathe',
  ok: 'bg-positive',
  down: 'bg-destructive',
};

/**
 * The certificate counts only while the server is down: 'down' with 'untrusted' gives 'сертификат
 * не принят', but 'checking' with the same fault still gives 'проверяем…'.
 */
function statusText({ status, certificate }: ServerState): string {
  return status === 'down' && certificate ? 'сертификат не принят' : STATUS_TEXT[status];
}

/**
 * Colour alone says nothing to a screen reader, so the same words stand in the label and in the
 * tooltip.
 */
function StatusDot({ server }: { server: ServerState }) {
  return (
    <span
      role="img"
      aria-label={statusText(server)}
      title={statusText(server)}
      data-status={server.status}
      className={`size-2 shrink-0 rounded-full ${STATUS_COLOUR[server.status]}`}
    />
  );
}
