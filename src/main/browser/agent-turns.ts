import type { AgentMode } from '../../shared/browser-thread.ts';

/** What the browser's agent must know of a chat's turns. */
export interface AgentTurns {
  setMode(sessionID: string, mode: AgentMode): void;
  started(sessionID: string): void;
  ended(sessionID: string, how?: 'end' | 'stop'): void;
}
