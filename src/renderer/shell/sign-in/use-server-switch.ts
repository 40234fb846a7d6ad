/*
 * Changes the server address through the bridge and tracks how that goes. A switch clears the old
 * note, waits for the answer, then either calls onSwitched or keeps the failure message; a
 * rejected call becomes an ordinary failed result, so both kinds of failure end in the note.
 */
import { useState } from 'react';
import { bridge } from '../../bridge.ts';

const SWITCH_FAILED = 'Сменить сервер не удалось.';

export interface ServerSwitching {
  readonly running: boolean;
  /** Why the last one failed. */
  readonly note: string | null;
  readonly clearNote: () => void;
  readonly switchTo: (address: string) => Promise<void>;
}

export function useServerSwitch(onSwitched: () => void): ServerSwitching {
  const [running, setRunning] = useState(false);
  const [note, setNote] = useState<string | null>(null);
  return {
    running,
    note,
    clearNote: () => setNote(null),
    async switchTo(address) {
      setRunning(true);
      setNote(null);
      const result = await bridge()
        .auth.setServerAddress(address)
        .catch(() => ({ ok: false, message: SWITCH_FAILED }) as const);
      setRunning(false);
      if (result.ok) onSwitched();
      else setNote(result.message);
    },
  };
}
