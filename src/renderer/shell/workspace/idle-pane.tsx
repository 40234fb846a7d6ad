import { Button } from '../../kit/button.tsx';
import { useSelected } from '../../state/use-selected.ts';
import { EngineRetryButton } from '../engine/engine-retry-button.tsx';
import { engineStall, idlePane } from '../engine/engine-state.ts';
import { useWorkspace } from './workspace-context.ts';

/** In the place of a chat while none is open. */
export function IdlePane() {
  const { actions, start } = useWorkspace();
  const { engine, starting, problem } = useSelected(start, (state) => state);
  const engineReady = engine.status === 'ready' && !starting;
  const { message, action } = idlePane({ problem, stall: engineStall(engine), engineReady });
  return (
    <main className="flex flex-1 flex-col items-center justify-center gap-4 px-4 pb-12 text-center">
      <p
        role={problem === null ? 'status' : 'alert'}
        className={`max-w-prose text-balance ${action === 'none' ? 'animate-late text-muted-foreground' : ''}`}
      >
        {message}
      </p>
      {action === 'retry' && (
        <Button look="primary" onClick={() => void start.bootstrap()}>
          Повторить
        </Button>
      )}
      {action === 'retry-engine' && <EngineRetryButton onEngine={start.takeEngine} />}
      {action === 'new-chat' && (
        <Button look="primary" onClick={() => actions.newChat()}>
          Новый чат
        </Button>
      )}
    </main>
  );
}
