/*
 * Asks the main process to bring the engine up and hands the state it answers with to the caller.
 */
import { useState } from 'react';
import type { PublicEngineState } from '../../../shared/engine-state.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { bridge } from '../../bridge.ts';
import { Button } from '../../kit/button.tsx';

interface EngineRetryButtonProps {
  /** Learns how the engine stands after the attempt. */
  readonly onEngine: (engine: PublicEngineState) => void;
  readonly size?: 'normal' | 'small';
}

export function EngineRetryButton({ onEngine, size = 'normal' }: EngineRetryButtonProps) {
  const [busy, setBusy] = useState(false);
  const retry = async () => {
    setBusy(true);
    try {
      onEngine(await bridge().chat.ensureEngine());
    } catch (error) {
      // A rejected call is only logged: `onEngine` isn't called, so the caller keeps the state it
      // had, and the line after still ends the busy time.
      console.warn(`Engine retry did not reach main: ${messageOf(error)}`);
    }
    setBusy(false);
  };
  return (
    <Button look={size === 'small' ? 'outline' : 'primary'} size={size} off={busy} onClick={retry}>
      Повторить
    </Button>
  );
}
