/*
 * Chooses the top-level screen from the session state that the bridge tells: an error pane without
 * a bridge or an answer, a loading line until the first state, then the sign-in form or the
 * workspace. It subscribes before asking for the current state, so a change in between isn't
 * missed.
 */
import { useEffect, useState } from 'react';
import type { SessionState } from '../../../shared/session-state.ts';
import { bridge, bridgeAvailable } from '../../bridge.ts';
import { LoginForm } from '../sign-in/login-form.tsx';
import { ChatWorkspace } from '../workspace/chat-workspace.tsx';
import { ContractNotice } from './contract-notice.tsx';
import { NarrowColumn, StatusPane } from './status-pane.tsx';

export function App() {
  const available = bridgeAvailable();
  const [state, setState] = useState<SessionState | null>(null);
  const [broken, setBroken] = useState(false);

  useEffect(() => {
    if (!available) return;
    try {
      const { auth } = bridge();
      const stop = auth.onStateChanged(setState);
      auth.state().then(setState, () => setBroken(true));
      return stop;
    } catch {
      // Only what throws at once lands here; a rejected state() is handled by its own second
      // callback.
      setBroken(true);
      return;
    }
  }, [available]);

  if (!available) {
    return (
      <StatusPane>
        Мост оболочки не загрузился — приложение собрано или установлено некорректно. Переустановите его и посмотрите
        журнал запуска.
      </StatusPane>
    );
  }
  if (broken) return <StatusPane>Оболочка не отвечает — перезапустите приложение.</StatusPane>;
  if (state === null) {
    return (
      <NarrowColumn>
        <p className="animate-late text-muted-foreground">Загрузка…</p>
      </NarrowColumn>
    );
  }
  if (!state.authenticated) return <LoginForm state={state} />;
  // Keyed by origin, the notice is mounted anew for another server.
  return (
    <div className="flex h-full flex-col">
      <ContractNotice key={state.serverOrigin} />
      <div className="min-h-0 flex-1">
        <ChatWorkspace state={state} />
      </div>
    </div>
  );
}
