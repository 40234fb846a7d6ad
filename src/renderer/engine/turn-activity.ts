import { createListeners } from '../../platform/listeners.ts';
import { bridge } from '../page-bridge.ts';
import { engineEventHub } from './engine-event-hub.ts';

/** The chats that have a turn running, as far as this page knows. It doesn't count: one end is enough. */
interface TurnActivity {
  begin(sessionID: string): void;
  end(sessionID: string): void;
  /** The engine is gone, and every turn with it. */
  reset(): void;
  sessions(): readonly string[];
  runs(sessionID: string): boolean;
  /** When the person began to wait for it. */
  runsSince(sessionID: string): number | null;
  busy(): boolean;
  busyExcept(sessionID: string): boolean;
  onChange(listener: () => void): () => void;
  onEnd(listener: (sessionID: string) => void): () => void;
  /** No turn runs any more. */
  onIdle(listener: () => void): () => void;
}

const activity = createTurnActivity();

export function turnActivity(): TurnActivity {
  return activity;
}

export function createTurnActivity(): TurnActivity {
  const running = new Map<string, number>();
  const changed = createListeners();
  const ended = createListeners<string>();
  const idle = createListeners();
  return {
    begin(sessionID) {
      if (!running.has(sessionID)) running.set(sessionID, Date.now());
      changed.tell();
    },
    end(sessionID) {
      if (!running.delete(sessionID)) return;
      changed.tell();
      ended.tell(sessionID);
      if (running.size === 0) idle.tell();
    },
    reset() {
      if (running.size === 0) return;
      running.clear();
      changed.tell();
      idle.tell();
    },
    sessions: () => [...running.keys()],
    runs: (sessionID) => running.has(sessionID),
    runsSince: (sessionID) => running.get(sessionID) ?? null,
    busy: () => running.size > 0,
    busyExcept: (sessionID) => running.size > (running.has(sessionID) ? 1 : 0),
    onChange: changed.add,
    onEnd: ended.add,
    onIdle: idle.add,
  };
}

/**
 * For as long as the workspace lives: ends the turns that nobody here follows any more, and tells the main process which
 * ones run, since it must not start the engine anew under them.
 */
export function keepTurnActivity(): () => void {
  const { chat } = bridge();
  const activity = turnActivity();
  const report = () => void chat.reportActiveTurns(activity.sessions()).catch(() => {});
  report();
  const ends = [
    activity.onChange(report),
    engineEventHub().subscribe(({ type, sessionID }) => {
      if (type === 'session.idle' && sessionID) activity.end(sessionID);
    }),
    chat.onEngineStateChanged(({ status }) => {
      if (status !== 'ready') activity.reset();
    }),
  ];
  return () => {
    for (const end of ends) end();
    // Nobody would hear of their ends.
    activity.reset();
  };
}
