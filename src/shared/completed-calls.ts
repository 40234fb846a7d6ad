import { asJsonObject, type JsonObject } from '../contract/json-object.ts';
import type { EngineMessage } from './engine-session.ts';

export interface CompletedCall {
  readonly tool: string;
  /** The engine's record of it. */
  readonly call: JsonObject;
}

/** The calls that came to a good end, in their order. */
export function allCompletedCalls(history: readonly EngineMessage[]): readonly CompletedCall[] {
  return history.flatMap(({ parts }) =>
    parts.flatMap(({ type, tool, state }) => {
      const call = asJsonObject(state);
      return type === 'tool' && typeof tool === 'string' && call.status === 'completed' ? [{ tool, call }] : [];
    }),
  );
}

/** The engine's records of the tool's calls that came to a good end. */
export const completedCalls = (history: readonly EngineMessage[], name: string): readonly JsonObject[] =>
  allCompletedCalls(history).flatMap(({ tool, call }) => (tool === name ? [call] : []));
