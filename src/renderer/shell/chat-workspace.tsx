import type { SessionState } from '../../shared/session-state.ts';
import { Button } from '../kit/button.tsx';
import { OrvantaMark } from '../kit/orvanta-mark.tsx';
import { AccountMenu } from './account-menu.tsx';
import { ChatSession } from './chat-session.tsx';
import { useEngineStart } from './use-engine-start.ts';

const MARK_SIZE = 18;

/** The main screen of a signed-in person. */
export function ChatWorkspace({ state }: { state: SessionState }) {
  const { ready, problem, bootstrap, getModelId } = useEngineStart();
  return (
    <div className="flex h-full flex-col">
      <header className="flex h-12 shrink-0 items-center justify-between gap-4 pr-2 pl-4">
        <span className="flex items-center gap-2 font-semibold">
          <OrvantaMark size={MARK_SIZE} />
          Orvanta
        </span>
        <AccountMenu serverOrigin={state.serverOrigin} />
      </header>
      {problem === null ? (
        <ChatSession ready={ready} getModelId={getModelId} />
      ) : (
        <IdlePane message={problem} onRetry={() => void bootstrap()} />
      )}
    </div>
  );
}

function IdlePane({ message, onRetry }: { message: string; onRetry: () => void }) {
  return (
    <main className="flex flex-1 flex-col items-center justify-center gap-4 px-4 pb-12 text-center">
      <p role="alert" className="max-w-prose text-balance">
        {message}
      </p>
      <Button look="primary" onClick={onRetry}>
        Повторить
      </Button>
    </main>
  );
}
