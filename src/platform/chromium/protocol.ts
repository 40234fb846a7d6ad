import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js';
import type { Dispose } from '../listeners.ts';

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;

/** One conversation with Chromium: about the whole browser, or about one page. */
export interface ProtocolSession {
  /** Fails when Chromium refuses the command and when the conversation ends before the answer. */
  send<Method extends keyof Commands>(
    method: Method,
    ...params: Commands[Method]['paramsType']
  ): Promise<Commands[Method]['returnType']>;
  on<Event extends keyof Events>(event: Event, listener: (...payload: Events[Event]) => void): Dispose;
  onClosed(listener: () => void): Dispose;
}
