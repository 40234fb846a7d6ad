import { type ReactNode, useEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import type { SessionState } from '../../../shared/session-state.ts';
import { bridge, bridgeAvailable } from '../../page-bridge.ts';
import { useApplicationInfo } from '../../state/use-application-info.ts';
import { LoginForm, SignInFrame } from '../sign-in/login-form.tsx';
import { loadAnew } from './load-anew.ts';

type Workspace = typeof import('../workspace/workspace.tsx');

interface RootProps {
  /** What the page before this one knew, until the main process has told. */
  readonly before?: SessionState | null;
}

export function Root({ before = null }: RootProps) {
  const available = bridgeAvailable();
  const [state, setState] = useState(before);
  const [left, setLeft] = useState(false);
  const [broken, setBroken] = useState(false);
  const [workspace, setWorkspace] = useState<Workspace | null>(null);

  useEffect(() => {
    if (!available) return;
    try {
      const { auth } = bridge();
      let known: SessionState | null = null;
      const take = (told: SessionState) => {
        known = told;
        setState(told);
      };
      const stop = auth.onStateChanged((changed) => {
        if (!known?.authenticated) return take(changed);
        // A page is one person's: whoever comes next finds a new one.
        stop();
        // At once: what is refused from now on has to be told on the next one.
        flushSync(() => setLeft(true));
        void loadAnew(changed);
      });
      auth.state().then(
        (answer) => known ?? take(answer),
        () => setBroken(true),
      );
      return stop;
    } catch {
      setBroken(true);
      return;
    }
  }, [available]);

  const started = state !== null;
  // Most of the page, of which nothing shows before somebody is signed in.
  useEffect(() => {
    if (started) {
      import('../workspace/workspace.tsx').then(setWorkspace, (error: unknown) =>
        // For the boundary around this.
        setWorkspace(() => {
          throw error;
        }),
      );
    }
  }, [started]);

  if (!available) {
    return (
      <StatusPane>
        Мост оболочки не загрузился — приложение собрано или установлено некорректно. Переустановите его и посмотрите
        журнал запуска.
      </StatusPane>
    );
  }
  if (broken) return <StatusPane>Оболочка не отвечает — перезапустите приложение.</StatusPane>;
  // What is typed before the page goes would be lost.
  if (left) return <SignInFrame />;
  if (state === null || (state.authenticated && !workspace)) {
    return (
      <NarrowColumn>
        <p className="animate-late text-muted-foreground">Загрузка…</p>
      </NarrowColumn>
    );
  }
  if (!state.authenticated || !workspace) return <LoginForm state={state} />;
  return (
    <div className="flex h-full flex-col">
      <ContractNotice key={state.serverOrigin} />
      <div className="min-h-0 flex-1">
        <workspace.ChatWorkspace state={state} />
      </div>
    </div>
  );
}

function StatusPane({ children }: { children: ReactNode }) {
  return (
    <NarrowColumn>
      <h1 className="text-title font-semibold">Orvanta</h1>
      <p role="alert" className="text-destructive text-balance">
        {children}
      </p>
    </NarrowColumn>
  );
}

/** A narrow column for what can be said before there is anything to work with. */
function NarrowColumn({ children }: { children: ReactNode }) {
  return (
    <main className="mx-auto flex h-full max-w-form flex-col justify-center gap-3 px-4 text-center">{children}</main>
  );
}

/** Tells that the program and its server don't fit; a program that is too old has its own banner. */
function ContractNotice() {
  const info = useApplicationInfo();
  if (!info?.contractNotice || info.contractVerdict === 'box_newer') return null;
  return (
    <p role="status" className="shrink-0 bg-destructive-surface px-4 py-1.5 text-center text-small text-destructive">
      {info.contractNotice}
    </p>
  );
}
