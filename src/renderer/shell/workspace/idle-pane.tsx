/*
 * Shows why no chat is open, with the step that leads on from there. Text and action come together
 * from idlePane, which weighs the start's problem, the engine's stall and whether a chat is
 * opening; the action then picks at most one button.
 */
import { Button } from '../../kit/button.tsx';
import { useSelected } from '../../state/use-selected.ts';
import { EngineRetryButton } from '../engine/engine-retry-button.tsx';
import { engineStall, idlePane } from '../engine/engine-state.ts';
import { useWorkspace } from './workspace-context.ts';

/** In the place of a chat while none is open. */
export function IdlePane() {
  const { open, actions, start } = useWorkspace();
  const opening = useSelected(open, (state) => state.opening !== null);
  const { engine, starting, problem } = useSelected(start, (state) => state);
  // An engine that reports ready doesn't count while the start is still under way.
  const engineReady = engine.status === 'ready' && !starting;
  // The message also serves as the key of its span, so a new wording mounts a new element and its
  // late appearance starts over.
  const { message, action } = idlePane({ problem, stall: engineStall(engine), opening, engineReady });
  return (
    <main className="flex flex-1 flex-col items-center justify-center gap-4 px-4 pb-12 text-center">
      <p
        role={problem === null ? 'status' : 'alert'}
        className={`max-w-prose text-balance ${action === 'none' ? 'text-muted-foreground' : ''}`}
      >
        {/* Each waits a little before it is seen: the next may come at once. */}
        <span key={message} className={action === 'none' ? 'animate-late' : ''}>
          {message}
        </span>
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
