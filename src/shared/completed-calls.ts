import { asJsonObject, type JsonObject } from '../contract/json-object.ts';
import type { EngineMessage } from './chat-session.ts';

/** The engine's records of the tool's calls that came to a good end. */
export function completedCalls(history: readonly EngineMessage[], name: string): readonly JsonObject[] {
  return history.flatMap(({ parts }) =>
    parts.flatMap(({ type, tool, state }) => {
      const call = asJsonObject(state);
      return type === 'tool' && tool === name && call.status === 'completed' ? [call] : [];
    }),
  );
}
