import { setTimeout as pause } from 'node:timers/promises';
import { asJsonObject, isJsonObject, type JsonObject } from '../../../contract/json-object.ts';
import type { RelayedEvent } from '../../../shared/engine-event.ts';
import type { EngineMessage } from '../../../shared/engine-session.ts';

/** The messages of a session with their parts, or null when they can't be read. */
export type ReadMessages = (sessionID: string, directory: string) => Promise<readonly EngineMessage[] | null>;

/** A tool call as the model wrote it. */
export interface ToolCall {
  readonly tool: string;
  readonly input: JsonObject;
}

/** Where a call stands. */
export interface CallPlace {
  readonly sessionID: string;
  readonly directory: string;
  readonly messageID: string;
  readonly callID: string;
}

/** The engine asks before it tells of the call: so long it is looked for, each time after such a wait. */
const LOOK_AFTER_MS = [0, 30, 270, ...Array<number>(9).fill(300)];
/** Reading all that a chat holds takes a while. */
const LOOKS_AT_EVENTS_ONLY = 2;

/** States of a tool call in which its input is complete. */
const WRITTEN_STATES: ReadonlySet<unknown> = new Set(['running', 'completed', 'error']);

/** Finds the tool call behind a question of the engine's: its events tell of those that run, and the messages of all. */
export class CallsUnderWay {
  readonly #readMessages: ReadMessages;
  readonly #wait: (ms: number) => Promise<unknown>;
  /** By session, those that the events have told of. */
  readonly #running = new Map<string, Map<string, ToolCall>>();

  constructor(
    readMessages: ReadMessages,
    wait: (ms: number) => Promise<unknown> = (ms) => pause(ms, undefined, { ref: false }),
  ) {
    this.#readMessages = readMessages;
    this.#wait = wait;
  }

  note({ type, properties }: RelayedEvent): void {
    if (type !== 'message.part.updated') return;
    const part = asJsonObject(properties.part);
    const { sessionID, messageID, callID } = part;
    if (part.type !== 'tool' || typeof sessionID !== 'string') return;
    const key = keyOf(messageID, callID);
    const ofSession = this.#running.get(sessionID) ?? new Map<string, ToolCall>();
    const call = asJsonObject(part.state).status === 'running' ? writtenCall(part) : null;
    if (call) ofSession.set(key, call);
    else ofSession.delete(key);
    if (ofSession.size > 0) this.#running.set(sessionID, ofSession);
    else this.#running.delete(sessionID);
  }

  /** The session's turn is over, or every session's. */
  forget(sessionID?: string): void {
    if (sessionID === undefined) this.#running.clear();
    else this.#running.delete(sessionID);
  }

  /** Null when it can't be found, or when nobody waits for it any more. */
  async find(place: CallPlace, isOver: () => boolean): Promise<ToolCall | null> {
    const { sessionID, directory, messageID, callID } = place;
    for (const [look, wait] of LOOK_AFTER_MS.entries()) {
      if (wait > 0) await this.#wait(wait);
      if (isOver()) return null;
      const running = this.#running.get(sessionID)?.get(keyOf(messageID, callID));
      if (running) return running;
      if (look < LOOKS_AT_EVENTS_ONLY) continue;
      const messages = await this.#readMessages(sessionID, directory).catch(() => null);
      const parts = messages?.flatMap((message) => message.parts) ?? [];
      const part = parts.find((each) => each.callID === callID && each.messageID === messageID);
      const written = part && writtenCall(part);
      if (written) return written;
    }
    return null;
  }
}

const keyOf = (messageID: unknown, callID: unknown) => `${messageID} ${callID}`;

/** Null while the model still writes it. */
function writtenCall({ tool, state }: Readonly<JsonObject>): ToolCall | null {
  const { status, input } = asJsonObject(state);
  return typeof tool === 'string' && WRITTEN_STATES.has(status) && isJsonObject(input) ? { tool, input } : null;
}
