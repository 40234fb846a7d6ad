/*
 * Chooses what the window shows: a notice when the bridge is missing or the shell doesn't answer,
 * a loading line until the sign-in state is known, then the workspace or the login form. Later
 * changes are pushed by the bridge and switch between the last two.
 */
import { useEffect, useState } from 'react';
import type { SessionState } from '../../shared/session-state.ts';
import { bridge, bridgeAvailable } from '../bridge.ts';
import { ChatWorkspace } from './chat-workspace.tsx';
import { LoginForm } from './login-form.tsx';
import { NarrowColumn, StatusPane } from './status-pane.tsx';

export function App() {
  const available = bridgeAvailable();
  const [state, setState] = useState<SessionState | null>(null);
  const [broken, setBroken] = useState(false);

  useEffect(() => {
    if (!available) return;
    try {
      const { auth } = bridge();
      // Listens before it asks, so a change between the two isn't missed.
      const stop = auth.onStateChanged(setState);
      auth.state().then(setState, () => setBroken(true));
      return stop;
    } catch {
      // Catches what the bridge throws at once; a rejected promise is dealt with by the second
      // handler above.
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
  return state.authenticated ? <ChatWorkspace state={state} /> : <LoginForm state={state} />;
}
