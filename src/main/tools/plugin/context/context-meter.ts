/*
 * Collects sizes as the engine passes by and posts them to the application. A snapshot joins three
 * sources: the session's last measured messages, the tools noted so far and the system text, whose
 * arrival sends it; so messages must be noted before the system text. Finished messages of the
 * assistant are reported apart, as answers or summaries. Sessions with a parent are left out from
 * the moment their creation is seen.
 */
import { asJsonObject, type JsonObject } from '../../../../contract/json-object.ts';
import { askApplication, wholeText } from '../calls/ask-application.ts';
import type { EngineEvent, EngineMessage } from '../engine/engine-interface.ts';
import type { PluginSettings } from '../plugin-settings.ts';
import { contextTokens } from './context-tokens.ts';
import { type MessageMeasure, measureMessages } from './measure-messages.ts';
import { measureSystem } from './measure-system.ts';

/** Only a system text that holds it belongs to a turn of the assistant. */
const TURN_MARKER = '<env>';

/** Tells the application how much of the model's window each chat fills, and with what. It changes no request. */
export interface ContextMeter {
  noteMessages(messages: readonly EngineMessage[]): void;
  noteTool(toolID: string, definition: { readonly description?: string; readonly jsonSchema?: unknown }): void;
  noteSystem(sessionID: string | undefined, system: readonly string[]): void;
  noteEvent(event: EngineEvent): void;
}

export function createContextMeter({ contextUrl, secret }: PluginSettings): ContextMeter {
  const subtasks = new Set<unknown>();
  // One table for all sessions, by tool: a tool that is noted again replaces its size and isn't
  // counted twice.
  const tools = new Map<string, number>();
  const measures = new Map<string, MessageMeasure>();

  /** Nobody waits for it, and a lost report costs nothing. */
  function report(body: JsonObject): void {
    // Without an address nothing is sent. The answer is read to its end only to finish the
    // exchange.
    if (contextUrl)
      askApplication({ url: contextUrl, secret, body })
        .then(wholeText)
        .catch(() => {});
  }

  return {
    noteMessages(messages) {
      const sessionID = messages[0]?.info.sessionID;
      if (sessionID && !subtasks.has(sessionID)) measures.set(sessionID, measureMessages(messages));
    },
    noteTool(toolID, { description = '', jsonSchema }) {
      // JSON.stringify gives undefined for a missing schema; without the fallback the word
      // «undefined» would be counted.
      tools.set(toolID, contextTokens(description + (JSON.stringify(jsonSchema) ?? '')));
    },
    noteSystem(sessionID = '', system) {
      const measure = measures.get(sessionID);
      const text = system.join('\n');
      if (!measure || subtasks.has(sessionID) || !text.includes(TURN_MARKER)) return;
      const systemTools = [...tools.values()].reduce((sum, tokens) => sum + tokens, 0);
      report({ kind: 'snapshot', sessionID, systemTools, ...measureSystem(text), ...measure });
    },
    noteEvent({ type, properties }) {
      const info = asJsonObject(properties.info);
      if (type === 'session.created' && typeof info.parentID === 'string') subtasks.add(info.id);
      // An update without `finish`, or with an error, is passed over, so unfinished or failed
      // messages add no tokens.
      if (type !== 'message.updated' || info.role !== 'assistant' || !info.finish || info.error) return;
      const { sessionID } = info;
      if (subtasks.has(sessionID)) return;
      const tokens = writtenTokens(info.tokens);
      // A summary is reported even with no tokens counted, an answer only with some.
      if (info.summary === true) report({ kind: 'summary', sessionID, tokens });
      else if (tokens > 0) report({ kind: 'answer', sessionID, tokens });
    },
  };
}

/**
 * What is missing or no number counts as 0: an output of 120 without reasoning gives 120, where a
 * plain sum would give NaN.
 */
function writtenTokens(tokens: unknown): number {
  const { output, reasoning } = asJsonObject(tokens);
  return (Number(output) || 0) + (Number(reasoning) || 0);
}
