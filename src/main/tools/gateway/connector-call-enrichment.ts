import { setTimeout as pause } from 'node:timers/promises';
import { asJsonObject, isJsonObject, type JsonObject } from '../../../contract/json-object.ts';
import {
  CONNECTOR_CALL_METADATA,
  type ConnectorCall,
  type EngineConnectorTool,
  engineConnectorTool,
} from '../../../shared/connector-call.ts';
import type { RelayedEvent } from '../../../shared/engine-event.ts';

const ARGUMENT_ATTEMPTS = 10;
const ARGUMENT_RETRY_MS = 300;
/** States of a tool call in which its input is complete. */
const WRITTEN_STATES: ReadonlySet<unknown> = new Set(['running', 'completed', 'error']);

/** The messages of a session with their parts, or null when they can't be read. */
type ReadMessages = (sessionID: string, directory: string) => Promise<readonly unknown[] | null>;

interface ConnectorCallEnrichmentDeps {
  readonly readMessages: ReadMessages;
  readonly retryMs?: number;
}

interface Preparation {
  readonly requestID: string;
  answered: boolean;
}

/**
 * Adds to a permission question what the connector call will send, so that the person can see it. The engine asks before the
 * call stands in its messages: the question waits for it, other events don't wait for the question.
 */
export class ConnectorCallEnrichment {
  readonly #readMessages: ReadMessages;
  readonly #retryMs: number;
  readonly #underway = new Set<Preparation>();

  constructor({ readMessages, retryMs = ARGUMENT_RETRY_MS }: ConnectorCallEnrichmentDeps) {
    this.#readMessages = readMessages;
    this.#retryMs = retryMs;
  }

  /** Every event bound for the window passes here. */
  route(event: RelayedEvent, send: (event: RelayedEvent) => void): void {
    if (event.type === 'permission.replied') this.#noteReply(event.properties);
    if (connectorQuestionOf(event)) void this.prepare(event).then((prepared) => prepared && send(prepared));
    else send(event);
  }

  /** The event as the window should get it, or null when its question has been answered meanwhile. Never fails. */
  async prepare(event: RelayedEvent): Promise<RelayedEvent | null> {
    const question = connectorQuestionOf(event);
    if (!question) return event;
    const preparation: Preparation = { requestID: question.requestID, answered: false };
    this.#underway.add(preparation);
    const input = await this.#findInput(event, preparation);
    this.#underway.delete(preparation);
    if (preparation.answered) return null;

    const { [CONNECTOR_CALL_METADATA]: _, ...metadata } = asJsonObject(event.properties.metadata);
    const call = input ? connectorCallOf(question.tool, input) : callWithoutInput(question.tool);
    return {
      ...event,
      properties: { ...event.properties, metadata: { ...metadata, ...(call && { [CONNECTOR_CALL_METADATA]: call }) } },
    };
  }

  #noteReply({ requestID, permissionID, id }: RelayedEvent['properties']): void {
    const answered = requestID ?? permissionID ?? id;
    for (const preparation of this.#underway) {
      if (preparation.requestID === answered) preparation.answered = true;
    }
  }

  async #findInput(event: RelayedEvent, preparation: Preparation): Promise<JsonObject | null> {
    const { permission, metadata, tool, sessionID: askedIn } = event.properties;
    const sessionID = event.sessionID ?? askedIn;
    const directory = asJsonObject(metadata).directory ?? event.directory;
    const { messageID, callID } = asJsonObject(tool);
    if (!isText(permission) || !isText(sessionID) || !isText(directory) || !isText(messageID) || !isText(callID)) {
      return null;
    }
    for (let attempt = 0; attempt < ARGUMENT_ATTEMPTS && !preparation.answered; attempt += 1) {
      if (attempt > 0) await pause(this.#retryMs, undefined, { ref: false });
      const messages = await this.#readMessages(sessionID, directory).catch(() => null);
      const input = messages && argumentsOfCall(messages, permission, messageID, callID);
      if (input) return input;
    }
    return null;
  }
}

function connectorQuestionOf({ type, properties: { id, permission } }: RelayedEvent) {
  if (type !== 'permission.asked' || !isText(id) || !isText(permission)) return null;
  const tool = engineConnectorTool(permission);
  return tool && { requestID: id, tool };
}

/** The input of one tool call, as far as the chat's messages hold it already. */
function argumentsOfCall(
  messages: readonly unknown[],
  engineTool: string,
  messageID: string,
  callID: string,
): JsonObject | null {
  for (const message of messages) {
    const { parts } = asJsonObject(message);
    for (const part of Array.isArray(parts) ? parts.map(asJsonObject) : []) {
      if (part.tool !== engineTool || part.callID !== callID || part.messageID !== messageID) continue;
      const { status, input } = asJsonObject(part.state);
      if (WRITTEN_STATES.has(status)) return isJsonObject(input) ? input : null;
    }
  }
  return null;
}

/** Null when the input of the general tool names no call. */
function connectorCallOf(tool: EngineConnectorTool, input: JsonObject): ConnectorCall | null {
  if (tool.via === 'direct') return { name: tool.name, arguments: input };
  const { name, arguments: given = {} } = input;
  return typeof name === 'string' && name !== '' && isJsonObject(given) ? { name, arguments: given } : null;
}

function callWithoutInput(tool: EngineConnectorTool): ConnectorCall | null {
  return tool.via === 'direct' ? { name: tool.name, arguments: {}, argumentsMissing: true } : null;
}

function isText(value: unknown): value is string {
  return typeof value === 'string';
}
