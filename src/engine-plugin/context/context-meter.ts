/*
 * Gathers what the engine's hooks tell and reports it to the application in three kinds: a
 * snapshot for each turn's request, and the tokens of a finished answer or summary. noteMessages
 * and noteTool only store estimates; noteSystem joins them with the measured system text and sends
 * the snapshot, so it has to come after noteMessages for the same session. noteEvent learns which
 * sessions are subtasks, and these are left out of all reports.
 */
import { asJsonObject, type JsonObject } from '../../contract/json-object.ts';
import { GATEWAY_PREFIX, HUB_PREFIX } from '../../contract/tool-names.ts';
import type { NamedTokens } from '../../shared/context-breakdown.ts';
import { askApplication, wholeText } from '../calls/ask-application.ts';
import type { EngineEvent, EngineMessage } from '../engine-interface.ts';
import type { PluginSettings } from '../plugin-settings.ts';
import { SKILL_ENTRY } from '../skill-search.ts';
import { contextTokens } from './context-tokens.ts';
import { type MessageMeasure, measureMessages } from './measure-messages.ts';

/** Only a system text that holds it belongs to a turn of the assistant. */
const TURN_MARKER = '<env>';
/**
 * Lazy, so that it ends at the first closing tag; the s flag lets it run over line breaks.
 */
const CONNECTOR_INSTRUCTIONS = /<mcp_instructions>.*?<\/mcp_instructions>/s;
const SKILLS_BLOCK = /Skills provide specialized.*?<\/available_skills>/s;

/** Tells the application how much of the model's window each chat fills, and with what. It changes no request. */
interface ContextMeter {
  noteMessages(messages: readonly EngineMessage[]): void;
  noteTool(toolID: string, definition: { readonly description?: string; readonly jsonSchema?: unknown }): void;
  noteSystem(sessionID: string | undefined, system: readonly string[]): void;
  noteEvent(event: EngineEvent): void;
}

export function createContextMeter(settings: PluginSettings): ContextMeter {
  const { contextUrl: url } = settings;
  // Ids come unchecked from event properties, hence unknown.
  const subtasks = new Set<unknown>();
  // Shared by all sessions, while measures holds the latest one for each session.
  const tools = new Map<string, number>();
  const measures = new Map<string, MessageMeasure>();

  /** Nobody waits for it, and a lost report costs nothing. */
  function report(body: JsonObject): void {
    // Without an address nothing is sent. The catch keeps a failed report from becoming an
    // unhandled rejection.
    if (url)
      askApplication(settings, { url, body })
        .then(wholeText)
        .catch(() => {});
  }

  return {
    noteMessages(messages) {
      // The first message's session stands for the whole list; an empty list stores nothing.
      const sessionID = messages[0]?.info.sessionID;
      if (sessionID && !subtasks.has(sessionID)) measures.set(sessionID, measureMessages(messages));
    },
    noteTool(toolID, { description = '', jsonSchema }) {
      // The application counts those that come over its own two servers.
      if (toolID.startsWith(GATEWAY_PREFIX) || toolID.startsWith(HUB_PREFIX)) return;
      // A later definition under the same id replaces the earlier one instead of adding to it.
      // JSON.stringify gives undefined for a missing schema, which would otherwise be counted as a
      // word.
      tools.set(toolID, contextTokens(description + (JSON.stringify(jsonSchema) ?? '')));
    },
    noteSystem(sessionID = '', system) {
      const measure = measures.get(sessionID);
      const text = system.join('\n');
      // Subtasks are checked again here, since messages may have been measured before the event
      // that marks their session as one.
      if (!measure || subtasks.has(sessionID) || !text.includes(TURN_MARKER)) return;
      const systemTools = [...tools.values()].reduce((sum, tokens) => sum + tokens, 0);
      report({ kind: 'snapshot', sessionID, systemTools, ...measureSystem(text), ...measure });
    },
    noteEvent({ type, properties }) {
      const info = asJsonObject(properties.info);
      if (type === 'session.created' && typeof info.parentID === 'string') subtasks.add(info.id);
      // An answer still being written has no finish yet, and a failed one is not counted.
      if (type !== 'message.updated' || info.role !== 'assistant' || !info.finish || info.error) return;
      const { sessionID } = info;
      if (subtasks.has(sessionID)) return;
      const tokens = writtenTokens(info.tokens);
      // A summary counts even with 0 tokens; an answer without any is not reported.
      if (info.summary === true) report({ kind: 'summary', sessionID, tokens });
      else if (tokens > 0) report({ kind: 'answer', sessionID, tokens });
    },
  };
}

/**
 * Missing or non-numeric counts become 0: output 5 and reasoning 2 give 7, an empty object gives
 * 0.
 */
function writtenTokens(tokens: unknown): number {
  const { output, reasoning } = asJsonObject(tokens);
  return (Number(output) || 0) + (Number(reasoning) || 0);
}

interface SystemMeasure {
  readonly rules: number;
  readonly connectorInstructions: number;
  readonly skills: readonly NamedTokens[];
}

/**
 * Each block is cut out before the rest is measured, so no text counts twice; what remains after
 * both cuts is the rules.
 */
function measureSystem(system: string): SystemMeasure {
  const [connectors, others] = cutOut(system, CONNECTOR_INSTRUCTIONS);
  const [skills, rules] = cutOut(others, SKILLS_BLOCK);
  return {
    rules: contextTokens(rules),
    connectorInstructions: contextTokens(connectors),
    skills: [...skills.matchAll(SKILL_ENTRY)].map(([entry, name = '']) => ({ name, tokens: contextTokens(entry) })),
  };
}

/** The first stretch that fits, and the text without it. */
function cutOut(text: string, stretch: RegExp): [string, string] {
  // The patterns passed here have no g flag, so exec keeps no position and starts anew with each
  // text.
  const found = stretch.exec(text);
  if (!found) return ['', text];
  return [found[0], text.slice(0, found.index) + text.slice(found.index + found[0].length)];
}
