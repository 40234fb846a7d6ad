import type { PublicEngineState } from '../../../shared/engine-state.ts';

export interface EngineIndicator {
  readonly kind: 'busy' | 'error';
  readonly label: string;
}

/** What the sidebar says of an engine that isn't simply there. */
export function engineIndicator({ status, reason }: PublicEngineState): EngineIndicator | null {
  if (status === 'starting') return { kind: 'busy', label: 'Запуск ассистента…' };
  if (status === 'restarting') return { kind: 'busy', label: 'Перезапуск ассистента…' };
  if (status === 'fatal') return { kind: 'error', label: 'Ассистент не запустился' };
  return isStalled({ status, reason }) ? { kind: 'error', label: 'Ассистент не запущен' } : null;
}

export function engineStall(engine: PublicEngineState): string | null {
  return isStalled(engine) ? 'Ассистент не перезапустился: сервер не ответил' : null;
}

/** It could not be started, and waits to be asked again. */
function isStalled({ status, reason }: PublicEngineState): boolean {
  return status === 'idle' && reason !== null;
}

export interface IdlePane {
  readonly message: string;
  readonly action: 'retry' | 'retry-engine' | 'none' | 'new-chat';
}

interface IdleReasons {
  readonly problem: string | null;
  readonly stall: string | null;
  /** One is being opened. */
  readonly opening: boolean;
  readonly engineReady: boolean;
}

/** What stands in the place of a chat while none is open. */
export function idlePane({ problem, stall, opening, engineReady }: IdleReasons): IdlePane {
  if (problem !== null) return { message: problem, action: 'retry' };
  if (stall !== null) return { message: stall, action: 'retry-engine' };
  if (opening) return { message: 'Открываю чат…', action: 'none' };
  if (!engineReady) return { message: 'Запускаю ассистента…', action: 'none' };
  return { message: 'Чат не открыт. Начните новый — спрашивать ничего не будут.', action: 'new-chat' };
}
