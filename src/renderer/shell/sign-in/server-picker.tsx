/*
 * Lists the recent servers and takes a typed address, handing either one to the switching object
 * it is given. The parent owns the typed address, the switch and the closing; the picker itself
 * holds only the list. The current server is recognised by comparing whole origins, and its row
 * carries the dot, the state in words and the tick.
 */
import Check from 'lucide-react/icons/check';
import { type FormEvent, useEffect, useState } from 'react';
import { bridge } from '../../bridge.ts';
import { Button } from '../../kit/button.tsx';
import { TextField } from '../../kit/text-field.tsx';
import { hostOf } from '../host-of.ts';
import { STATUS_TEXT, StatusDot } from './status-dot.tsx';
import type { ServerStatus } from './use-server-check.ts';
import type { ServerSwitching } from './use-server-switch.ts';

interface ServerPickerProps {
  readonly origin: string;
  readonly status: ServerStatus;
  /** As typed so far. */
  readonly address: string;
  readonly onAddress: (address: string) => void;
  readonly switching: ServerSwitching;
  readonly disabled: boolean;
  readonly onClose: () => void;
}

/**
 * A click on the current server's row closes the picker without a switch, as there is nothing to
 * change. Other rows pass their full origin on, not the shortened host they display.
 */
export function ServerPicker(props: ServerPickerProps) {
  const { origin, status, address, onAddress, switching, disabled, onClose } = props;
  // One row to begin with, so the list isn't blank while the recent servers are being fetched.
  // Their answer replaces it entirely.
  const [servers, setServers] = useState<readonly string[]>([origin]);
  useEffect(() => {
    bridge()
      .auth.recentServers()
      // The current one alone does as well.
      .then(setServers, () => {});
  }, []);

  // Without preventDefault the browser would submit the form and reload the page.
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
              <span className="flex w-2 shrink-0">{server === origin && <StatusDot status={status} />}</span>
              <span className="truncate">{hostOf(server)}</span>
              {server === origin && (
                <>
                  <span className="text-muted-foreground">{STATUS_TEXT[status]}</span>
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
            // An edited address makes the reason for the last failure out of date.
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
