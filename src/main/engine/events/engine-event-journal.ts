import { asJsonObject } from '../../../contract/json-object.ts';
import type { EngineEvent } from '../../../shared/engine-event.ts';
import { firstText } from '../../../shared/first-text.ts';
import type { LogFields, Logger } from '../../log/logger.ts';

const TURN_END_EVENT_TYPE = 'session.idle';
const STATUS_EVENT_TYPE = 'session.status';
/** Too many to be written down: they are counted. */
const STREAMED_EVENT_TYPES: ReadonlySet<string> = new Set([
  'message.part.delta',
  'message.part.updated',
  'message.updated',
  'session.updated',
  'session.diff',
]);

/** What comes faster is counted as well: it would push everything else out of the log. */
const MAX_LINES_A_SECOND = 200;

/** Writes down how each turn went, in a few lines. */
export class EngineEventJournal {
  readonly #output: Pick<Logger, 'info'>;
  /** Streamed events of each session since its last turn ended. */
  readonly #streamed = new Map<string | null, number>();
  #second = 0;
  #lines = 0;

  constructor(output: Pick<Logger, 'info'>) {
    this.#output = output;
  }

  record(event: EngineEvent): void {
    const { type, sessionID } = event;
    const streamed = this.#streamed.get(sessionID) ?? 0;
    if (STREAMED_EVENT_TYPES.has(type) || this.#isFlooded()) {
      this.#streamed.set(sessionID, streamed + 1);
      return;
    }
    if (type === TURN_END_EVENT_TYPE) this.#streamed.delete(sessionID);
    this.#output.info('engine event', {
      type,
      sessionID,
      messageID: messageIdOf(event),
      ...(type === STATUS_EVENT_TYPE && statusOf(event)),
      ...(type === TURN_END_EVENT_TYPE && { streamed }),
    });
  }

  #isFlooded(): boolean {
    const second = Math.floor(performance.now() / 1000);
    if (second !== this.#second) this.#lines = 0;
    this.#second = second;
    this.#lines += 1;
    return this.#lines > MAX_LINES_A_SECOND;
  }
}

function messageIdOf({ properties }: EngineEvent): string | null {
  return firstText(properties.messageID, asJsonObject(properties.part).messageID);
}

function statusOf({ properties }: EngineEvent): LogFields {
  const { type, attempt } = asJsonObject(properties.status);
  return { ...(typeof type === 'string' && { status: type }), ...(typeof attempt === 'number' && { attempt }) };
}
